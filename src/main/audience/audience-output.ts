/*
 * Turns requests for applause and guests' photos into acts for one shared AudienceRequests, which
 * checks an act, performs it on the singer display, checks it again and then records it in the
 * show. The command, the extra checks, the sentences for failures and the way to perform it are
 * chosen here. What the page answers goes through the two hear functions to the output that asked,
 * and a photo's request stays open until its answer is there. The last applause that counted
 * during a song is kept here too, so that others can read it.
 */
import { createHash, randomUUID } from 'node:crypto';
import { displayBridge } from '../../bridges/display-bridge.ts';
import type { ShowPlayback } from '../../domain/show/state.ts';
import { inTurn } from '../../shared/in-turn.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { ApplauseOutput } from './applause-output.ts';
import { type AudienceOutcome, AudienceRefusal, type AudienceRequest, AudienceRequests } from './audience-requests.ts';
import { normalizeGuestPhoto } from './guest-photo.ts';
import { PhotoDisplayOutput } from './photo-output.ts';

/** Applause and guests' photos on the singer display, and in the show once the room has heard or seen them. */
export interface AudienceOutput {
  requestApplause(request: AudienceRequest): Promise<AudienceOutcome>;
  /** `dataUrl`: as the guest sent it. */
  requestPhoto(request: AudienceRequest, dataUrl: string): Promise<AudienceOutcome>;
  /** The last applause during a song. */
  readonly stageApplause: StageApplausePulse | null;
  /** What the page answers, unparsed. */
  hearApplause(result: unknown): void;
  hearPhoto(result: unknown): void;
  /** The sound output changed: no applause is heard any more. */
  clearApplause(): void;
  /** The singer display's page is gone: whoever waits for it is told. */
  clear(): void;
}

export interface StageApplausePulse {
  readonly id: string;
  readonly atMs: number;
  /** Of the song. */
  readonly generation: string;
}

export function createAudienceOutput(running: Running, services: Uses<'showReports'>): AudienceOutput {
  const requests = new AudienceRequests(running, services);
  const applause = new ApplauseOutput((request) => {
    if (!running.displayReady) throw new Refusal('The singer player is unavailable.');
    running.tellSingerDisplay(displayBridge.onApplause, request);
  });
  const photos = new PhotoDisplayOutput(
    (request) => {
      // The page was ready when the request began, but the photo is normalized before it is sent,
      // and the page can be gone by then.
      if (!running.displayReady) throw new Refusal('The singer display is unavailable.');
      running.tellSingerDisplay(displayBridge.onPhoto, request);
    },
    (dataUrl) => normalizeGuestPhoto(dataUrl, running.desktop.pictures),
  );
  let stageApplause: StageApplausePulse | null = null;
  // Applause waits here for the one before it. Photos get no queue: PhotoDisplayOutput refuses a
  // second one while the first is coming or still shown.
  const applaudInTurn = inTurn();

  return {
    requestApplause(request) {
      // Taken when the request comes in, not when its turn comes. Applause asked for in song A
      // that gets its turn in song B is therefore refused, and nothing is played.
      const generation = playingGeneration(running.state.playback);
      return requests.request(
        request,
        {
          command: { type: 'applause' },
          isSeen: false,
          failure: { code: 'AUDIO', message: 'Could not play applause.' },
          sentences: { unavailable: 'Applause is unavailable.', changed: 'The show or applause setting changed.' },
          check(when) {
            // Read anew before and after the sound, so applause that is switched off while it
            // sounds isn't recorded.
            if (!running.settings.applauseEnabled) {
              throw new AudienceRefusal('UNAVAILABLE', 'The show or applause setting changed.');
            }
            // Null has to stay null as well: a song that starts, pauses or resumes in between
            // makes the two differ.
            if (playingGeneration(running.state.playback) === generation) return;
            throw new AudienceRefusal(
              'STALE_GENERATION',
              when === 'before'
                ? 'The song changed before applause started.'
                : 'The song changed during applause; no points or credits were recorded.',
            );
          },
          perform() {
            // Read when the turn comes, so a change made while waiting still counts. The volumes
            // multiply: 0.8 and 0.5 give 0.4.
            const { masterVolume, applauseVolume, audioOutputId } = running.settings;
            return applause.play(masterVolume * applauseVolume, audioOutputId);
          },
          recorded() {
            // Without a song the earlier pulse stays. The new id tells two pulses of the same song
            // apart. This runs after the save and before the new state is installed.
            if (generation !== null) stageApplause = { id: randomUUID(), atMs: Date.now(), generation };
            running.tellSingerDisplay(displayBridge.onApplauseCommitted);
          },
        },
        applaudInTurn,
      );
    },
    requestPhoto(request, dataUrl) {
      // The command carries the hash of the whole data URL instead of the photo. The hash is part
      // of the request's fingerprint, so another photo under a command id that is still in flight
      // is refused, while the same photo shares the first one's outcome.
      const photoHash = createHash('sha256').update(dataUrl).digest('hex');
      return requests.request(
        request,
        {
          command: { type: 'photo', photoHash },
          isSeen: true,
          failure: { code: 'PHOTO', message: 'Could not show the photo.' },
          sentences: { unavailable: 'Photo sharing is unavailable.', changed: 'The show is no longer available.' },
          check() {},
          perform: () => photos.show(dataUrl),
          recorded() {},
        },
        (run) => run(),
      );
    },
    // A getter, because the variable is replaced later: a plain property would stay at the null it
    // had when this object was made.
    get stageApplause() {
      return stageApplause;
    },
    hearApplause: applause.hear,
    hearPhoto: photos.hear,
    clearApplause: () => applause.clear(),
    clear() {
      // The pulse isn't touched by this: applause that was already recorded stays readable after
      // the page has gone.
      applause.clear();
      photos.clear();
    },
  };
}

/** Null: nobody is singing, also while the song is paused. */
function playingGeneration(playback: ShowPlayback | null): string | null {
  // Each pause therefore counts as a change of song for applause that is under way, even if the
  // generation stays the same.
  return playback?.status === 'playing' ? playback.generationId : null;
}
