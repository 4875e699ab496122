/*
 * Keeps the tempo of the current performance in step between the host window and the singer
 * player. followSong reads the performance from the show state and sends its saved tempo as a
 * command; acknowledge matches the answer and settles the state, and a timer marks a command that
 * stays unanswered. apply and check send further commands, while save stores a value that has been
 * confirmed. All share the performance, tempo, command and timer held in one closure, so requests
 * are refused until followSong has found a song.
 */
import { join } from 'node:path';
import type { TempoCommand } from '../../bridges/display-state.ts';
import {
  type AdjustmentState,
  EMPTY_TRACK_ADJUSTMENTS,
  type TrackAdjustmentSnapshot,
  trackAdjustments,
} from '../../bridges/track-adjustments.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { performersOf } from '../../domain/show/request-status.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import { isAdjustment } from '../../shared/track-adjustments.ts';
import type { Running } from '../running.ts';
import { activeRequest, singersOf } from '../show/song-media.ts';
import { type AdjustmentDefaults, openAdjustmentDefaults } from './adjustment-defaults.ts';

const LONGEST_CONFIRMATION_MS = 3_000;
const CHECKING = 'Checking with the singer player.';

/** Key and tempo of the current song. A tempo counts as applied only when the singer display's player confirmed it. */
export interface TrackAdjustments {
  snapshot(): TrackAdjustmentSnapshot;
  /** What the player has to apply; null: nothing. */
  readonly command: TempoCommand | null;
  /** Another song may be on stage: it begins with its own saved tempo. */
  followSong(): void;
  /** These three throw a sentence. `request`: as the host window sent it. */
  apply(request: unknown): void;
  save(request: unknown): void;
  /**
   * Sends an unconfirmed tempo to the player once more.
   */
  check(request: unknown): void;
  /** What the player answers to a command. */
  acknowledge(event: Readonly<Record<string, unknown>>): void;
  /**
   * Counts once per connection: a second call without outputLost in between does nothing.
   */
  outputReady(): void;
  /** The singer display's page is gone. */
  outputLost(): void;
}

/**
 * Generation, track, singer and tempo support decide whether a saved tempo is loaded anew; the
 * texts are only shown.
 */
interface Performance {
  readonly generation: string;
  /** Stays the same when a file moves, or a video is downloaded anew. */
  readonly trackId: string;
  /** Null: nobody, or partners. */
  readonly singerId: string | null;
  readonly trackTitle: string;
  readonly artist: string;
  readonly singer: string;
  readonly tempoSupported: boolean;
}

