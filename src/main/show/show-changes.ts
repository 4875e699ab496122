import { show } from '../../bridges/show.ts';
import type { PerformanceHistoryEntry } from '../../domain/library/collections.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import type { ShowState } from '../../domain/show/state.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { sentenceOf } from '../../shared/failure.ts';
import { createPauseBetweenSongs } from '../playback/pause-between-songs.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { applyCommands } from './apply-commands.ts';
import type { AvailabilityDeadline } from './availability-deadline.ts';
import { historyEntry } from './history-entry.ts';
import type { HostView } from './host-view-of-show.ts';

export interface ShowChanges extends Pick<Running, 'apply' | 'install' | 'performAll' | 'perform' | 'broadcast'> {
  /** Saves a show that is the current one already. When it can't be saved, the host reads so, and it goes on. */
  saveOrTell(state: ShowState): void;
}

type FollowingServices = Uses<
  | 'showAutomation'
  | 'playbackStart'
  | 'playbackTimeline'
  | 'localShowPresence'
  | 'songSources'
  | 'bumperMusic'
  | 'preparation'
>;

/**
 * The one road on which the show changes: the rules decide, the database keeps it, and then everybody hears of it.
 * Imports and guests save in a way of their own, and share the first step and the last.
 */
export function createShowChanges(
  running: Running,
  services: FollowingServices,
  deadline: AvailabilityDeadline,
  hostView: HostView,
): ShowChanges {
  const pause = createPauseBetweenSongs(running);
  const history = { songSeenBefore: (song: LibraryVersion) => running.store.songSeenBefore(song) };

  const guarded = (step: () => void) => {
    try {
      step();
    } catch (error) {
      running.reportFault(error);
    }
  };

  const apply: ShowChanges['apply'] = (state, commands) => {
    const { localRecordingFor } = services.songSources;
    return applyCommands(state, commands, {
      settings: running.settings,
      nowMs: Date.now(),
      history,
      localRecordingFor,
      isLost: services.preparation.isLost,
    });
  };

  const install: ShowChanges['install'] = (next, commands) => {
    const activeGeneration = running.state.playback?.generationId ?? null;
    running.installShowState(next);
    for (const command of commands) guarded(() => followCommand(command, activeGeneration, services));
    broadcast();
  };

  const performAll: ShowChanges['performAll'] = (given, media) => {
    const before = running.state;
    const { state, outcome } = apply(before, given);
    if (state === before) return outcome;

    const commands = outcome.ok ? given.map(({ command }) => command) : [];
    const isHeardAtOnce = commands.length > 0 && commands.every(({ type }) => HEARD_AT_ONCE.has(type));
    if (isHeardAtOnce) {
      running.installShowState(state);
      guarded(running.publishDisplay);
    }
    // A song that the host releases stays in the queue.
    const next = commands.some(({ type }) => type === 'release') ? state : withNextStaged(state);
    if (isHeardAtOnce) saveOrTell(next);
    else running.store.save(next, outcome.ok ? media : [], endedSong(before, commands));
    install(next, commands);
    return outcome;
  };

  const perform: ShowChanges['perform'] = (command, role) => performAll([{ actor: { role, id: role }, command }], []);

  const saveOrTell = (state: ShowState) => {
    try {
      running.store.save(state, [], null);
    } catch (error) {
      running.store.goOnFrom(state);
      running.reportFault(error);
      // The answer to what the host did comes first, and would take the notice away.
      setImmediate(() => running.showNotice(`The show could not be saved. ${sentenceOf(error)}`.trim(), 'error'));
    }
  };

  /** A command is saved together with the staging that follows from it, and without it when that fails. */
  const withNextStaged = (state: ShowState): ShowState => {
    try {
      return services.showAutomation.stageNext(state, running.settings, Date.now());
    } catch (error) {
      running.reportFault(error);
      return state;
    }
  };

  /** For all else that lets another song be next: the time, the preferences, a file, a guest. */
  const stageAnew = () => {
    const { state } = running;
    const staged = withNextStaged(state);
    if (staged === state) return;
    running.store.save(staged, [], null);
    running.installShowState(staged);
  };

  const broadcast = () => {
    if (running.shuttingDown) return;
    const steps = [
      () => services.showAutomation.observe(),
      pause.refresh,
      deadline.refresh,
      stageAnew,
      services.playbackTimeline.publish,
      () => running.tellHost(show.subscribe, hostView(running.state)),
      running.publishDisplay,
      services.preparation.publish,
      services.bumperMusic.publish,
      services.showAutomation.changed,
      services.preparation.followChanges,
    ];
    for (const step of steps) guarded(step);
  };

  return { apply, install, performAll, perform, broadcast, saveOrTell };
}

/**
 * The room follows the host's hand and not the disk: the singer display hears of these before they are saved, and also
 * when they can't be. The next save makes that good, and after a restart every song waits paused anyway.
 */
const HEARD_AT_ONCE: ReadonlySet<ShowCommand['type']> = new Set(['pause', 'resume', 'stop']);

function endedSong(before: ShowState, commands: readonly ShowCommand[]): PerformanceHistoryEntry | null {
  const types = commands.map(({ type }) => type);
  const outcome = types.includes('complete') ? 'completed' : types.includes('skip') ? 'skipped' : null;
  return outcome && historyEntry(before, outcome, new Date());
}

/** What else a command sets in motion, in this order. */
function followCommand(
  { type }: ShowCommand,
  activeGeneration: string | null,
  { showAutomation, playbackStart, localShowPresence, bumperMusic }: FollowingServices,
): void {
  if (type === 'pause' || type === 'stop' || type === 'release') {
    showAutomation.cancelAdvance();
    playbackStart.cancelPending();
  }
  if (type === 'stop') localShowPresence.stopShow();
  if (type === 'release') showAutomation.suspendStaging();
  if (type === 'playNow') showAutomation.allowStaging();
  if (type === 'complete' || type === 'skip' || type === 'stop') {
    playbackStart.songEnded();
    bumperMusic.karaokeEnded();
  }
  if ((type === 'complete' || type === 'skip') && activeGeneration) showAutomation.songEnded(activeGeneration);
}
