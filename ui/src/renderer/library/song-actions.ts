import type { AddYouTubeInput } from '../../../../src/bridges/youtube-downloads.ts';
import type { CatalogRequestTrack, ProviderCatalogSongRef } from '../../../../src/domain/library/online-songs.ts';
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

/** Before anybody wishes for it, or anew after a failure. A song of the catalog comes into the library with it. */
export async function downloadVideo({ bridge, state, runAction }: Host, row: SearchResultRow): Promise<void> {
  const { id: versionId, catalogTrack } = row;
  await runAction(async () => {
    const saved = catalogTrack ? await bridge.addYouTube(videoOf(catalogTrack)) : ({ ok: true, versionId } as const);
    if (!saved.ok) return saved;
    state.change({ selectedResultId: saved.versionId });
    const isWanted = await bridge.youtubeDownloads.start(saved.versionId);
    return { ok: true, notice: isWanted ? '' : 'The saved video is in order.' };
  }, null);
}

/** The same for a song of the host's own subscriptions. */
export async function prepareSong({ bridge, runAction }: Host, versionId: string): Promise<void> {
  await runAction(() => bridge.prepareSong(versionId), null);
}

/** As the library takes it in. */
export function videoOf({ youtubeId: url, ...facts }: CatalogRequestTrack): AddYouTubeInput {
  return { ...facts, url, discoveryOrigin: 'karaokenerds' };
}

/** In the browser of the computer. */
export async function openProviderPage({ bridge, runAction }: Host, song: ProviderCatalogSongRef): Promise<void> {
  await runAction(() => bridge.openProviderCatalogSong({ provider: song.provider, id: song.id }), null);
}
