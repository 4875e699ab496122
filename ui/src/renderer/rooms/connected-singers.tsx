/*
 * Lists the singers who have joined a room, each with a button to take their access away. It holds
 * no state: a press hands the singer's id to the owner, and the row goes once the owner passes a
 * list without it.
 */
import type { RemoteGuestEntry } from '../../../../src/bridges/remote-guest-entry.ts';
import { classNames } from '../../components/class-names.ts';
import { keepFocus } from '../../components/keep-focus.ts';
import { SteadyButton } from '../../components/steady-button.tsx';
import styles from './connected-singers.module.css';

interface ConnectedSingersProps {
  /** Where it stands in the room's grid. */
  readonly className?: string | undefined;
  readonly guests: readonly RemoteGuestEntry[];
  /**
   * Blocks the buttons of the whole list at once, not just the one pressed.
   */
  readonly disabled: boolean;
  readonly onRemove: (singerId: string) => void;
}

/** Who has joined a room. It is as high as what stands beside it, and scrolls. */
export function ConnectedSingers({ className, guests, disabled, onRemove }: ConnectedSingersProps) {
  // Names may repeat, so rows are keyed by id. The name in each button's label tells otherwise
  // equal buttons apart for a screen reader.
  return (
    <div ref={keepFocus} className={classNames(styles.guests, className)}>
      <h3>Connected Singers</h3>
      {guests.length === 0 && <p>No singers have joined yet.</p>}
      <ul>
        {guests.map(({ singerId, name }) => (
          <li key={singerId}>
            <span dir="auto" title={name}>
              {name}
            </span>
            <SteadyButton
              tone="quiet"
              aria-label={`Remove Access of ${name}`}
              disabled={disabled}
              onClick={() => onRemove(singerId)}
            >
              Remove Access
            </SteadyButton>
          </li>
        ))}
      </ul>
    </div>
  );
}