export function createTrackAdjustments(running: Running): TrackAdjustments {
  let openedDefaults: AdjustmentDefaults | null = null;
  let performance: Performance | null = null;
  let tempo: AdjustmentState = EMPTY_TRACK_ADJUSTMENTS.tempo;
  let command: TempoCommand | null = null;
  // Goes on counting across songs and connections, so no two sends share a number.
  let revision = 0;
  let isConnected = false;
  let confirmation: NodeJS.Timeout | undefined;

  const defaults = () => {
    const path = join(running.profileFolder, 'track-adjustment-defaults.json');
    // Opened at first use and then kept, so later changes to the file by others are not read
    // through here.
    openedDefaults ??= openAdjustmentDefaults(path, running.reportFault);
    return openedDefaults;
  };

  const snapshot = (): TrackAdjustmentSnapshot => {
    if (!performance) return EMPTY_TRACK_ADJUSTMENTS;
    const { generation, trackTitle, artist, singer, singerId } = performance;
    const reason = 'Independent key adjustment is unavailable for this playback source.';
    return {
      generation,
      trackTitle,
      artist,
      singer,
      canSaveForSinger: singerId !== null,
      key: { state: 'unavailable', value: 0, target: null, reason },
      tempo,
    };
  };

  const changed = () => {
    if (!running.shuttingDown) running.tellHost(trackAdjustments.onTrackAdjustments, snapshot());
  };
  // Fields that are not named keep their value: while 90 is being applied over 100, value stays
  // 100 and only target becomes 90.
  const become = (next: Partial<AdjustmentState>) => {
    tempo = { ...tempo, ...next };
    changed();
  };

  /** Each one has its own revision, so that a late answer to another never counts. */
  const send = ({ generation }: Pick<Performance, 'generation'>, target: number, state: 'checking' | 'applying') => {
    // The timer of the previous command would otherwise mark this one as unconfirmed too early.
    clearTimeout(confirmation);
    revision += 1;
    command = { generation, revision, tempo: target };
    // With no player connected nobody can answer, so no time runs; outputReady sends the command
    // again. The timer is unreferenced and does not keep the process alive.
    if (isConnected) {
      confirmation = setTimeout(() => {
        become({ state: 'unconfirmed', reason: 'Couldn’t confirm the tempo with the singer player.' });
      }, LONGEST_CONFIRMATION_MS).unref();
    }
    become({ state, target, reason: state === 'checking' ? CHECKING : '' });
  };

  // The checks that apply, save and check have in common. The generation in the request must be
  // that of the current song, so a click meant for the previous one changes nothing.
  const selected = (request: unknown) => {
    if (running.shuttingDown || !running.displayReady) throw new Refusal('The singer player is unavailable.');
    if (!isRecord(request) || !performance || request.generation !== performance.generation) {
      throw new Refusal('The song changed.');
    }
    if (request.kind !== 'tempo' || !performance.tempoSupported) {
      throw new Refusal('This adjustment is unavailable for this song.');
    }
    return { request, performance };
  };

  return {
    snapshot,
    get command() {
      return command;
    },
    followSong() {
      const last = performance;
      performance = performanceOf(running);
      // The same performance keeps its tempo, command and running timer, however often this is
      // called. Two nulls count as the same; a corrected title or name is merely told to the host.
      if (isSamePerformance(performance, last)) {
        if (!isSameText(performance, last)) changed();
        return;
      }
      clearTimeout(confirmation);
      // Cleared before the cases below, so that no song, or one without tempo support, leaves
      // nothing for the player to apply.
      command = null;
      tempo = EMPTY_TRACK_ADJUSTMENTS.tempo;
      if (!performance) return changed();
      const { trackId, singerId, tempoSupported } = performance;
      if (tempoSupported) return send(performance, defaults().get('tempo', trackId, singerId), 'checking');
      become({ state: 'unavailable', reason: 'Tempo adjustment is unavailable for this playback source.' });
    },
    apply(input) {
      const { request, performance } = selected(input);
      if (tempo.state !== 'ready') throw new Refusal('Tempo is not ready to change.');
      if (!isAdjustment('tempo', request.value)) {
        throw new Refusal('Choose a tempo from 75% to 125% in 5-point increments.');
      }
      // The player already has this tempo: no new revision, and the state stays ready.
      if (request.value === tempo.value) return;
      send(performance, request.value, 'applying');
      // Comes after send, so that the new command is already in place when the display is
      // published.
      running.publishDisplay();
    },
    save(input) {
      const { request, performance } = selected(input);
      const { scope } = request;
      if (scope !== 'track' && scope !== 'singer') throw new Refusal('Choose where to save the tempo.');
      if (tempo.state !== 'ready') throw new Refusal('Wait for the player to confirm the tempo before saving.');
      const { trackId, singerId } = performance;
      if (scope === 'singer' && singerId === null) {
        throw new Refusal('Assign one singer to save a personal default.');
      }
      // Null stands for everybody. In the ready state, tempo.value is what the player confirmed,
      // not merely what was asked for.
      defaults().save('tempo', trackId, scope === 'singer' ? singerId : null, tempo.value);
    },
    check(input) {
      const { performance } = selected(input);
      if (tempo.state !== 'unconfirmed' || !command) throw new Refusal('Tempo does not need to be checked.');
      // The same tempo under the next revision: if 4 went unanswered, 5 is sent, and a late answer
      // to 4 is dropped.
      send(performance, command.tempo, 'applying');
      running.publishDisplay();
    },
    acknowledge({ type, generation, revision: answered, tempo: applied }) {
      if (!isConnected || !command || generation !== command.generation || answered !== command.revision) return;
      // An unconfirmed command can still be answered late. Once it is settled as ready or
      // unavailable, a repeated answer changes nothing.
      if (tempo.state !== 'checking' && tempo.state !== 'applying' && tempo.state !== 'unconfirmed') return;
      // A confirmation has to name the commanded tempo. Another number is ignored, and the timer
      // runs on.
      if (type === 'tempoApplied' && applied !== command.tempo) return;
      clearTimeout(confirmation);
      if (type === 'tempoApplied') return become({ state: 'ready', value: command.tempo, target: null, reason: '' });
      // With the same revision: the player has dealt with it.
      command = { ...command, tempo: tempo.value };
      const reason = 'The singer player could not apply pitch-preserving tempo.';
      // Value stays at the last confirmed tempo: after a failed 125 over 100, both value and
      // command say 100. apply is refused from here until a new song or connection brings a fresh
      // check.
      become({ state: 'unavailable', target: null, reason });
    },
    outputReady() {
      if (isConnected) return;
      isConnected = true;
      // A page that has just connected has confirmed nothing yet, so even a tempo that was ready
      // is checked again, under a new revision.
      if (command) send(command, command.tempo, 'checking');
    },
    outputLost() {
      if (!isConnected) return;
      isConnected = false;
      if (!command) return;
      // The lost page can't answer any more, so the state must not turn into unconfirmed while
      // waiting for the next one.
      clearTimeout(confirmation);
      become({ state: 'checking', reason: 'Waiting for the singer player to reconnect.' });
    },
  };
}

/**
 * Null unless playback, its request and the version are all there; followSong then falls back to
 * the empty state.
 */
function performanceOf({ state, store }: Running): Performance | null {
  const { playback } = state;
  const request = activeRequest(state);
  const version = request && byId.find(state.versions, request.versionId);
  if (!playback || !request || !version) return null;
  const media = store.media(version.id);
  const { source, title, artist } = version;
  // Only a single performer gives a singerId. Two partners give null, so save refuses the singer
  // scope for them.
  const performers = performersOf(request);
  // A video is known by its id, any other song by the fingerprint of its file, or by the version
  // id where there is no media.
  return {
    generation: playback.generationId,
    trackId: source?.provider === 'youtube' ? `youtube:${source.videoId}` : `file:${media?.fingerprint ?? version.id}`,
    singerId: performers.length === 1 ? request.singerId : null,
    trackTitle: title,
    artist,
    singer: singersOf(state, request),
    tempoSupported: media !== null && (!source || source.provider === 'youtube'),
  };
}

/**
 * Optional chaining makes null equal to null and different from a real performance, whose
 * generation is never undefined.
 */
function isSamePerformance(one: Performance | null, other: Performance | null): boolean {
  return (
    one?.generation === other?.generation &&
    one?.trackId === other?.trackId &&
    one?.singerId === other?.singerId &&
    one?.tempoSupported === other?.tempoSupported
  );
}

function isSameText(one: Performance | null, other: Performance | null): boolean {
  return one?.trackTitle === other?.trackTitle && one?.artist === other?.artist && one?.singer === other?.singer;
}
