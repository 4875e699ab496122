import { withoutPlay } from '../../bridges/preparation.ts';
import type { Settings } from '../../domain/settings/settings.ts';
import { turnObstacle } from '../../domain/show/coming-up.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { orderedFuture } from '../../domain/show/ordered-future.ts';
import { isUpcoming } from '../../domain/show/request-status.ts';
import { requestAvailable } from '../../domain/show/singer-availability.ts';
import { releaseStaged, stagedRequest } from '../../domain/show/staged-request.ts';
import type { QueueRequest, ShowState } from '../../domain/show/state.ts';
import { remembered } from '../../shared/remembered.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { singersOf } from '../show/song-media.ts';

/** What decides beside the show who can sing, and who comes first. */
export interface Readiness {
  readonly settings: Settings;
  readonly now: number;
  readonly isReady: (versionId: string) => boolean;
  /** Known to lack their file: a whole queue isn't looked for on the disk at each change. */
  readonly missingSongs: ReadonlySet<string>;
  /** The requests that let others go first since the last song, for theirs couldn't start when their turn came. */
  readonly passedOver: ReadonlySet<string>;
}

const withNobodyStaged = remembered(releaseStaged);

/**
 * Whose turn is staged: whoever is staged already, unless he is away or his song can't start, or the first of all who can sing
 * was passed over. So a place that changes hands goes to the first of all who can sing, and he keeps it.
 */
export function turnToStage(
  state: ShowState,
  { settings, now, isReady, missingSongs, passedOver }: Readiness,
): QueueRequest | undefined {
  const canSing = (request: QueueRequest) =>
    request.status === 'accepted' &&
    turnObstacle(state, settings, now, missingSongs, request) === null &&
    isReady(request.versionId);
  const first = (show: ShowState) => orderedFuture(show, settings.rotationMode, now).find(canSing);

  const staged = stagedRequest(state);
  if (!staged || !isReady(staged.versionId) || !requestAvailable(state, staged, now)) return first(state) ?? staged;
  const mayReturn = [...passedOver].some((id) => {
    const request = byId.find(state.requests, id);
    return request !== undefined && canSing(request);
  });
  if (!mayReturn) return staged;
  // Else the order would begin with whoever is staged.
  const firstOfAll = first(withNobodyStaged(state));
  return firstOfAll && passedOver.has(firstOfAll.id) ? firstOfAll : staged;
}

/** Remembers who was passed over, and tells the host why. */
export interface PassedOver {
  /** Since the last song. */
  readonly requests: ReadonlySet<string>;
  /** To be called when somebody gives way, or the room waits for him. Nothing happens when he could sing. */
  add(request: QueueRequest): void;
  /** To be called after each song: from here on whoever was named meanwhile is the next one. */
  forget(): void;
}

export function createPassedOver(running: Running, services: Uses<'preparation'>): PassedOver {
  const requests = new Set<string>();
  /** As the host has read them, by request. */
  const reasons = new Map<string, string>();

  /** Of all who wait so: a second notice would take the place of the first. */
  const causes = (): string => {
    const { state } = running;
    const names = new Map<string, string[]>();
    for (const id of reasons.keys()) {
      const request = byId.find(state.requests, id);
      const reason = request && isUpcoming(request.status) ? services.preparation.hindrance(request.versionId) : null;
      if (!request || reason === null) continue;
      const name = singersOf(state, request) || byId.find(state.versions, request.versionId)?.title;
      const cause = withoutPlay(reason);
      names.set(cause, [...(names.get(cause) ?? []), name ?? '']);
    }
    return [...names].map(([cause, those]) => `${those.join(', ')}. ${cause}`).join(' Also: ');
  };

  return {
    requests,
    add({ id, versionId }) {
      const reason = services.preparation.hindrance(versionId);
      if (reason === null) return;
      requests.add(id);
      // Once for each reason: he is the next one again after each song.
      if (reasons.get(id) === reason) return;
      reasons.set(id, reason);
      // The answer to what the host did comes first, and would take the notice away.
      setImmediate(() => {
        const told = causes();
        if (told !== '') running.showNotice(`Passed over until the song can start: ${told}`, 'info');
      });
    },
    forget: () => requests.clear(),
  };
}
