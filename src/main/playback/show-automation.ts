import { randomUUID } from 'node:crypto';
import { playback } from '../../bridges/playback.ts';
import type { HostActionResult } from '../../bridges/show.ts';
import type { Settings } from '../../domain/settings/settings.ts';
import { isVersionAllowed } from '../../domain/show/allowed-versions.ts';
import { NO_MISSING_SONGS, turnObstacle } from '../../domain/show/coming-up.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { orderedFuture } from '../../domain/show/ordered-future.ts';
import { stagedRequest } from '../../domain/show/staged-request.ts';
import type { QueueRequest, ShowState } from '../../domain/show/state.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { refused } from '../show/failure-answer.ts';
import { stageNextApproved } from '../show/stage-next.ts';
import { createPassedOver } from './passed-over.ts';
import type { PlaybackParts } from './playback-parts.ts';
import { createReadAhead } from './read-ahead.ts';
import { createShowAdvance, type NextSong } from './show-advance.ts';

const STAGE_AGAIN_MS = 250;
const NOBODY: ReadonlySet<string> = new Set();

/** What the show does by itself: stage the next request, start it, play bumper music between songs. */
export interface ShowAutomation {
  /** The next song starts by itself after the pause. */
  readonly advances: boolean;
  /** No song starts by itself as soon as it may: none is ready, or the host decides. */
  readonly waits: boolean;
  /** Hears of every show that becomes current, so that an automatic start never acts on an older one. */
  observe(): void;
  /** The show with the next request staged, or the same show. */
  stageNext(state: ShowState, settings: Settings, now: number): ShowState;
  suspendStaging(): void;
  allowStaging(): void;
  /** A song ended by itself or was skipped: bumper music and the next song may follow. */
  songEnded(generationId: string): void;
  /** Something changed that the automatic advance may have waited for. */
  changed(): void;
  cancelBumper(): void;
  cancelAdvance(): void;
  /** Cancels it without the host's wish: he reads what happened, and that the next song now waits for him. */
  interruptAdvance(cause: string): void;
  /** The host wants the next song, and only the pause is in its way: it starts after it, also where it waited for him. */
  startAfterPause(): void;
  /**
   * The host has pressed Play, and nothing comes of this song: whoever can sing next is called as soon as the automatic
   * advance is released. Where nobody can, it begins once it comes.
   */
  startAnother(awaitedId: string): void;
  /** The automatic advance starts nothing until it is released as often. */
  holdAdvance(): void;
  releaseAdvance(): void;
  /** For good. */
  shutdown(): void;
}

/** From here on the host decides: nothing starts by itself until another song has ended. */
export function stopAutomation({ showAutomation, bumperMusic }: Uses<'bumperMusic' | 'showAutomation'>): void {
  showAutomation.cancelAdvance();
  showAutomation.cancelBumper();
  bumperMusic.skipLaunch();
}

/** For Play, pressed by the host: the show starts nothing beside it, and goes on by itself only when Play was refused. */
export async function insteadOfAutomation(
  { showAutomation, bumperMusic }: Uses<'bumperMusic' | 'showAutomation'>,
  play: () => Promise<HostActionResult>,
): Promise<HostActionResult> {
  showAutomation.holdAdvance();
  showAutomation.cancelBumper();
  bumperMusic.skipLaunch();
  try {
    const answer = await play();
    if (answer.ok) showAutomation.cancelAdvance();
    return answer;
  } finally {
    showAutomation.releaseAdvance();
  }
}

