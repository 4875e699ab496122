/*
 * Carries out one operation of a control client and resolves with the object to reply. Questions
 * are answered from the running state or a service, while changes to playback and tempo go through
 * steerPlayback and adjustTempo. What can't be done comes back either as an answer made by refused
 * or as a thrown ControlError, so callers must handle both.
 */
import type { ControlOperation, PlaybackOperation, TempoOperation } from '../../control/operations.ts';
import { ControlError } from '../../control/protocol.ts';
import { DEFAULT_SHORTCUTS, type ShortcutActionId } from '../../domain/settings/shortcuts.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { Services, Uses } from '../services.ts';
import { refused } from '../show/failure-answer.ts';

export type OperatedServices = Uses<
  | 'desktopUpdates'
  | 'executeHostCommand'
  | 'karaokeProviders'
  | 'playbackStart'
  | 'playbackTimeline'
  | 'showReports'
  | 'trackAdjustments'
  | 'transportActions'
  | 'underWay'
  | 'videoDownloads'
>;

const SINGERS_ON_PAGE = 100;
const DAYS = { all: null, '30': 30, '90': 90 } as const;

/** What the host would do by a button, and what he would read on the screen. Clients take no reply without an answer. */
export async function operate(
  running: Running,
  services: OperatedServices,
  operation: ControlOperation,
): Promise<object> {
  const { state, settings } = running;
  const { desktopUpdates, playbackTimeline, trackAdjustments } = services;
  switch (operation.operation) {
    case 'playback.status': {
      // The snapshot is spread first, so the status and stagedRequestId given here win over
      // members of the same name.
      const { playback, stagedRequestId } = state;
      return { ...playbackTimeline.snapshot(), status: playback?.status ?? 'idle', stagedRequestId };
    }
    case 'playback.play':
    case 'playback.pause':
    case 'playback.stop':
    case 'playback.skip':
    case 'playback.restart':
    case 'playback.seek':
      return steerPlayback(running, services, operation);
    case 'tempo.status':
      return trackAdjustments.snapshot();
    case 'tempo.set':
    case 'tempo.reset':
    case 'tempo.save':
    case 'tempo.check':
      return adjustTempo(running, services, operation);
    case 'singers.list': {
      const { page } = operation;
      // Compared with true, so a singer without the flag counts as present. The total below leaves
      // out archived singers as well.
      const singers = state.singers.filter(({ archived }) => archived !== true);
      const end = (page + 1) * SINGERS_ON_PAGE;
      // With 250 singers, page 1 ends at 200 and names page 2; page 2 would end at 300, holds the
      // last 50 and names null. With exactly 200, page 1 is already the last. A page beyond the
      // end is an empty list.
      const nextPage = end < singers.length ? page + 1 : null;
      return { singers: singers.slice(page * SINGERS_ON_PAGE, end), total: singers.length, nextPage };
    }
    case 'cache.status':
      return services.videoDownloads.usage();
    case 'providers.status': {
      const { karaFun, partyTyme } = services.karaokeProviders;
      const { state: signIn, premium } = partyTyme.account.status;
      // A provider that isn't part of this deployment is unavailable, whatever its account says.
      return {
        karaFun: { state: running.deployment.karaFun ? karaFun.account.status.state : 'unavailable' },
        partyTyme: { state: running.deployment.partyTyme ? signIn : 'unavailable', premium },
        enabledSources: settings.sourceVisibility,
      };
    }
    case 'reports.list':
      return reportsOf(services).page(DAYS[operation.period], operation.page, Date.now());
    case 'reports.tracks':
      return reportsOf(services).details(operation.reportId, operation.page);
    case 'update.status':
      return desktopUpdates.status;
    case 'update.check':
      // Not awaited: the reply gives the status as it stands right after the start, and a later
      // failure goes to reportFault, not to this client. It has to ask for update.status to see
      // how it went on.
      desktopUpdates.check(true).catch(running.reportFault);
      return desktopUpdates.status;
    case 'update.download':
      desktopUpdates.download().catch(running.reportFault);
      return desktopUpdates.status;
    case 'shortcuts.set':
      return saveShortcut(running, operation.action, operation.bindings);
    case 'shortcuts.reset':
      // The defaults are saved like any other bindings, so a reset can fail in the same way.
      return saveShortcut(running, operation.action, DEFAULT_SHORTCUTS[operation.action]);
    default:
      // Fails to compile when an operation is added without a case here.
      return operation satisfies never;
  }
}

