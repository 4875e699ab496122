import { useLayoutEffect, useRef } from 'react';
import { useHost } from '../host/host.ts';
import { useTold } from '../host/told.ts';
import { useAction } from '../host/use-action.ts';
import { LanRoomSetup } from './lan-room-setup.tsx';
import { OpenLanRoom } from './open-lan-room.tsx';

/** Opens the room that guests reach in the venue's own network, and invites them. */
export function LanRoomPanel() {
  const { value: status } = useTold(useHost().bridge.remote.status, useHost().bridge.remote.subscribe);
  const action = useAction();
  const panel = useRef<HTMLDivElement>(null);
  const isThere = status !== null && status.room !== 'closed' && status.room !== 'opening';
  // The button that opened or closed the room is gone: who works by keyboard goes on at the first one.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only then.
  useLayoutEffect(() => {
    if (action.busy && document.activeElement === document.body) panel.current?.querySelector('button')?.focus();
  }, [isThere]);
  if (!status) return null;
  const Part = isThere ? OpenLanRoom : LanRoomSetup;
  return (
    <div ref={panel}>
      <Part status={status} action={action} />
    </div>
  );
}
