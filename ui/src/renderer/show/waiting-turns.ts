import { withStuckSongs } from '../../../../src/bridges/preparation.ts';
import { type TurnObstacle, turnObstacle } from '../../../../src/domain/show/coming-up.ts';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import type { QueueRequest } from '../../../../src/domain/show/state.ts';
import { derived } from '../../components/live-record.ts';
import { type RowPlaces, unevenRows } from '../../components/visible-rows.ts';
import type { HostState } from '../host/host-state.ts';
import { confirmedTempo } from '../playback/track-adjustments.ts';
import { orderedQueue } from './queue.ts';
import { describeProgress, type SongPreparation } from './song-preparation.ts';
import { estimateStartTimes } from './wait-estimate.ts';

export interface WaitingTurn {
  readonly id: string;
  readonly request: QueueRequest;
  /** Null: it comes up. */
  readonly obstacle: TurnObstacle | null;
  /** The first that comes up. */
  readonly isNext: boolean;
  /** One that the host must read whole: the first, and the next. */
  readonly isWhole: boolean;
  readonly preparation: SongPreparation | null;
  /** Seconds; null when nobody can say. */
  readonly wait: number | null;
}

/** The rotation with what is known of each turn. */
export const waitingTurns = derived(
  (state: HostState) => [
    orderedQueue(state),
    state.show,
    state.settings,
    state.now,
    state.timeline,
    confirmedTempo(state),
    state.comingSongs,
    state.missingMedia,
  ],
  (queue, show, settings, now, timeline, tempo, comingSongs, missingMedia): readonly WaitingTurn[] => {
    if (!show) return [];
    const missingSongs = withStuckSongs(missingMedia, comingSongs);
    let nextIsKnown = false;
    const turns = queue.map((request, index) => {
      const version = byId.find(show.versions, request.versionId);
      const obstacle = turnObstacle(show, settings, now, missingSongs, request);
      const isNext = !nextIsKnown && obstacle === null;
      nextIsKnown ||= isNext;
      const preparation = describeProgress(version, comingSongs[request.versionId]);
      return { id: request.id, request, obstacle, isNext, isWhole: isNext || index === 0, preparation };
    });
    const waits = estimateStartTimes({
      generation: show.playback?.generationId ?? null,
      playing: show.playback?.status === 'playing',
      autoAdvance: settings.autoAdvance,
      timeline,
      tempo,
      intervalSeconds: settings.pauseIntervalSeconds,
      // The show passes over a missing song and goes on.
      items: turns
        .filter(({ obstacle }) => obstacle !== 'missing')
        .map(({ id, obstacle, preparation }) => ({ id, ready: !preparation && obstacle === null })),
    });
    return turns.map((turn) => ({ ...turn, wait: waits.get(turn.id) ?? null }));
  },
);

/**
 * The one that Play would start, whether it comes up or not; while no song is here, the first that is on its way. Null:
 * neither.
 */
export function announcedTurn(state: HostState): WaitingTurn | null {
  const turns = waitingTurns(state);
  const staged = turns.find(({ request }) => request.status === 'staged');
  return staged ?? turns.find(({ isNext, preparation }) => isNext && preparation !== null) ?? null;
}

/** All of a turn but its singer's name. */
const TURN_HEIGHT = 25;
const NAME_HEIGHT = 20;
const PREPARATION_HEIGHT = 17;

/** `nameHeights` has those of the names that are shown whole, by the id of their turn. */
export function turnPlaces(turns: readonly WaitingTurn[], nameHeights: ReadonlyMap<string, number>): RowPlaces {
  return unevenRows(
    turns.map(
      ({ id, isWhole, preparation }) =>
        TURN_HEIGHT + ((isWhole && nameHeights.get(id)) || NAME_HEIGHT) + (preparation ? PREPARATION_HEIGHT : 0),
    ),
  );
}
