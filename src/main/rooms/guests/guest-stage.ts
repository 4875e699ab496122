/*
 * Makes what one guest's phone shows of the stage: the song now playing, the songs that come next,
 * and the applause. Each call works from a single StageMoment, which it reads and doesn't change,
 * and nothing is kept between calls. The current song and the rows of the queue both go through
 * songOf, so the same rules on versions, sources and texts decide about both. projectGuestStage
 * gets the assembled parts last and settles whether there is a stage at all.
 */
import type { TimelineSnapshot } from '../../../bridges/playback.ts';
import type { ComingSongs } from '../../../bridges/preparation.ts';
import type { Settings } from '../../../domain/settings/settings.ts';
import { allowedVersion, blacklistOf } from '../../../domain/show/allowed-versions.ts';
import { queueFromNext } from '../../../domain/show/coming-up.ts';
import { byId } from '../../../domain/show/keyed-lists.ts';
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
  readonly comingSongs: ComingSongs;
  readonly missingSongs: ReadonlySet<string>;
}

/**
 * nowMs and the applause's atMs have to come from the same clock, since applauseNow subtracts one
 * from the other.
 */
export interface StageMoment {
  readonly state: ShowState;
  readonly settings: Settings;
  readonly nowMs: number;
  readonly telemetry: GuestStageTelemetry;
}

/** The stage as the guest with this singer sees it; null when something in it is no fit for phones. */
export function guestStage(
  moment: StageMoment,
  singerId: string,
  fulfilled: NonNullable<GuestStage['fulfilledSuggestions']>,
): GuestStage | null {
  const nowPlaying = songNow(moment);
  const upcoming = upcomingRows(moment, singerId);
  // When guests see no current song, this is null as well, however fresh the applause is.
  const applause = nowPlaying && applauseNow(moment);
  return projectGuestStage({
    nowPlaying,
    queue: upcoming.slice(0, MAX_GUEST_ROTATION),
    queueTruncated: upcoming.length > MAX_GUEST_ROTATION,
    ...(applause && { applause }),
    ...(fulfilled.length > 0 && { fulfilledSuggestions: fulfilled }),
  });
}

/** One more than guests see, when there are so many. */
function upcomingRows(moment: StageMoment, singerId: string): readonly GuestQueueRow[] {
  const { state, settings, nowMs, telemetry } = moment;
  const rows: GuestQueueRow[] = [];
  for (const request of queueFromNext(state, settings, nowMs, telemetry.missingSongs)) {
    // Checked before the push, so the list may grow to one row past the maximum. With a maximum of
    // 3, a fourth row is still added, and the loop ends at the next request.
    if (rows.length > MAX_GUEST_ROTATION) break;
    const song = songOf(moment, request);
    // Positions count rows, not requests: when the second of three requests is hidden, the others
    // get 1 and 2, without a gap.
    if (song === null) continue;
    // Other guests' requests never carry their id. An own request whose id is unfit keeps its row,
    // but without the id.
    const isOwn = request.singerId === singerId && isGuestName(request.id, MAX_GUEST_TEXT);
    rows.push({
      ...song.texts,
      position: rows.length + 1,
      status: canStart(telemetry, request.versionId) ? 'queued' : 'preparing',
      ...(isOwn && { ownRequestId: request.id }),
    });
  }
  return rows;
}

/** A song that failed to come is one that the guest still waits for. */
function canStart({ comingSongs, missingSongs }: GuestStageTelemetry, versionId: string): boolean {
  // A version that comingSongs doesn't list counts as ready. One in missingSongs is 'preparing'
  // whatever its phase says.
  return (comingSongs[versionId]?.phase ?? 'ready') === 'ready' && !missingSongs.has(versionId);
}

function songNow(moment: StageMoment): GuestNowPlaying | null {
  const { playback, requests } = moment.state;
  const request = playback && byId.find(requests, playback.requestId);
  const song = request && songOf(moment, request);
  // Unlike the rows of the queue, the current song gives its version id to the phone, so an unfit
  // id hides the whole song.
  if (!playback || !song || !isWireId(song.version.id)) return null;
  const { version, texts } = song;
  const recordingId = recordingKeyFor(version.source, null);
  const { generation, seeking, position, duration } = moment.telemetry.timeline;
  // The timeline may still belong to another playback. Its position is sent only when the
  // generations match; otherwise the song goes out without timing.
  const isTimed = generation === playback.generationId && !seeking && duration > 0 && duration <= MAX_SONG_SECONDS;
  return {
    ...texts,
    versionId: version.id,
    status: playback.status,
    source: sourceForVersion(version),
    ...(recordingId !== null && { recordingId }),
    ...(isTimed && { timing: { position, duration } }),
  };
}

function applauseNow({ state, nowMs, telemetry }: StageMoment): StageApplausePulse | null {
  const { applause } = telemetry;
  if (applause === null || applause.generation !== state.playback?.generationId) return null;
  const since = nowMs - applause.atMs;
  // An applause at 1,000 ms shows from then up to 7,499 ms and is gone at 7,500. One that lies in
  // the future doesn't show.
  return since >= 0 && since < APPLAUSE_WINDOW_MS ? applause : null;
}

/** Null: guests don't read of this request. */
function songOf({ state, settings }: StageMoment, request: QueueRequest) {
  const version = byId.find(state.versions, request.versionId);
  if (!allowedVersion(state, version, blacklistOf(settings))) return null;
  const { title, artist } = version;
  if (!sourceIsVisible(version, settings.sourceVisibility)) return null;
  // One unfit text drops the whole request, not just that text.
  if (!isGuestName(title, MAX_GUEST_TEXT) || !isGuestText(artist, MAX_GUEST_TEXT)) return null;
  return { version, texts: { title, artist, singer: singersOf(state, request) } };
}

function singersOf(state: ShowState, request: QueueRequest): string {
  // An unfit name drops out alone and the song stays. Two fit names give 'Ana & Bo'; with none
  // left, the singer is an empty string.
  const names = performersOf(request).map((id) => byId.find(state.singers, id)?.name);
  return names.filter((name) => isGuestName(name, MAX_GUEST_NAME)).join(' & ');
}
