import { randomUUID } from 'node:crypto';
import { show } from '../../bridges/show.ts';
import { applyCommand } from '../../domain/show/apply-command.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import type { CommandOutcome, ShowState } from '../../domain/show/state.ts';
import { sentenceOf } from '../../shared/failure.ts';
import { createPauseBetweenSongs } from '../playback/pause-between-songs.ts';
import type { Running } from '../running.ts';
import type { Services } from '../services.ts';
import type { AvailabilityDeadline } from './availability-deadline.ts';
import { historyEntry } from './history-entry.ts';
import type { HostView } from './host-view-of-show.ts';

export type ShowChanges = Pick<Running, 'perform' | 'broadcast'>;

/** The one road on which the show changes: the rules decide, the database keeps it, and then everybody hears of it. */
export function createShowChanges(
  running: Running,
  services: Readonly<Services>,
  deadline: AvailabilityDeadline,
  hostView: HostView,
): ShowChanges {
  const pause = createPauseBetweenSongs(running);

  const guarded = (step: () => void) => {
    try {
      step();
    } catch (error) {
      running.reportFault(error);
    }
  };

  const perform = (command: ShowCommand, role: 'host' | 'engine'): CommandOutcome => {
    const before = running.state;
    const { showId, hostEpoch, revision } = before;
    const now = new Date();
    const { state, outcome } = applyCommand(
      before,
      {
        commandId: randomUUID(),
        showId,
        hostEpoch,
        expectedRevision: revision,
        actor: { role, id: role },
        command,
      },
      running.settings,
      now.getTime(),
      { songSeenBefore: (version) => running.store.songSeenBefore(version) },
      services.songSources.localRecordingFor,
    );
    if (state === before) return outcome;

    if (outcome.ok && HEARD_AT_ONCE.has(command.type)) {
      running.installShowState(state);
      guarded(running.publishDisplay);
      saveOrTell(state);
    } else {
      const ended = command.type === 'complete' ? 'completed' : command.type === 'skip' ? 'skipped' : null;
      running.store.save(state, [], outcome.ok && ended ? historyEntry(before, ended, now) : null);
      running.installShowState(state);
    }
    // From here on the change holds: nothing may make it look as if it had failed.
    if (outcome.ok) guarded(() => followCommand(command, before.playback?.generationId ?? null, services));
    running.broadcast();
    return outcome;
  };

  const saveOrTell = (state: ShowState) => {
    try {
      running.store.save(state, [], null);
    } catch (error) {
      running.reportFault(error);
      // The answer to what the host did comes first, and would take the notice away.
      setImmediate(() => running.showNotice(`The show could not be saved. ${sentenceOf(error)}`.trim(), 'error'));
    }
  };

  const stageNext = () => {
    const { state } = running;
    const staged = services.showAutomation.stageNext(state, running.settings, Date.now());
    if (staged === state) return;
    running.store.save(staged, [], null);
    running.installShowState(staged);
  };

  const broadcast = () => {
    if (running.shuttingDown) return;
    const steps = [
      () => services.showAutomation.observe(),
      pause.refresh,
      stageNext,
      deadline.refresh,
      services.playbackTimeline.publish,
      () => running.hostWindow?.sendRecord(show.subscribe.channel, hostView(running.state)),
      running.publishDisplay,
      services.bumperMusic.publish,
      services.showAutomation.changed,
    ];
    for (const step of steps) guarded(step);
  };

  return { perform, broadcast };
}

/**
 * The room follows the host's hand and not the disk: the singer display hears of these before they are saved, and also
 * when they can't be. The next save makes that good, and after a restart every song waits paused anyway.
 */
const HEARD_AT_ONCE: ReadonlySet<ShowCommand['type']> = new Set(['pause', 'resume', 'stop']);

/** What else a command sets in motion, in this order. */
function followCommand(
  { type }: ShowCommand,
  activeGeneration: string | null,
  { showAutomation, playbackStart, localShowPresence, songSources, bumperMusic, videoDownloads }: Readonly<Services>,
): void {
  if (type === 'pause' || type === 'stop' || type === 'release') {
    showAutomation.cancelAdvance();
    playbackStart.cancelPending();
  }
  if (type === 'stop') localShowPresence.stopShow();
  if (type === 'release') showAutomation.suspendStaging();
  if (type === 'playNow') showAutomation.allowStaging();
  if (type === 'setPolicy') songSources.cancelYouTubeSearch();
  if (type === 'complete' || type === 'skip' || type === 'stop') {
    playbackStart.songEnded();
    bumperMusic.karaokeEnded();
  }
  if ((type === 'complete' || type === 'skip') && activeGeneration) showAutomation.songEnded(activeGeneration);
  if (QUEUE_CHANGES.has(type)) videoDownloads.syncQueued();
}

const QUEUE_CHANGES: ReadonlySet<ShowCommand['type']> = new Set([
  'request',
  'accept',
  'editRequest',
  'moveRequest',
  'promoteRequest',
  'removeRequest',
  'rejectRequest',
  'setPolicy',
]);
