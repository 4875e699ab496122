/*
 * Turns the show's state into the view that the controller gets: the song that plays, the songs
 * that come up and the requests still pending. Each request goes through `itemOf`, which looks up
 * its version and its singers by ID and cuts their texts to a bounded length. The two lists are
 * cut to `MOST_ITEMS` before their items are built.
 */
import type { Settings } from '../../../domain/settings/settings.ts';
import { queueFromNext } from '../../../domain/show/coming-up.ts';
import { byId } from '../../../domain/show/keyed-lists.ts';
import { performersOf } from '../../../domain/show/request-status.ts';
import type { QueueRequest, ShowState } from '../../../domain/show/state.ts';
import { type ControllerItem, type ControllerShowView, MOST_ITEMS } from '../../../remote/host-controller.ts';

const LONGEST_TITLE = 500;
const LONGEST_SINGER = 250;

/** What the host reads of the show on the controller. */
export function projectHostControllerShow(
  state: ShowState,
  settings: Settings,
  nowMs: number,
  missingSongs: ReadonlySet<string>,
): ControllerShowView {
  const { showId, hostEpoch: epoch, revision, playback, requests } = state;
  const item = (request: QueueRequest) => itemOf(state, request);
  // Falsy when nothing plays and also when the playing request isn't in the list; both give a null
  // `playback`.
  const playing = playback && byId.find(requests, playback.requestId);
  const upcoming = queueFromNext(state, settings, nowMs, missingSongs);
  const pending = requests.filter(({ status }) => status === 'pending');
  return {
    showId,
    epoch,
    revision,
    playback: playing ? { ...item(playing), status: playback.status } : null,
    upcoming: upcoming.slice(0, MOST_ITEMS).map(item),
    pending: pending.slice(0, MOST_ITEMS).map(item),
  };
}

function itemOf({ versions, singers }: ShowState, request: QueueRequest): ControllerItem {
  const version = byId.find(versions, request.versionId);
  // Performers whose singer isn't found drop out: of two, one unknown, the other stands alone
  // without ' & '.
  const names = performersOf(request).flatMap((id) => byId.find(singers, id)?.name ?? []);
  return {
    id: request.id,
    title: version?.title.slice(0, LONGEST_TITLE) ?? 'Unavailable song',
    artist: version?.artist.slice(0, LONGEST_TITLE) ?? '',
    singer: names.join(' & ').slice(0, LONGEST_SINGER),
  };
}
