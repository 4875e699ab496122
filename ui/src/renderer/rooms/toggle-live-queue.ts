import type { Host } from '../host/host.ts';

/** Who presses again and again means one press, however quickly the room has started or ended. */
const HAND_RESTS_MS = 500;

/** Starts Dada Rorav with the room code that is known, or ends it. A busy window hears of a press later than it was. */
export async function toggleLiveQueue({ bridge, state, notices, openView }: Host, pressedAt: number): Promise<void> {
  const { relayOrigin, roomTogglesFrom } = state.current;
  if (relayOrigin === null) return;
  const waitForRest = () => state.change({ roomTogglesFrom: performance.now() + HAND_RESTS_MS });
  if (pressedAt < roomTogglesFrom) {
    if (roomTogglesFrom !== Number.POSITIVE_INFINITY) waitForRest();
    return;
  }
  state.change({ roomTogglesFrom: Number.POSITIVE_INFINITY });
  const { internetSessions } = bridge;
  try {
    const { state: current, suggestedSlug, slug } = await internetSessions.status();
    if (current === 'stopped' && !suggestedSlug && !slug) {
      openView('remote');
      notices.show('Choose a room code, then select Start Session.', 'info');
      return;
    }
    await internetSessions.toggle();
  } catch (error) {
    openView('remote');
    notices.show((error instanceof Error && error.message) || 'Could not change the remote room.', 'error');
  } finally {
    waitForRest();
  }
}
