import type { TimelineSnapshot } from '../../../bridges/playback.ts';
import type { Settings } from '../../../domain/settings/settings.ts';
import { allowedVersion, blacklistOf } from '../../../domain/show/allowed-versions.ts';
import { byId } from '../../../domain/show/keyed-lists.ts';
import { orderedFuture } from '../../../domain/show/ordered-future.ts';
import { performersOf } from '../../../domain/show/request-status.ts';
import type { QueueRequest, ShowState } from '../../../domain/show/state.ts';
import { recordingKeyFor } from '../../../domain/songs/recording-key.ts';
import { sourceForVersion, sourceIsVisible } from '../../../domain/songs/version-source.ts';
import { isWireId } from '../../../remote/credentials.ts';
import type { GuestNowPlaying, GuestQueueRow, GuestStage } from '../../../remote/guest-records.ts';
import { MAX_GUEST_ROTATION, MAX_SONG_SECONDS, projectGuestStage } from '../../../remote/guest-stage.ts';
import { isGuestName, isGuestText, MAX_GUEST_NAME, MAX_GUEST_TEXT } from '../../../remote/guest-text.ts';
import type { StageApplausePulse } from '../../audience/audience-output.ts';

/** How long phones show an applause. */
const APPLAUSE_WINDOW_MS = 6_500;

/** What the show itself doesn't say about the stage. */
export interface GuestStageTelemetry {
  readonly timeline: TimelineSnapshot;
  readonly applause: StageApplausePulse | null;
  /** Of songs whose media is still on its way. */
  readonly preparingVersionIds: ReadonlySet<string>;
}

/** The stage as the guest with this singer sees it; null when something in it is no fit for phones. */
export function guestStage(
  state: ShowState,
  settings: Settings,
  nowMs: number,
  singerId: string,
  { timeline, applause, preparingVersionIds }: GuestStageTelemetry,
  fulfilled: NonNullable<GuestStage['fulfilledSuggestions']>,
): GuestStage | null {
  const blacklist = blacklistOf(settings);
  const songOf = (request: QueueRequest) => {
    const version = byId.find(state.versions, request.versionId);
    if (!allowedVersion(state, version, blacklist) || !sourceIsVisible(version, settings.sourceVisibility)) return null;
    const { title, artist } = version;
    if (!isGuestName(title, MAX_GUEST_TEXT) || !isGuestText(artist, MAX_GUEST_TEXT)) return null;
    return { version, texts: { title, artist, singer: singersOf(state, request) } };
  };

  const upcoming: GuestQueueRow[] = [];
  for (const request of orderedFuture(state, settings.rotationMode, nowMs)) {
    if (upcoming.length > MAX_GUEST_ROTATION) break;
    const song = songOf(request);
    if (song === null) continue;
    upcoming.push({
      ...song.texts,
      position: upcoming.length + 1,
      status: preparingVersionIds.has(request.versionId) ? 'preparing' : 'queued',
      ...(request.singerId === singerId && isGuestName(request.id, MAX_GUEST_TEXT) && { ownRequestId: request.id }),
    });
  }

  const { playback } = state;
  const playing = playback && byId.find(state.requests, playback.requestId);
  const song = playing && songOf(playing);
  let nowPlaying: GuestNowPlaying | null = null;
  if (playback && song && isWireId(song.version.id)) {
    const { version, texts } = song;
    const recordingId = recordingKeyFor(version.source, null);
    const { generation, seeking, position, duration } = timeline;
    const isTimed = generation === playback.generationId && !seeking && duration > 0 && duration <= MAX_SONG_SECONDS;
    nowPlaying = {
      ...texts,
      versionId: version.id,
      status: playback.status,
      source: sourceForVersion(version),
      ...(recordingId !== null && { recordingId }),
      ...(isTimed && { timing: { position, duration } }),
    };
  }
  const sinceApplause = applause === null ? Number.NaN : nowMs - applause.atMs;
  const isApplauded =
    nowPlaying !== null &&
    applause?.generation === playback?.generationId &&
    sinceApplause >= 0 &&
    sinceApplause < APPLAUSE_WINDOW_MS;

  return projectGuestStage({
    nowPlaying,
    queue: upcoming.slice(0, MAX_GUEST_ROTATION),
    queueTruncated: upcoming.length > MAX_GUEST_ROTATION,
    ...(isApplauded && { applause }),
    ...(fulfilled.length > 0 && { fulfilledSuggestions: fulfilled }),
  });
}

function singersOf(state: ShowState, request: QueueRequest): string {
  const names = performersOf(request).map((id) => byId.find(state.singers, id)?.name);
  return names.filter((name) => isGuestName(name, MAX_GUEST_NAME)).join(' & ');
}