/** Lets the show go on without the host's hand. */
export function createShowAutomation(
  running: Running,
  services: Uses<'bumperMusic' | 'playbackStart' | 'preparation'>,
  { song, intents, fences, earlyLoading }: PlaybackParts,
): ShowAutomation {
  let isStagingSuspended = false;
  /** The next singer is called, and stays the next one. */
  let isStarting = false;
  const passedOver = createPassedOver(running, services);
  const readAhead = createReadAhead();

  /** What only the host can put right. */
  const obstacle = ({ versionId }: QueueRequest): string | null => {
    const { state, settings } = running;
    const version = byId.find(state.versions, versionId);
    const ofSong = version ? services.preparation.obstacle(version) : null;
    if (ofSong !== null) return ofSong;
    return isVersionAllowed(state, versionId, settings)
      ? null
      : 'The next song is blocked by the show policy. Review the queue and press Play.';
  };

  const canStart = (versionId: string) =>
    services.preparation.hindrance(versionId) === null && isVersionAllowed(running.state, versionId, running.settings);

  /** In which nobody was ready a moment ago: at each click three ask, and the queue may be long. */
  let settled: { readonly state: ShowState; readonly basis: readonly unknown[] } | null = null;

  /** Only what goes on by itself asks for more than the file: the host's Play says what else is missing. */
  const restaged = (state: ShowState, settings: Settings, now: number): ShowState => {
    if (isStagingSuspended) return state;
    const { isHere, missingSongs } = services.preparation;
    const isReady = advance.goesOn ? canStart : isHere;
    const basis = [settings, isReady, missingSongs];
    if (settled?.state === state && settled.basis.every((part, place) => part === basis[place])) return state;
    const mayReturn = advance.goesOn && !isStarting;
    const next = stageNextApproved(state, {
      settings,
      now,
      isReady,
      missingSongs,
      passedOver: mayReturn ? passedOver.requests : NOBODY,
    });
    const staged = stagedRequest(state);
    if (next === state && !(staged && isReady(staged.versionId))) {
      settled = { state, basis };
      setImmediate(() => {
        settled = null;
      });
    }
    return next;
  };

  let isStagingSoon = false;
  /** One at a time, and not at once: a show that can't be saved would ask for it without end. */
  const stageSoon = () => {
    if (isStagingSoon) return;
    isStagingSoon = true;
    setTimeout(() => {
      isStagingSoon = false;
      running.broadcast();
    }, STAGE_AGAIN_MS).unref();
  };

  const isAnybodyHere = (missingSongs: ReadonlySet<string>, isMeant: (request: QueueRequest) => boolean): boolean => {
    const { state, settings } = running;
    const now = Date.now();
    return orderedFuture(state, settings.rotationMode, now).some(
      (request) => turnObstacle(state, settings, now, missingSongs, request) === null && isMeant(request),
    );
  };

  /** A song is on its way: the obstacle of the staged one is no reason to give up. */
  const isSomebodyComing = (): boolean => {
    const { coming } = services.preparation;
    return isAnybodyHere(NO_MISSING_SONGS, ({ versionId }) => {
      const progress = coming[versionId];
      return progress !== undefined && (progress.failure === null || progress.comesAgain === true);
    });
  };

  const lookAtStaged = () => {
    const { state, settings } = running;
    const staged = stagedRequest(state);
    const isOther = advance.goesOn && restaged(state, settings, Date.now()) !== state;
    if (isOther) stageSoon();
    const hasSong = !isOther && staged !== undefined && canStart(staged.versionId);
    const isOpen = isOther || (!hasSong && advance.goesOn && isSomebodyComing());
    return { staged, hasSong, error: staged && !isOpen ? obstacle(staged) : null };
  };

  const nextSong = (): NextSong => {
    const { state, settings } = running;
    const { staged, hasSong, error } = lookAtStaged();
    return {
      enabled: settings.autoAdvance && !running.shuttingDown && song.recovery === null,
      playing: state.playback !== null,
      requestId: staged?.id ?? null,
      versionId: staged?.versionId ?? null,
      notBeforeMs: state.nextStartAtMs ?? 0,
      ready:
        staged !== undefined &&
        hasSong &&
        error === null &&
        !services.bumperMusic.starting &&
        turnObstacle(state, settings, Date.now(), NO_MISSING_SONGS, staged) === null,
      error,
    };
  };

  const startNext = async (isCurrent: () => boolean): Promise<HostActionResult> => {
    await running.ensureSingerDisplayReady(false);
    if (!isCurrent()) return refused('The next song changed. Review the queue and press Play.');
    return services.playbackStart.play({
      command: { type: 'start', generationId: randomUUID() },
      recovery: null,
      opening: null,
      transportCurrent: null,
      automaticCurrent: isCurrent,
    });
  };

  const advance = createShowAdvance({
    nextSong,
    canOthersSing: (requestId) =>
      isAnybodyHere(services.preparation.missingSongs, ({ id, versionId }) => id !== requestId && canStart(versionId)),
    async start(requestId, isCurrent) {
      const intent = intents.capture();
      const isUnchanged = () => isCurrent() && intents.isCurrent(intent);
      isStarting = true;
      const answer = await startNext(isUnchanged).finally(() => {
        isStarting = false;
      });
      if (answer.ok || !advance.goesOn) return answer;
      const request = byId.find(running.state.requests, requestId);
      if (isUnchanged() && request && canStart(request.versionId)) return answer;
      // Whoever can sing is next now, whether this song can't start or somebody has touched the queue.
      running.broadcast();
      const { hasSong, error } = lookAtStaged();
      if (!hasSong && error === null) {
        if (request) passedOver.add(request);
        services.bumperMusic.bridgeWait();
      }
      return null;
    },
    report(message, preparing) {
      // The room is left to the host, as without an automatic start.
      services.bumperMusic.bridgeWait();
      if (message === null) return;
      if (!preparing) {
        services.bumperMusic.showError(message);
        services.bumperMusic.publish();
      }
      if (!running.shuttingDown) running.showNotice(message, preparing ? 'info' : 'error');
    },
    tell: (armed) => running.tellHost(playback.onAdvance, armed),
    reportFault: running.reportFault,
  });

  /** A Play that was refused has silenced the music. Whoever can sing now is called at once, without it. */
  const bridgeUnlessReady = () => {
    running.broadcast();
    const { ready, notBeforeMs } = nextSong();
    if (!ready || advance.rests || notBeforeMs > Date.now()) services.bumperMusic.bridgeWait();
  };

  const cancelAdvance = () => {
    const wasComing = advance.cancel();
    fences.changed();
    return wasComing;
  };

  const readStaged = () => {
    const staged = running.shuttingDown ? undefined : stagedRequest(running.state);
    const path = (staged && running.store.media(staged.versionId)?.path) ?? null;
    readAhead.follow(path);
    const version = staged && byId.find(running.state.versions, staged.versionId);
    const mayBeLoaded = !running.state.playback && version && services.preparation.mayPlay(version, null);
    earlyLoading.follow(mayBeLoaded ? path : null);
  };

  return {
    get advances() {
      return advance.armed;
    },
    observe() {
      intents.observe();
      fences.changed();
    },
    get waits() {
      const { hasSong, error } = lookAtStaged();
      return !advance.armed || advance.rests || !hasSong || error !== null;
    },
    stageNext(state, settings, now) {
      const next = restaged(state, settings, now);
      const before = stagedRequest(state);
      if (before && next !== state) passedOver.add(before);
      return next;
    },
    suspendStaging() {
      isStagingSuspended = true;
    },
    allowStaging() {
      isStagingSuspended = false;
    },
    songEnded(generationId) {
      passedOver.forget();
      advance.arm();
      services.bumperMusic.songEnded(generationId);
    },
    changed() {
      advance.changed();
      readStaged();
    },
    cancelBumper: () => services.bumperMusic.cancelAutomatic(),
    cancelAdvance: () => void cancelAdvance(),
    interruptAdvance(cause) {
      const wasComing = cancelAdvance();
      if (!wasComing || running.shuttingDown) return;
      running.showNotice(`${cause} The next song won’t start by itself: press Play when you are ready.`, 'error');
    },
    startAfterPause() {
      if (advance.armed) return;
      advance.arm();
      if (!advance.armed) return;
      // No other Play follows that would bring back the music between songs.
      services.bumperMusic.switchOn();
      bridgeUnlessReady();
    },
    startAnother(awaitedId) {
      advance.arm(awaitedId);
      services.bumperMusic.switchOn();
      // Without an automatic start nobody is called.
      if (!advance.armed) services.bumperMusic.bridgeWait();
    },
    holdAdvance() {
      advance.hold();
      fences.changed();
    },
    releaseAdvance() {
      advance.release();
      if (advance.goesOn) bridgeUnlessReady();
    },
    shutdown() {
      advance.close();
      readAhead.follow(null);
    },
  };
}
