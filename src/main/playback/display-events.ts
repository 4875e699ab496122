import type { ShowPlayback } from '../../domain/show/state.ts';
import { sentenceOf } from '../../shared/failure.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import { mediaErrorDetail } from '../media/media-failure-details.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { warnHost } from '../windows/host-warning.ts';
import type { ActiveSong } from './active-song.ts';
import { pauseForOutputLoss } from './output-loss.ts';
import { stopAutomation } from './show-automation.ts';

const MAX_MESSAGE = 500;
const SAVE_AGAIN_MS = 3000;

/** Follows what the singer display's page reports of the song: it alone knows where the song really is. */
export function createDisplayEvents(
  running: Running,
  services: Uses<
    'bumperMusic' | 'playbackTimeline' | 'showAutomation' | 'singerScreens' | 'trackAdjustments' | 'underWay'
  >,
  song: ActiveSong,
): (event: unknown) => void {
  let toldOfLostPosition = false;
  let completeAgain: NodeJS.Timeout | undefined;

  const keepPosition = (generation: string, position: number) => {
    try {
      running.store.checkpoint(generation, position);
      toldOfLostPosition = false;
    } catch (error) {
      // While a restored show takes over, nothing is kept, and rightly so.
      if (toldOfLostPosition || error instanceof Refusal) return;
      toldOfLostPosition = true;
      running.reportFault(error);
      running.showNotice(`The position in the song can’t be saved. ${sentenceOf(error)}`.trim(), 'error');
    }
  };

  const tryLater = (playback: ShowPlayback) => {
    clearTimeout(completeAgain);
    completeAgain = setTimeout(() => {
      // A song that was paused or stopped meanwhile has another record since then.
      if (running.shuttingDown || running.state.playback !== playback) return;
      // The host may be taking the song back at this moment.
      if (services.underWay.has('seek')) tryLater(playback);
      else complete(playback, false);
    }, SAVE_AGAIN_MS).unref();
  };

  /** Until it can be saved: the show would stand still for as long as the host is away. */
  const complete = (playback: ShowPlayback, isFirst: boolean) => {
    try {
      if (running.perform({ type: 'complete', generationId: playback.generationId }, 'engine').ok) return;
    } catch (error) {
      if (isFirst) running.reportFault(error);
    }
    tryLater(playback);
    if (!isFirst) return;
    warnHost(
      running,
      'The song is over, but the show could not be saved',
      'Check the free space on the disk. The show goes on as soon as it can be saved.',
    );
  };

  const outputFailed = (generation: string, revision: unknown, message: unknown) => {
    stopAutomation(services);
    if (typeof revision === 'number' && Number.isSafeInteger(revision) && revision > 0) {
      song.recovery = { generation, revision };
    }
    services.singerScreens.forgetPicture();
    pauseForOutputLoss(running);
    const detail = typeof message === 'string' ? message.slice(0, MAX_MESSAGE) : '';
    warnHost(
      running,
      'Audio output needs attention',
      detail || 'Choose the output in Preferences and resume when ready.',
    );
  };

  const mediaFailed = (generation: string, code: unknown) => {
    stopAutomation(services);
    song.certificate = null;
    pauseForOutputLoss(running);
    if (song.toldOfFailure === generation) return;
    song.toldOfFailure = generation;
    warnHost(running, 'Song playback paused', mediaErrorDetail(typeof code === 'string' ? code : null));
  };

  return (event) => {
    if (!isRecord(event)) return;
    const { type, position } = event;
    const { playbackTimeline } = services;
    // A seek that is under way when the application ends may still arrive.
    if (running.shuttingDown && type !== 'seek-result') return;
    // Told when the song is over for everybody else.
    if (type === 'silenced' && typeof event.generation === 'string') {
      return services.bumperMusic.songSilenced(event.generation);
    }
    const { playback } = running.state;
    if (!playback || event.generation !== playback.generationId) return;
    const { generationId: generation, status } = playback;
    if (type === 'timeline') return playbackTimeline.playerMoved(event);
    if (type === 'seek-result') {
      // The song plays on from there, and tells its end anew.
      if (event.ok === true) clearTimeout(completeAgain);
      return playbackTimeline.playerSought(event);
    }
    if (type === 'tempoApplied' || type === 'tempoUnavailable') return services.trackAdjustments.acknowledge(event);

    if (!services.underWay.has('seek') && isWorthKeeping(type, position)) keepPosition(generation, position);
    switch (type) {
      case 'ended':
        if (status === 'playing') complete(playback, true);
        break;
      case 'output-error':
        return outputFailed(generation, event.revision, event.message);
      case 'error':
        return mediaFailed(generation, event.code);
    }
  };
}

/** A player that failed before it began doesn't know where the song was. */
function isWorthKeeping(type: unknown, position: unknown): position is number {
  if (typeof position !== 'number' || !Number.isFinite(position)) return false;
  return type === 'error' ? position > 0 : position >= 0;
}
