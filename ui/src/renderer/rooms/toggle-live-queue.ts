import type { Host } from '../host.ts';

/** Starts Dada Rorav with the room code that is known, or stops it. */
export async function toggleLiveQueue({ bridge, notices, openView }: Host): Promise<void> {
  const room = bridge.internetSessions;
  if (!room) return;
  try {
    const { state, suggestedSlug, slug } = await room.status();
    if (state === 'stopped' && !suggestedSlug && !slug) {
      openView('remote');
      notices.show('Choose a room code, then select Start Session.', 'info');
      return;
    }
    await room.toggle();
  } catch (error) {
    openView('remote');
    notices.show((error instanceof Error && error.message) || 'Could not change the remote room.', 'error');
  }
}
