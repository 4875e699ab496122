import { type ComponentProps, type ReactNode, useState } from 'react';
import type { Singer } from '../../../../src/domain/show/state.ts';
import { ComboField, type Entry, NO_ENTRY } from '../../components/combo-field.tsx';
import { derived } from '../../components/live-record.ts';
import { useHostState } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';
import { singerCalled, singerEntries, singersLike } from './singer-called.ts';

const NOBODY: readonly Singer[] = [];

/** Who can sing: everyone who wasn't removed from the show. */
export const presentSingers = derived(
  ({ show }: HostState) => [show?.singers],
  (singers = NOBODY) => singers.filter((singer) => !singer.archived),
);
const presentEntries = derived((state: HostState) => [presentSingers(state)], singerEntries);

/** Who is meant by what a field shows; undefined: nobody of them has this name. */
function singerMeant(singers: readonly Entry[], value: Entry): Entry | undefined {
  if (value.id === NO_ENTRY.id) return NO_ENTRY;
  return singers.find(({ id }) => id === value.id) ?? singerCalled(singers, value.text);
}

/** For whoever saves it all the same. */
export const nobodyCalled = ({ text }: Entry) => new Error(`Nobody is called “${text.trim()}”.`);

/** Who sings a request, as the two fields below show it at this moment: somebody may have joined or left meanwhile. */
export function usePerformers(singerId: string | null, partnerId: string | null) {
  const singers = useHostState(presentEntries);
  const entryOf = (wanted: string | null) => singers.find(({ id }) => id === wanted) ?? NO_ENTRY;
  const [typedSinger, setSinger] = useState(() => entryOf(singerId));
  const [typedPartner, setPartner] = useState(() => entryOf(partnerId));
  const singer = singerMeant(singers, typedSinger);
  const partners = singers.filter((other) => other !== singer);
  // A partner stays only beside another singer.
  const isAlone = singer === NO_ENTRY || singer?.id === typedPartner.id;
  const partnerValue = isAlone ? NO_ENTRY : typedPartner;
  return {
    /** Undefined: nobody of the show. */
    singer,
    partner: singerMeant(partners, partnerValue),
    setSinger,
    setPartner,
    singerField: { singers, value: typedSinger, onChange: setSinger },
    partnerField: { singers: partners, value: partnerValue, onChange: setPartner },
  };
}

interface NameFieldProps extends Pick<ComponentProps<'input'>, 'aria-label' | 'autoFocus' | 'placeholder'> {
  readonly label: string;
  readonly singers: readonly Entry[];
  readonly value: Entry;
  readonly disabled: boolean;
  readonly onChange: (value: Entry) => void;
  /** Stands last in the list. */
  readonly lastEntry?: Entry;
  /** What a name means that nobody has. */
  readonly unknown?: string;
  /** What the last entry asks for. */
  readonly children?: ReactNode;
}

function NameField({ singers, value, lastEntry, unknown = 'Nobody has this name', ...rest }: NameFieldProps) {
  const chosen = value.id === lastEntry?.id ? lastEntry : singerMeant(singers, value);
  return (
    <ComboField
      maxLength={100}
      note={chosen ? '' : unknown}
      text={(value.id !== null && chosen?.text) || value.text}
      chosen={chosen}
      entriesFor={(words) =>
        words === '' ? [NO_ENTRY, ...singers, ...(lastEntry ? [lastEntry] : [])] : singersLike(singers, words)
      }
      {...rest}
    />
  );
}

type SingerFieldProps = Omit<NameFieldProps, 'label' | 'aria-label' | 'autoFocus' | 'placeholder'>;

export const SingerField = (props: SingerFieldProps) => (
  <NameField
    autoFocus
    label="Singer (optional)"
    aria-label="Singer"
    placeholder="No singer — assign later"
    {...props}
  />
);

export const PartnerField = (props: SingerFieldProps) => (
  <NameField label="Duet partner (optional)" placeholder="Choose later" {...props} />
);

export const singerOption = ({ id, name }: Singer) => (
  <option key={id} value={id}>
    {name}
  </option>
);
