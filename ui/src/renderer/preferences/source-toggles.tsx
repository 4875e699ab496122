/*
 * Shows one checkbox for each source it is given, sorted into fieldsets by kind. It keeps no
 * state: the ticks come from the visibility passed in, and a click only reports the source and the
 * wanted value to the caller.
 */
import type { SourceVisibility } from '../../../../src/domain/settings/settings.ts';
import type { SourceId } from '../../../../src/domain/settings/vocabularies.ts';
import { CheckBox } from '../../components/field.tsx';
import { SOURCE_LABELS } from '../library/sources.ts';
import styles from './source-toggles.module.css';

/**
 * The order here is the order on screen. A group with none of the given sources is left out,
 * legend included.
 */
const GROUPS = ['Local', 'Community', 'Commercial', 'Unmanaged'] as const;

/**
 * Being a Record over SourceId, this fails to type-check when a source is added without a group,
 * so no source can silently drop out of the list.
 */
const GROUP_OF: Readonly<Record<SourceId, (typeof GROUPS)[number]>> = {
  local: 'Local',
  karaokenerds: 'Community',
  youtube: 'Unmanaged',
  karafun: 'Commercial',
  partytyme: 'Commercial',
  sunfly: 'Commercial',
  stingray: 'Commercial',
};

interface SourceTogglesProps {
  /** The others have no toggle. */
  readonly sources: readonly SourceId[];
  readonly visibility: SourceVisibility;
  readonly disabled: boolean;
  readonly onChange: (source: SourceId, shown: boolean) => void;
}

/** Which sources a search includes. */
export function SourceToggles({ sources, visibility, disabled, onChange }: SourceTogglesProps) {
  return (
    <div className={styles.groups}>
      {GROUPS.filter((group) => sources.some((id) => GROUP_OF[id] === group)).map((group) => (
        <fieldset key={group}>
          <legend>{group}</legend>
          {sources
            .filter((id) => GROUP_OF[id] === group)
            .map((id) => (
              <CheckBox
                key={id}
                label={SOURCE_LABELS[id]}
                aria-label={`Show ${SOURCE_LABELS[id]} in search`}
                checked={visibility[id]}
                disabled={disabled}
                onChange={(event) => onChange(id, event.target.checked)}
              />
            ))}
        </fieldset>
      ))}
    </div>
  );
}
