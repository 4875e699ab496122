/*
 * Checks commands that clients send for the song queue, and describes the view of the queue they
 * are given. An envelope ties one command to a show, a host epoch and an expected revision.
 * parseControlQueueEnvelope checks these outer fields and leaves the command to parseQueueCommand,
 * whose null becomes the same refusal as a bad envelope. Both build new objects from the fields
 * they have checked, and neither accepts additional keys.
 */
import { hasExactKeys, isRecord } from '../shared/record.ts';
import { ControlError, isControlId, isControlUuid } from './protocol.ts';

/** What clients may do with the queue, when the host allows it. */
export const CONTROL_QUEUE_COMMANDS = [
  'request',
  'accept',
  'rejectRequest',
  'removeRequest',
  'moveRequest',
  'promoteRequest',
  'editRequest',
  'resetQueueOrder',
] as const;

interface SongWish {
  readonly requestId: string;
  readonly versionId: string;
  /** Null: nobody yet. */
  readonly singerId: string | null;
  /** Left out: whoever sings along stays. Null: nobody does. */
  readonly coSingerId?: string | null;
}

/**
 * No type ties this union to CONTROL_QUEUE_COMMANDS, so a new command is added to both, and to the
 * switch in parseQueueCommand.
 */
export type ControlQueueCommand =
  | ({ readonly type: 'request' | 'editRequest' } & SongWish)
  | { readonly type: 'moveRequest'; readonly requestId: string; readonly beforeRequestId: string | null }
  | { readonly type: 'accept' | 'rejectRequest' | 'removeRequest' | 'promoteRequest'; readonly requestId: string }
  | { readonly type: 'resetQueueOrder' };

/** A command for the show as the client saw it. Sent twice, it works once. */
export interface ControlQueueEnvelope {
  /** Chosen by the client: a new one for each command. */
  readonly commandId: string;
  readonly showId: string;
  readonly hostEpoch: string;
  readonly expectedRevision: number;
  readonly command: ControlQueueCommand;
}

export interface ControlQueueView {
  readonly showId: string;
  readonly hostEpoch: string;
  readonly revision: number;
  /** There are more requests than these. */
  readonly truncated: boolean;
  readonly requests: readonly ControlQueueRequest[];
}

export interface ControlQueueRequest {
  readonly id: string;
  readonly versionId: string;
  readonly singerId: string | null;
  /** "pending" waits for the host's approval. */
  readonly status: 'pending' | 'queued';
  readonly title: string;
  readonly artist: string;
  /** The names of all who sing it; empty: nobody yet. */
  readonly singer: string;
}

/**
 * Undefined fails here, so a key that is present has to hold an id or an outright null.
 */
const isIdOrNull = (value: unknown): value is string | null => value === null || isControlId(value);

/** Null: it isn't one. */
function parseQueueCommand(value: unknown): ControlQueueCommand | null {
  if (!isRecord(value)) return null;
  const { type, requestId, versionId, singerId, coSingerId, beforeRequestId } = value;
  // Stands before the check of requestId because this command has none, and one that comes with it
  // is refused as an additional key.
  if (type === 'resetQueueOrder') return hasExactKeys(value, ['type']) ? { type } : null;
  if (!isControlId(requestId)) return null;
  switch (type) {
    case 'request':
    case 'editRequest': {
      // The presence of the key counts, not its value, since leaving it out and sending null mean
      // different things. Without it the result has no such key either, so the difference reaches
      // whoever carries out the command.
      const namesPartner = Object.hasOwn(value, 'coSingerId');
      const keys = ['type', 'requestId', 'versionId', 'singerId', ...(namesPartner ? ['coSingerId'] : [])];
      if (!hasExactKeys(value, keys) || !isControlId(versionId) || !isIdOrNull(singerId)) return null;
      if (!namesPartner) return { type, requestId, versionId, singerId };
      return isIdOrNull(coSingerId) ? { type, requestId, versionId, singerId, coSingerId } : null;
    }
    case 'moveRequest':
      if (!hasExactKeys(value, ['type', 'requestId', 'beforeRequestId']) || !isIdOrNull(beforeRequestId)) return null;
      return { type, requestId, beforeRequestId };
    case 'accept':
    case 'rejectRequest':
    case 'removeRequest':
    case 'promoteRequest':
      return hasExactKeys(value, ['type', 'requestId']) ? { type, requestId } : null;
    // Reached by an unknown type with a good requestId, such as 'stop', and by a type that isn't
    // text.
    default:
      return null;
  }
}

export function parseControlQueueEnvelope(value: unknown): ControlQueueEnvelope {
  const keys = ['commandId', 'showId', 'hostEpoch', 'expectedRevision', 'command'];
  if (isRecord(value) && hasExactKeys(value, keys)) {
    const { commandId, showId, hostEpoch, expectedRevision } = value;
    const command = parseQueueCommand(value.command);
    // The command isn't part of this, as its null is tested separately below, which also narrows
    // its type for the result.
    const isGood =
      isControlUuid(commandId) && isControlId(showId) && isControlId(hostEpoch) && isRevision(expectedRevision);
    if (isGood && command) return { commandId, showId, hostEpoch, expectedRevision, command };
  }
  throw new ControlError(
    'invalid-request',
    'Provide a queue command with the current show ID, host epoch, expected revision and a v4 command UUID.',
  );
}

/**
 * Beyond the safe integers two neighbouring revisions could be the same number, and a stale one
 * would look current. Text such as '3' isn't converted but refused.
 */
function isRevision(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) >= 0;
}
