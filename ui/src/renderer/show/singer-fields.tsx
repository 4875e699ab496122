import { type FocusEvent, type KeyboardEvent, type ReactNode, type Ref, useRef } from 'react';
import type { Singer } from '../../../../src/domain/show/state.ts';
import { SelectField } from '../../components/field.tsx';
import { derived } from '../../components/live-record.ts';
import type { HostState } from '../host/host-state.ts';
import { singerCalled } from './singer-called.ts';

const NOBODY: readonly Singer[] = [];

/** Who can sing: everyone who wasn't removed from the show. */
export const presentSingers = derived(
  ({ show }: HostState) => [show?.singers],
  (singers = NOBODY) => singers.filter((singer) => !singer.archived),
);

const NOTHING_TYPED = { text: '', at: 0, before: '' };
const NEW_TRY_AFTER_MS = 1000;

/**
 * For a closed list of singers. All that is typed into it counts as one name, however slowly it comes: the browser would
 * forget the first letters, and take somebody else. `choose` gets the singer whose name begins so, if there is one, and
 * the id that was chosen `before` the first letter.
 */
export function useTypedName(
  singers: readonly Singer[],
  chosenId: string,
  choose: (singer: Singer | undefined, typed: string, before: string) => void,
) {
  const typed = useRef(NOTHING_TYPED);
  const type = (text: string, at: number) => {
    const before = typed.current.text === '' ? chosenId : typed.current.before;
    typed.current = { text, at, before };
    choose(singerCalled(singers, text), text, before);
  };
  return {
    type,
    keys: {
      // Before the browser's own search, and with the letter that several keys have made.
      onKeyPress(event: KeyboardEvent) {
        if (event.target !== event.currentTarget || event.ctrlKey || event.metaKey) return;
        const { text, at } = typed.current;
        // After letters that fit nobody, a pause begins another name.
        const goesOn = singerCalled(singers, text) || event.timeStamp - at < NEW_TRY_AFTER_MS;
        const letters = goesOn ? text : '';
        // It opens the list.
        if (event.key === ' ' && letters === '') return;
        event.preventDefault();
        type(letters + event.key, event.timeStamp);
      },
      onKeyDownCapture(event: KeyboardEvent) {
        const { text } = typed.current;
        // When what it sends is refused, another name follows.
        if (event.key === 'Enter') typed.current = NOTHING_TYPED;
        else if (event.key === 'Backspace' && text !== '') type([...text].slice(0, -1).join(''), event.timeStamp);
      },
      onBlur(event: FocusEvent) {
        // Otherwise the host has only left the window for a moment.
        if (event.relatedTarget) typed.current = NOTHING_TYPED;
      },
    },
  };
}

interface ListProps {
  readonly singers: readonly Singer[];
  /** Empty: nobody yet. */
  readonly singerId: string;
  readonly disabled: boolean;
  readonly onChange: (singerId: string) => void;
}

interface SingerFieldProps extends ListProps {
  /** What typing does, where it can do more than choose. */
  readonly keys?: ReturnType<typeof useTypedName>['keys'];
  readonly ref?: Ref<HTMLSelectElement>;
  /** Further choices. */
  readonly children?: ReactNode;
}

export function SingerField({ singers, singerId, disabled, onChange, keys, ref, children }: SingerFieldProps) {
  // A stray key takes no song from its singer.
  const typed = useTypedName(singers, singerId, (singer, _, before) => onChange(singer?.id ?? before));
  return (
    <SelectField
      ref={ref}
      autoFocus
      label="Singer (optional)"
      aria-label="Singer"
      value={singerId}
      disabled={disabled}
      onChange={(event) => onChange(event.target.value)}
      {...(keys ?? typed.keys)}
    >
      <option value="">No singer — assign later</option>
      {singers.map(singerOption)}
      {children}
    </SelectField>
  );
}

interface PartnerFieldProps extends ListProps {
  readonly partnerId: string;
}

export function PartnerField({ singers, singerId, partnerId, disabled, onChange }: PartnerFieldProps) {
  const partners = singers.filter(({ id }) => id !== singerId);
  const { keys } = useTypedName(partners, partnerId, (partner, _, before) => onChange(partner?.id ?? before));
  return (
    <SelectField
      label="Duet partner (optional)"
      value={partnerId}
      disabled={disabled || singerId === ''}
      onChange={(event) => onChange(event.target.value)}
      {...keys}
    >
      <option value="">Choose later</option>
      {partners.map(singerOption)}
    </SelectField>
  );
}

export const singerOption = ({ id, name }: Singer) => (
  <option key={id} value={id}>
    {name}
  </option>
);

/** The partner stays only beside another singer. */
export function partnerBeside(singerId: string, partnerId: string): string {
  return singerId === '' || singerId === partnerId ? '' : partnerId;
}
