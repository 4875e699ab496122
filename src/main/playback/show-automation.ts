import { randomUUID } from 'node:crypto';
import { playback } from '../../bridges/playback.ts';
import type { HostActionResult } from '../../bridges/show.ts';
import type { Settings } from '../../domain/settings/settings.ts';
import { isVersionAllowed } from '../../domain/show/allowed-versions.ts';
import { NO_MISSING_SONGS, turnObstacle } from '../../domain/show/coming-up.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { orderedFuture } from '../../domain/show/ordered-future.ts';
import { isUpcoming } from '../../domain/show/request-status.ts';
import { stagedRequest } from '../../domain/show/staged-request.ts';
import type { QueueRequest, ShowState } from '../../domain/show/state.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { refused } from '../show/failure-answer.ts';
import { singersOf } from '../show/song-media.ts';
import { stageNextApproved } from '../show/stage-next.ts';
import type { PlaybackParts } from './playback-parts.ts';
import { createReadAhead } from './read-ahead.ts';
import { createShowAdvance, type NextSong } from './show-advance.ts';

const STAGE_AGAIN_MS = 250;

/** What the show does by itself: stage the next request, start it, play bumper music between songs. */
export interface ShowAutomation {
  /** The next song starts by itself after the pause. */
  readonly advances: boolean;
  /** No song is ready, and one is on its way. */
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
  /** The automatic advance starts nothing until it is released. */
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
  const answer = await play();
  if (answer.ok) showAutomation.cancelAdvance();
  else showAutomation.releaseAdvance();
  return answer;
}

