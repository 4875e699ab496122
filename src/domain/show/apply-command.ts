/*
 * Takes a command from its envelope to a new state and an outcome. Permission, show and epoch, and
 * earlier receipts are checked first, and a command stopped there gets the given state back. What
 * passes is run, has its points recorded and its queue order tidied, and ends with a receipt. No
 * state is changed in place, so a step that fails halfway can be dropped by returning the one from
 * before.
 */
import { isRecord } from '../../shared/record.ts';
import { DEFAULT_SETTINGS } from '../settings/default-settings.ts';
import type { Settings } from '../settings/settings.ts';
import { blacklistOf } from './allowed-versions.ts';
import { canonical } from './canonical.ts';
import type { CommandEnvelope, LocalRecordingLookup, LostSongLookup, SongHistoryLookup } from './commands.ts';
import type { CommandContext } from './context.ts';
import { nonempty } from './field-checks.ts';
import { byId } from './keyed-lists.ts';
import { permitted } from './permitted.ts';
import { recordPoints } from './points/record-points.ts';
import { CommandRefusal } from './refusal.ts';
import { isQueued } from './request-status.ts';
import { runCommand } from './run-command.ts';
import type { CommandOutcome, ShowErrorCode, ShowState } from './state.ts';

/**
 * A repeated command gets the outcome of its first run, so the revision in it can be older than
 * that of the state.
 */
export interface CommandResult {
  /** The very state that was given when there is nothing to save. */
  readonly state: ShowState;
  readonly outcome: CommandOutcome;
}

/**
 * The one way in which a show changes. Also a refusal leaves its receipt in the new state: saved with it, the same
 * envelope gets the same answer for the life of the show.
 */
export function applyCommand(
  state: ShowState,
  envelope: CommandEnvelope,
  settings: Partial<Settings> = DEFAULT_SETTINGS,
  nowMs = 0,
  history: SongHistoryLookup | null = null,
  localRecordingFor: LocalRecordingLookup | null = null,
  isLost: LostSongLookup | null = null,
): CommandResult {
  const { revision } = state;
  const turnedAway = (code: ShowErrorCode, message: string): CommandResult => ({
    state,
    outcome: { ok: false, code, message, revision },
  });
  // Comes before the fields are taken out, since an envelope that is no record could not be read.
  if (!isPermitted(envelope)) return turnedAway('FORBIDDEN', 'Command is not permitted');
  const { commandId, showId, hostEpoch, expectedRevision, actor, command } = envelope;
  if (showId !== state.showId || hostEpoch !== state.hostEpoch) {
    return turnedAway('STALE_SHOW', 'Show or host epoch does not match');
  }
  // The expected revision and the actor count as content too: the same command sent under the same
  // id with a newer revision is a reuse, not a repeat.
  const fingerprint = canonical({ showId, hostEpoch, expectedRevision, actor, command });
  const receipt = byId.find(state.receipts, commandId);
  // Must come before the revision is compared. A command sent at revision 3 leaves the show at 4,
  // so its repeat, still expecting 3, would otherwise be refused as a conflict.
  if (receipt?.fingerprint === fingerprint) return { state, outcome: receipt.outcome };
  if (receipt !== undefined) return turnedAway('COMMAND_ID_REUSED', 'Command ID was reused with different content');

  const context = { actor, settings, blacklist: blacklistOf(settings), nowMs, localRecordingFor, isLost };
  const { state: next, outcome } = attempt(state, envelope, context, history);
  return {
    state: { ...next, receipts: byId.append(next.receipts, [{ id: commandId, fingerprint, outcome }]) },
    outcome,
  };
}

function isPermitted(envelope: CommandEnvelope): boolean {
  return (
    isRecord(envelope) &&
    nonempty(envelope.commandId) &&
    isRecord(envelope.actor) &&
    nonempty(envelope.actor.id) &&
    isRecord(envelope.command) &&
    permitted(envelope.actor, envelope.command)
  );
}

function attempt(
  before: ShowState,
  envelope: CommandEnvelope,
  context: CommandContext,
  history: SongHistoryLookup | null,
): CommandResult {
  const { command, expectedRevision } = envelope;
  const { revision } = before;
  try {
    // Applause and photos don't depend on what the sender last saw of the show, so an old revision
    // doesn't stop them. They still raise it by one when they succeed.
    const isShowCommand = command.type !== 'applause' && command.type !== 'photo';
    if (isShowCommand && expectedRevision !== revision) {
      throw new CommandRefusal('REVISION_CONFLICT', 'Show state has changed');
    }
    const after = runCommand(before, command, context);
    // Points are worked out from the states before and after the command, so this has to follow
    // runCommand. A refusal here also undoes the command.
    const recorded = recordPoints({ before, after, envelope }, context.settings, history);
    const state = { ...withoutFinished(recorded), revision: revision + 1 };
    return { state, outcome: { ok: true, revision: state.revision } };
  } catch (error) {
    // Other errors go on to the caller, and the command then gets neither an outcome nor a
    // receipt.
    if (!(error instanceof CommandRefusal)) throw error;
    return { state: before, outcome: { ok: false, code: error.code, message: error.message, revision } };
  }
}

/** The host's own order names only requests that still have a place in it. */
function withoutFinished(state: ShowState): ShowState {
  const order = state.manualQueueOrder ?? [];
  const kept = order.filter((id) => {
    const status = byId.find(state.requests, id)?.status;
    return status !== undefined && (isQueued(status) || status === 'playing');
  });
  // Filtering only takes ids out, so equal lengths mean an equal order, and the state can stay the
  // same object. A show without a manual order ends here too, with 0 and 0.
  return kept.length === order.length ? state : { ...state, manualQueueOrder: kept };
}
