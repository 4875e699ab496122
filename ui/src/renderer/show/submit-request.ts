/*
 * Turns the choice of a song and a singer into a request to the host. A song whose file is missing
 * is refused first; then the singer is settled, a newcomer being added if need be; only then does
 * the request go out, by the route that fits where the song was found. The new singer's id is
 * reported before the request is sent, so that a caller can keep it and try again without adding
 * the singer twice. Refusals are thrown, and success ends in a notice.
 */
import type { HostActionResult } from '../../../../src/bridges/show.ts';
import { type SearchResultRow, selectionOf } from '../../../../src/domain/library/result-row.ts';
import { isVisibleName } from '../../../../src/domain/show/singer-name.ts';
import type { Singer } from '../../../../src/domain/show/state.ts';
import type { Host } from '../host/host.ts';
import { type AddNewcomer, accepted } from './newcomers.ts';

export const FILE_UNAVAILABLE = 'The source file is unavailable. Relink it in Song Library before queueing.';

/** Who sings: a singer of the show, nobody yet (null), or someone whom the host hasn't `seen` there and who is added. */
export type SingerChoice =
  { readonly singerId: string | null } | { readonly newSingerName: string; readonly seen: readonly Singer[] };

/**
 * Called in the order in which they stand here. The first two are skipped when the choice already
 * holds a `singerId`, even a null one.
 */
export interface RequestPorts {
  readonly addNewcomer: AddNewcomer;
  /** From now on the singer is in the show, also when the request fails. */
  singerCreated(id: string): void;
  addRequest(singerId: string | null): Promise<HostActionResult>;
}

/** Fails with the sentence of whatever refused it. */
async function submitRequestWithSinger(choice: SingerChoice, ports: RequestPorts): Promise<HostActionResult> {
  // Asks whether the key is there, not for its value: a null `singerId` is a valid choice and must
  // not lead to `createSinger`.
  const singerId =
    'singerId' in choice ? choice.singerId : await createSinger(choice.newSingerName, choice.seen, ports);
  // Null passes as unassigned; an id of nothing but blanks is refused before anything is sent.
  if (singerId !== null && singerId.trim() === '') throw new Error('Choose a singer or leave the request unassigned');
  return accepted(await ports.addRequest(singerId), 'Could not add request');
}

async function createSinger(name: string, seen: readonly Singer[], ports: RequestPorts): Promise<string> {
  if (!isVisibleName(name)) throw new Error('Enter a singer name');
  const id = await ports.addNewcomer(name, seen);
  // Reported at once, before the request. If `addNewcomer` throws, this isn't reached and the
  // caller keeps the name as its choice.
  ports.singerCreated(id);
  return id;
}

export interface QueuedSong {
  readonly song: SearchResultRow;
  readonly choice: SingerChoice;
  readonly partnerId: string | null;
  readonly singerCreated: (id: string) => void;
}

/** Puts a song into the queue and says so. One that was found elsewhere comes into the library with it. */
export async function submitAddToQueue(
  { bridge, state, notices, addNewcomer }: Host,
  queued: QueuedSong,
): Promise<void> {
  const { song, choice, partnerId, singerCreated } = queued;
  const { id: versionId } = song;
  const find = selectionOf(song);
  // Must stay ahead of the singer step, or a song that can't be queued would still leave a new
  // singer in the show.
  if (state.current.missingMedia.has(versionId)) throw new Error(FILE_UNAVAILABLE);
  const reply = await submitRequestWithSinger(choice, {
    addNewcomer,
    singerCreated,
    addRequest(singerId) {
      // Made anew at each call, so a second try carries another id than the first.
      const requestId = crypto.randomUUID();
      // False without a partner. Spreading false adds nothing, so the key is left out instead of
      // being sent as null.
      const partner = partnerId !== null && { coSingerId: partnerId };
      switch (find?.kind) {
        case 'youtube':
          return bridge.youtubeSearch.request({ searchId: find.searchId, videoId: find.videoId, singerId, requestId });
        case 'karafun': {
          const { searchId, catalog, songId } = find;
          return bridge.karaFun.request({ searchId, catalog, songId, singerId, requestId, ...partner });
        }
        case 'partytyme':
          return bridge.partyTyme.request({ searchId: find.searchId, videoId: find.videoId, singerId, requestId });
        case 'karaokenerds':
          return bridge.requestCatalogTrack({ track: find.track, singerId, requestId });
        // Nothing was selected from a search, so the song is asked for by its own version id.
        case undefined:
          return bridge.command({ type: 'request', versionId, singerId, requestId, ...partner });
      }
    },
  });
  // A reply may name a version; that one then becomes the selected result.
  if (reply.ok && reply.versionId) state.change({ selectedResultId: reply.versionId });
  const text = state.current.settings.autoApprove ? 'Song added to the queue.' : 'Request submitted for review.';
  // The host's own notice goes before the general text, which depends on whether requests are
  // approved automatically.
  notices.show((reply.ok && reply.notice) || text, 'success');
}
