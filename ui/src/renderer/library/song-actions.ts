import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import type { Host } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import { FILE_UNAVAILABLE } from '../show/submit-request.ts';

/** Asks who will sing it. */
export function queueSong({ state, notices, openDialog }: Host, row: SearchResultRow): void {
  if (isBusy(state.current)) return;
  if (state.current.missingMedia.has(row.id)) notices.show(FILE_UNAVAILABLE, 'error');
  else if (row.catalogOnly) notices.show('Playback is not connected for this service.', 'info');
  else openDialog('addToQueue', { versionId: row.id });
}

export async function playSongNow({ bridge, state, runAction }: Host, versionId: string): Promise<void> {
  await runAction(async () => {
    const reply = await bridge.playSongNow(versionId);
    if (reply.versionId) state.change({ selectedResultId: reply.versionId });
    return reply;
  }, null);
}
