/*
 * Tells the guest whether he is in the rotation and lets him step out for 1 to 60 minutes or come
 * back. What is shown comes from the snapshot, and both buttons go through `setAvailability`,
 * where 0 minutes means being back.
 */
import { useState } from 'react';
import { SINGER_ON_HOLD } from '../../../../../src/domain/show/state.ts';
import type { GuestSnapshot } from '../../../../../src/remote/guest-records.ts';
import type { SingerClient } from '../room/singer-client.ts';
import { PressButton } from './press-button.tsx';

const MINUTE_MS = 60_000;

interface AvailabilityProps {
  readonly client: SingerClient;
  readonly snapshot: GuestSnapshot;
  readonly isBlocked: boolean;
}

export function Availability({ client, snapshot, isBlocked }: AvailabilityProps) {
  const [typed, setTyped] = useState('5');
  const { unavailableUntilMs, serverNowMs } = snapshot;
  // A hold has no end to count down to, so this case must be handled before the subtraction below.
  if (unavailableUntilMs === SINGER_ON_HOLD) {
    return (
      <section className="region">
        <h2>Your availability</h2>
        <p>On hold. Ask the host to return you to the rotation. Your existing requests stay saved.</p>
      </section>
    );
  }
  const minutes = Number(typed);
  // The text is kept as typed, so the field may be empty for a while: that gives 0, which is out
  // of range, as 2.5 is no integer.
  const isValid = Number.isInteger(minutes) && minutes >= 1 && minutes <= 60;
  // Both times come from the snapshot, so the phone's clock plays no part. With 61,000 ms left it
  // says 2 minutes; a time in the past gives 0 or less, which means available.
  const away = Math.ceil((unavailableUntilMs - serverNowMs) / MINUTE_MS);
  const state = away > 0 ? `Unavailable · return in about ${away} min at last refresh.` : 'Available for your turn.';
  return (
    <section className="region absence">
      <h2>Your availability</h2>
      <p>{`${state} You can keep one upcoming request while unavailable. A timed absence ends automatically.`}</p>
      <div>
        <label className="field">
          Minutes away
          <input
            type="number"
            min={1}
            max={60}
            step={1}
            value={typed}
            onChange={({ currentTarget }) => setTyped(currentTarget.value)}
          />
        </label>
        <PressButton disabled={!isValid} blocked={isBlocked} onClick={() => client.setAvailability(minutes)}>
          Mark me unavailable
        </PressButton>
        <PressButton blocked={isBlocked} onClick={() => client.setAvailability(0)}>
          I'm back
        </PressButton>
      </div>
    </section>
  );
}
