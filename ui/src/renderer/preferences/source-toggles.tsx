import type { SourceVisibility } from '../../../../src/domain/settings/settings.ts';
import type { SourceId } from '../../../../src/domain/settings/vocabularies.ts';
import { CheckBox } from '../../components/field.tsx';
import { SOURCE_LABELS } from '../library/sources.ts';
import styles from './source-toggles.module.css';

const SOURCE_GROUPS: readonly (readonly [title: string, sources: readonly SourceId[]])[] = [
  ['Local', ['local']],
  ['Community', ['karaokenerds']],
  ['Commercial', ['karafun', 'partytyme', 'sunfly', 'stingray']],
  ['Unmanaged', ['youtube']],
];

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
      {SOURCE_GROUPS.filter(([, ids]) => ids.some((id) => sources.includes(id))).map(([title, ids]) => (
        <fieldset key={title}>
          <legend>{title}</legend>
          {ids
            .filter((id) => sources.includes(id))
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
