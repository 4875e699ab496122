/*
 * Keeps the host's state record in step with the show that the bridge reports, and clears notices
 * that a change of playback has made obsolete. Pushed shows and the first answer go through the
 * same function, which compares the show held so far with the new one before it replaces it. From
 * that comparison come the times at which a song began or fell silent. A separate follower watches
 * the songs on their way and withdraws the message about a hanging drive.
 */
import { DRIVE_HANGS } from '../../../../src/bridges/playback.ts';
import { asksForPlay } from '../../../../src/bridges/preparation.ts';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import { isActive } from '../../../../src/domain/show/request-status.ts';
import type { ShowState } from '../../../../src/domain/show/state.ts';
import { derived, follow } from '../../components/live-record.ts';
import { failureText } from '../host/action-runner.ts';
import type { Host } from '../host/host.ts';
import { type HostState, isBusy } from '../host/host-state.ts';
import { isSounding } from '../playback/can-play.ts';

/**
 * The first show may come as the answer or as a push, whichever is quicker; an older one never replaces a newer. Resolves
 * when the question for it is answered, also when there is none to be had.
 */
export function followShow({ bridge, state, notices }: Pick<Host, 'bridge' | 'state' | 'notices'>): Promise<void> {
  const take = (show: ShowState) => {
    const held = state.current.show;
    // An equal revision passes: with 12 held, 11 is dropped, while another 12 replaces the one
    // held.
    if (held && show.revision < held.revision) return;
    // These three have to be worked out before the state changes, because they describe the moment
    // before: whether a command of this host is under way, and whether anything sounded until now.
    const isByOther = !state.current.playPauseRunning && !isBusy(state.current);
    const isBegun = !isSounding(state.current) && isSounding({ show });
    const isByItself = isByOther && state.current.advances;
    // A start that the host has asked for himself, or one while `advances` is off, gets negative
    // infinity as its time, so it counts as infinitely long ago. Only a start that came by itself
    // gets the present time.
    state.change({
      show,
      ...(isByOther && isSilenced(held, show) && { silencedAt: performance.now() }),
      ...(isBegun && { begunAt: isByItself ? performance.now() : Number.NEGATIVE_INFINITY }),
    });
    const message = state.current.notice?.message ?? '';
    // This also holds when the paused song is stopped, since playback is then null and its status
    // undefined.
    const wasPaused = held?.playback?.status === 'paused' && show.playback?.status !== 'paused';
    if ((isBegun && asksForPlay(message)) || (wasPaused && message === DRIVE_HANGS)) notices.dismiss();
  };
  follow(
    state,
    (current) => [isAnySongHanging(current)],
    ([isHanging]) => {
      // The message is compared first, so that a notice about something else stays when the last
      // hanging song recovers.
      if (!isHanging && state.current.notice?.message === DRIVE_HANGS) notices.dismiss();
      return undefined;
    },
  );
  // Subscribing comes before asking, so that a show pushed while the answer is on its way isn't
  // missed.
  bridge.subscribe(take);
  // The failure handler is the second argument of the same `then`, so it turns a failed question
  // into a notice and the promise still resolves.
  return bridge
    .getState()
    .then(take, (error) => notices.show(`Could not load the show: ${failureText(error)}`, 'error'));
}

const isAnySongHanging = derived(
  ({ comingSongs }: HostState) => [comingSongs],
  (comingSongs) => Object.values(comingSongs).some(({ failure }) => failure === DRIVE_HANGS),
);

/** Its song was paused or stopped before its end. */
function isSilenced(before: ShowState | null, now: ShowState): boolean {
  // Going from one playing song straight to another isn't a silence, and neither is a change that
  // starts from a pause.
  if (before?.playback?.status !== 'playing' || now.playback?.status === 'playing') return false;
  // The request is looked up in the new show, because its status there tells an interrupted song
  // from one that is over. A request that is no longer listed doesn't count as silenced.
  const request = byId.find(now.requests, before.playback.requestId);
  return request !== undefined && isActive(request.status);
}
