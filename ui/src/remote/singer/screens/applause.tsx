/*
 * Shows the guest's applause credits and points from the snapshot and lets him applaud through the
 * client.
 */
import type { GuestSnapshot } from '../../../../../src/remote/guest-records.ts';
import type { SingerClient } from '../room/singer-client.ts';
import { PressButton } from './press-button.tsx';

/** Of a singer who has never applauded. */
const FIRST_CREDITS = 3;

interface ApplauseProps {
  readonly client: SingerClient;
  readonly snapshot: GuestSnapshot;
  readonly isBlocked: boolean;
}

export function Applause({ client, snapshot, isBlocked }: ApplauseProps) {
  // The default stands in only for a missing number: a count of 0 stays 0 and disables the button,
  // while missing points are not mentioned.
  const { applauseCredits: credits = FIRST_CREDITS, points } = snapshot;
  return (
    <section className="region applause">
      <h2>Applause</h2>
      <p>{`${credits} applause credits${points === undefined ? '' : ` · ${points} points`}`}</p>
      <PressButton disabled={credits === 0} blocked={isBlocked} onClick={() => client.applaud()}>
        👏 Applaud
      </PressButton>
    </section>
  );
}
