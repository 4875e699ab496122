/*
 * Supplies the show's automatic advance with a fresh picture of the staged song and with the way
 * to start it. The advance decides when to act; this code tells it whether the song is ready, what
 * stands in its way, and passes its messages to the host. A start goes through the same playback
 * service as others do, but only while the captured intent still holds. Staging the next song can
 * be switched off separately, without touching the advance.
 */
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import type { HostActionResult } from '../../bridges/show.ts';
import { isVersionAllowed } from '../../domain/show/allowed-versions.ts';
import { NO_MISSING_SONGS, turnObstacle } from '../../domain/show/coming-up.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { stagedRequest } from '../../domain/show/staged-request.ts';
import type { QueueRequest } from '../../domain/show/state.ts';
import type { Running } from '../running.ts';
import type { Services } from '../services.ts';
import { refused } from '../show/failure-answer.ts';
import { isMediaReady, needsProvider } from '../show/song-media.ts';
import { stageNextApproved } from '../show/stage-next.ts';
import type { PlaybackParts } from './playback-parts.ts';
import { createShowAdvance, type NextSong } from './show-advance.ts';
import type { ShowAutomation } from './show-automation.ts';

/** Lets the show go on without the host's hand. */
export function createShowAutomation(
  running: Running,
  services: Readonly<Services>,
  { song, intents, fences }: PlaybackParts,
): ShowAutomation {
  // Affects staging only: a song that is already staged can still be started by the advance.
  let isStagingSuspended = false;

  // Built anew at each call from the running state, so nothing here has to be kept up to date. A
  // song can be unready without an error, for instance while bumper music is starting; then
  // waiting is enough.
  const nextSong = (): NextSong => {
    const { state, settings } = running;
    const staged = stagedRequest(state);
    const error = staged ? obstacle(running, staged) : null;
    return {
      enabled: settings.autoAdvance && !running.shuttingDown && song.recovery === null,
      playing: state.playback !== null,
      requestId: staged?.id ?? null,
      notBeforeMs: state.nextStartAtMs ?? 0,
      ready:
        staged !== undefined &&
        error === null &&
        !services.bumperMusic.starting &&
        isMediaReady(running, staged.versionId) &&
        turnObstacle(state, settings, Date.now(), NO_MISSING_SONGS, staged) === null,
      error,
    };
  };

  const startNext = async (requestId: string, isCurrent: () => boolean): Promise<HostActionResult> => {
    // Captured before the wait below. While the display gets ready the host may reorder the queue
    // or press something, and then both the caller's check and this intent must still agree on the
    // requested song. Without an intent the start is refused as well.
    const intent = intents.capture();
    await running.ensureSingerDisplayReady(false);
    if (!isCurrent() || intent?.requestId !== requestId || !intents.isCurrent(intent)) {
      return refused('The next song changed. Review the queue and press Play.');
    }
    return services.playbackStart.play({
      command: { type: 'start', generationId: randomUUID() },
      recovery: null,
      transportCurrent: null,
      automaticCurrent: isCurrent,
    });
  };

  const advance = createShowAdvance({
    nextSong,
    async start(requestId, isCurrent) {
      // A refusal while bumper music is starting is given as null instead of an answer, which
      // keeps it from being handed on as a failed start.
      const answer = await startNext(requestId, isCurrent);
      return !answer.ok && services.bumperMusic.starting ? null : answer;
    },
    report(message, preparing) {
      // Preparing is only a notice to the host. A real failure is also shown with the bumper
      // music, and published at once.
      if (!preparing) {
        services.bumperMusic.showError(message);
        services.bumperMusic.publish();
      }
      if (!running.shuttingDown) running.showNotice(message, preparing ? 'info' : 'error');
    },
    reportFault: running.reportFault,
  });

  return {
    observe() {
      intents.observe();
      fences.changed();
    },
    // While staging is suspended the very same state object comes back, so a caller comparing by
    // identity sees no change.
    stageNext: (state, settings, now) =>
      isStagingSuspended
        ? state
        : stageNextApproved(
            state,
            settings,
            now,
            (versionId) => isMediaReady(running, versionId),
            services.mediaReview.missingSongs,
          ),
    suspendStaging() {
      isStagingSuspended = true;
    },
    allowStaging() {
      isStagingSuspended = false;
    },
    songEnded: advance.arm,
    changed: advance.changed,
    cancelBumper() {},
    cancelAdvance() {
      // The advance is cancelled first, so that the fences are told when that has already
      // happened.
      advance.cancel();
      fences.changed();
    },
    holdAdvance() {
      advance.hold();
      fences.changed();
    },
    releaseAdvance: advance.release,
    shutdown: advance.close,
  };
}

/** What only the host can put right. A song that may still come has none. */
function obstacle({ state, settings, store }: Running, { versionId }: QueueRequest): string | null {
  // The order decides which message the host sees: a provider that isn't connected comes before a
  // missing file, and that before the show policy.
  const version = byId.find(state.versions, versionId);
  const media = store.media(versionId);
  // True only for a file that is recorded but gone from the disk; no record at all gives false.
  const isMissing = media !== null && !existsSync(media.path);
  if (version && needsProvider(version)) return 'Playback is not connected for this service.';
  // With a source, having no media yet is no obstacle: null media gives no error here and goes on
  // to the policy check. Without a source, the same null media asks the host to relink the file.
  if (version?.source) {
    if (isMissing) {
      return 'The saved video is missing. Use Download Video / Retry from its song menu, then press Play.';
    }
  } else if (!media || isMissing) {
    return 'The next song file is missing. Relink it from the song menu, then press Play.';
  }
  return isVersionAllowed(state, versionId, settings)
    ? null
    : 'The next song is blocked by the show policy. Review the queue and press Play.';
}
