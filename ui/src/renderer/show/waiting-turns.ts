import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import { requestAvailable } from '../../../../src/domain/show/singer-availability.ts';
import type { QueueRequest } from '../../../../src/domain/show/state.ts';
import { derived } from '../../components/live-record.ts';
import { type RowPlaces, unevenRows } from '../../components/visible-rows.ts';
import type { HostState } from '../shell/host-state.ts';
import { isSongAllowed, orderedQueue } from './queue.ts';
import { preparationStatusOf, type SongPreparation } from './song-preparation.ts';
import { estimateStartTimes } from './wait-estimate.ts';

export interface WaitingTurn {
  readonly id: string;
  readonly request: QueueRequest;
  readonly preparation: SongPreparation | null;
  /** Seconds; null when nobody can say. */
  readonly wait: number | null;
}

/** Songs are sung as fast as they were recorded. */
const TEMPO = 100;

/** The rotation with what is known of each turn. */
export const waitingTurns = derived(
  (state: HostState) => [
    orderedQueue(state),
    state.show,
    state.settings,
    state.now,
    state.timeline,
    state.videoDownloads,
    state.preparations,
  ],
  (queue, show, settings, now, timeline, downloads, preparations): readonly WaitingTurn[] => {
    if (!show) return [];
    const turns = queue.map((request) => {
      const version = byId.find(show.versions, request.versionId);
      return { id: request.id, request, preparation: preparationStatusOf(version, downloads, preparations) };
    });
    const waits = estimateStartTimes({
      generation: show.playback?.generationId ?? null,
      playing: show.playback?.status === 'playing',
      autoAdvance: settings.autoAdvance,
      timeline,
      tempo: TEMPO,
      intervalSeconds: settings.pauseIntervalSeconds,
      items: turns.map(({ id, request, preparation }) => ({
        id,
        ready:
          !preparation && requestAvailable(show, request, now) && isSongAllowed({ show, settings }, request.versionId),
      })),
    });
    return turns.map((turn) => ({ ...turn, wait: waits.get(turn.id) ?? null }));
  },
);

const TURN_HEIGHT = 45;
/** The name of the next singer is larger. */
const FIRST_TURN_EXTRA = 6;
const PREPARATION_EXTRA = 17;

export const turnPlaces = derived(
  (state: HostState) => [waitingTurns(state)],
  (turns): RowPlaces =>
    unevenRows(
      turns.map(
        ({ preparation }, index) =>
          TURN_HEIGHT + (index === 0 ? FIRST_TURN_EXTRA : 0) + (preparation ? PREPARATION_EXTRA : 0),
      ),
    ),
);
