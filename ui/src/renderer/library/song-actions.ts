import type { ProviderCatalogSongRef } from '../../../../src/domain/library/online-songs.ts';
import { type SearchResultRow, selectionOf } from '../../../../src/domain/library/result-row.ts';
import type { Host } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import { FILE_UNAVAILABLE } from '../show/submit-request.ts';

/** Asks who will sing it. */
export function queueSong({ state, notices, openDialog }: Host, row: SearchResultRow): void {
  if (isBusy(state.current)) return;
  if (state.current.missingMedia.has(row.id)) notices.show(FILE_UNAVAILABLE, 'error');
  else if (row.catalogOnly) notices.show('Playback is not connected for this service.', 'info');
  else openDialog('addToQueue', { song: row });
}

export async function playSongNow({ bridge, state, runAction }: Host, row: SearchResultRow): Promise<void> {
  await runAction(async () => {
    const reply = await bridge.playSongNow(selectionOf(row) ?? row.id);
    if (reply.versionId) state.change({ selectedResultId: reply.versionId });
    return reply;
  }, null);
}

/** In the browser of the computer. */
export async function openProviderPage({ bridge, runAction }: Host, song: ProviderCatalogSongRef): Promise<void> {
  await runAction(() => bridge.openProviderCatalogSong({ provider: song.provider, id: song.id }), null);
}