async function steerPlayback(
  { state }: Running,
  { executeHostCommand, playbackStart, playbackTimeline, transportActions, underWay }: OperatedServices,
  operation: PlaybackOperation,
): Promise<object> {
  const { playback } = state;
  /** Of a song that is just starting, or still on its way, nothing can be paused yet: it doesn't start. */
  const staySilent = async () => {
    // During a transition or transport action the pause goes through the host command; otherwise
    // only a pending start is cancelled. The answer is ok even if there was nothing to hold back.
    if (underWay.has('playbackTransition', 'transportAction')) await executeHostCommand({ type: 'pause' }, false);
    else playbackStart.cancelPending();
    return { ok: true };
  };
  switch (operation.operation) {
    case 'playback.play':
      // A named song goes before the playing check, so it is asked for even while another one
      // plays.
      if (operation.versionId !== undefined) return transportActions.playSongNow(operation.versionId);
      // A song that already plays is left alone, so a repeated play does no harm.
      return playback?.status === 'playing' ? { ok: true } : transportActions.playPause(() => true, true);
    case 'playback.pause':
      return playback?.status === 'playing' ? transportActions.playPause(() => true, false) : staySilent();
    case 'playback.stop':
      return executeHostCommand({ type: 'stop' }, false);
    case 'playback.skip':
      // The command names the generation it is meant for, which only an active song has.
      if (!playback) return refused('There is no active song to skip. Run playback status.');
      return executeHostCommand({ type: 'skip', generationId: playback.generationId, confirmed: true }, false);
    case 'playback.restart':
      return transportActions.restart();
    case 'playback.seek':
      if (!playback) return refused('The player is not ready to seek.');
      return playbackTimeline.seek({ generation: playback.generationId, position: operation.position });
    default:
      return operation satisfies never;
  }
}

/**
 * Each check relies on the one before: a song must be loaded before its generation can be
 * compared, and only then does it matter whether its tempo can be changed.
 */
function adjustTempo(
  { displayReady }: Running,
  { trackAdjustments }: OperatedServices,
  operation: TempoOperation,
): object {
  const { generation, tempo } = trackAdjustments.snapshot();
  if (!displayReady || generation === null) {
    throw new ControlError('unsupported', 'Load a song in the singer player first.');
  }
  // A client may name the song it means, so that a late request doesn't alter the next one.
  // Without a generation, the current song is meant.
  if (operation.generation !== undefined && operation.generation !== generation) {
    throw new ControlError('busy', 'The active song changed. Run tempo status before retrying.');
  }
  if (tempo.state === 'unavailable') throw new ControlError('unsupported', tempo.reason);
  const selected = { generation, kind: 'tempo' };
  try {
    // A reset is an apply with 100, while a set passes on the client's own value.
    if (operation.operation === 'tempo.save') trackAdjustments.save({ ...selected, scope: operation.scope });
    else if (operation.operation === 'tempo.check') trackAdjustments.check(selected);
    else trackAdjustments.apply({ ...selected, value: operation.operation === 'tempo.set' ? operation.value : 100 });
  } catch (cause) {
    // Only a Refusal has a message meant for the client; other errors go on as faults.
    if (!(cause instanceof Refusal)) throw cause;
    throw new ControlError('invalid-request', cause.message, { cause });
  }
  // Taken anew, because the one above shows the state before the change.
  return trackAdjustments.snapshot();
}

function reportsOf({ showReports }: Pick<Services, 'showReports'>) {
  const { database } = showReports;
  if (database) return database;
  throw new ControlError('unsupported', 'Show reports are unavailable in this profile.');
}

function saveShortcut(running: Running, action: ShortcutActionId, bindings: readonly string[]): object {
  try {
    // The full set of shortcuts is saved with one action replaced. The reply is read from what was
    // saved, not from the request.
    const saved = running.saveShortcuts({ ...running.shortcuts, [action]: bindings });
    return { action, bindings: saved[action] };
  } catch (cause) {
    // The client gets the same message in both cases, so an unexpected error is reported here or
    // it would go unnoticed.
    if (!(cause instanceof Refusal)) running.reportFault(cause);
    const message = 'The shortcut could not be saved. Check for a conflicting binding in Keyboard Shortcuts.';
    throw new ControlError('invalid-request', message, { cause });
  }
}