/** Lets the show go on without the host's hand. */
export function createShowAutomation(
  running: Running,
  services: Uses<'bumperMusic' | 'playbackStart' | 'preparation'>,
  { song, intents, fences, earlyLoading }: PlaybackParts,
): ShowAutomation {
  let isStagingSuspended = false;
  /** The host has pressed Play: the song that he reads as next stays so. */
  let isHeld = false;
  /** Why whose song can't start, as the host has read it, by request. */
  const told = new Map<string, string>();
  /** Ids of those who gave way since the last song, in their order. */
  let passedOver: readonly string[] = [];
  /** Who was staged in the place of the last of them. */
  let substitute: string | null = null;
  /** The next singer is called, and stays the next one. */
  let isStarting = false;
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

  const canStart = (versionId: string) => services.preparation.hindrance(versionId) === null;

  /** Whoever gave way sings next once he can: the one who was staged in his place then isn't ready. Null: nobody did. */
  const afterThosePassedOver = (state: ShowState, settings: Settings, now: number) => {
    const staged = stagedRequest(state);
    if (isStarting || isStagingSuspended || staged?.id !== substitute) return null;
    const { missingSongs } = services.preparation;
    const canSing = passedOver.some((id) => {
      const request = byId.find(state.requests, id);
      if (request?.status !== 'accepted' || request.versionId === staged.versionId) return false;
      return canStart(request.versionId) && turnObstacle(state, settings, now, missingSongs, request) === null;
    });
    return canSing ? (versionId: string) => versionId !== staged.versionId && canStart(versionId) : null;
  };

  /** In which nobody was ready a moment ago: at each click three ask, and the queue may be long. */
  let settled: { readonly state: ShowState; readonly basis: readonly unknown[] } | null = null;

  /** Only what goes on by itself asks for more than the file: the host's Play says what else is missing. */
  const stageNext: ShowAutomation['stageNext'] = (state, settings, now) => {
    if (isStagingSuspended) return state;
    const { isHere, missingSongs } = services.preparation;
    const isReady = advance.armed && !isHeld ? (afterThosePassedOver(state, settings, now) ?? canStart) : isHere;
    const basis = [settings, isReady, missingSongs];
    if (settled?.state === state && settled.basis.every((part, place) => part === basis[place])) return state;
    const next = stageNextApproved(state, settings, now, isReady, missingSongs);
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

  /** Somebody else can sing, or will: the obstacle of the staged song is no reason to give up. */
  const isSomebodyComing = (): boolean => {
    const { state, settings } = running;
    const now = Date.now();
    if (stageNext(state, settings, now) !== state) {
      stageSoon();
      return true;
    }
    const { coming } = services.preparation;
    return orderedFuture(state, settings.rotationMode, now).some(
      (request) =>
        coming[request.versionId]?.failure === null &&
        turnObstacle(state, settings, now, NO_MISSING_SONGS, request) === null,
    );
  };

  const lookAtStaged = () => {
    const { state, settings } = running;
    const staged = stagedRequest(state);
    const isTurn = staged !== undefined && afterThosePassedOver(state, settings, Date.now()) === null;
    const hasSong = isTurn && canStart(staged.versionId);
    const isOpen = !hasSong && advance.armed && isSomebodyComing();
    return { staged, hasSong, error: staged && !isOpen ? obstacle(staged) : null };
  };

  const waits = (): boolean => {
    const { staged, hasSong, error } = lookAtStaged();
    return advance.armed && staged !== undefined && !hasSong && error === null;
  };

  const nextSong = (): NextSong => {
    const { state, settings } = running;
    const { staged, hasSong, error } = lookAtStaged();
    return {
      enabled: settings.autoAdvance && !running.shuttingDown && song.recovery === null,
      playing: state.playback !== null,
      requestId: staged?.id ?? null,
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

  const startNext = async (requestId: string, isCurrent: () => boolean): Promise<HostActionResult> => {
    const intent = intents.capture();
    await running.ensureSingerDisplayReady(false);
    if (!isCurrent() || intent?.requestId !== requestId || !intents.isCurrent(intent)) {
      return refused('The next song changed. Review the queue and press Play.');
    }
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
    async start(requestId, isCurrent) {
      isStarting = true;
      const answer = await startNext(requestId, isCurrent).finally(() => {
        isStarting = false;
      });
      if (answer.ok) return answer;
      const request = byId.find(running.state.requests, requestId);
      if (!request || canStart(request.versionId)) return services.bumperMusic.starting ? null : answer;
      // It gives way to whoever can sing.
      running.broadcast();
      if (waits()) {
        tellOfDelay(request);
        services.bumperMusic.bridgeWait();
      }
      return null;
    },
    report(message, preparing) {
      if (!preparing) {
        services.bumperMusic.showError(message);
        services.bumperMusic.publish();
      }
      if (!running.shuttingDown) running.showNotice(message, preparing ? 'info' : 'error');
    },
    tell: (armed) => running.tellHost(playback.onAdvance, armed),
    reportFault: running.reportFault,
  });

  const cancelAdvance = () => {
    isHeld = false;
    const wasComing = advance.cancel();
    fences.changed();
    return wasComing;
  };

  /** Once for each reason: whoever was passed over is the next one again after each song. */
  const tellOfDelay = (request: QueueRequest) => {
    const reason = services.preparation.hindrance(request.versionId);
    if (reason === null || told.get(request.id) === reason) return;
    told.set(request.id, reason);
    // The answer to what the host did comes first, and would take the notice away.
    setImmediate(() => {
      const causes = causesOfDelay();
      if (causes !== '') running.showNotice(`Passed over until the song can start: ${causes}`, 'info');
    });
  };

  /** Of all who wait so: a second notice would take the place of the first. */
  const causesOfDelay = (): string => {
    const { state } = running;
    const names = new Map<string, string[]>();
    for (const id of told.keys()) {
      const request = byId.find(state.requests, id);
      const reason = request && isUpcoming(request.status) ? services.preparation.hindrance(request.versionId) : null;
      if (!request || reason === null) continue;
      const name = singersOf(state, request) || byId.find(state.versions, request.versionId)?.title;
      // The song is sung by itself then.
      const cause = reason.replace(/, then press Play.*$/, '.');
      names.set(cause, [...(names.get(cause) ?? []), name ?? '']);
    }
    return [...names].map(([cause, those]) => `${those.join(', ')}. ${cause}`).join(' Also: ');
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
      return waits();
    },
    stageNext(state, settings, now) {
      const next = stageNext(state, settings, now);
      const before = stagedRequest(state);
      if (before && next !== state) {
        substitute = next.stagedRequestId;
        const place = passedOver.indexOf(substitute ?? '');
        passedOver = place < 0 ? [...passedOver, before.id] : passedOver.slice(0, place);
        tellOfDelay(before);
      }
      return next;
    },
    suspendStaging() {
      isStagingSuspended = true;
    },
    allowStaging() {
      isStagingSuspended = false;
    },
    songEnded(generationId) {
      isHeld = false;
      passedOver = [];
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
    holdAdvance() {
      isHeld = true;
      advance.hold();
      fences.changed();
    },
    releaseAdvance() {
      isHeld = false;
      advance.release();
    },
    shutdown() {
      advance.close();
      readAhead.follow(null);
    },
  };
}
