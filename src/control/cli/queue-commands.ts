/*
 * Carries out the commands for the queue: one reads it, the others send a change in an envelope.
 * For most changes the queue is read first, so that its show, epoch and revision can go into the
 * envelope beside the command that queueCommand builds. The action "command" skips that reading
 * and takes a whole envelope from its operand or from the input. Both ways pass through
 * parseControlQueueEnvelope before anything is sent.
 */
import { isRecord } from '../../shared/record.ts';
import { CONTROL_LIMITS, ControlError, isControlId } from '../protocol.ts';
import { parseControlQueueEnvelope } from '../queue.ts';
import type { HostReply } from './client.ts';
import type { Given } from './commands.ts';
import { unexpectedData } from './failures.ts';

/**
 * Actions that need no more than the ID of a request; the default case of queueCommand looks them
 * up here.
 */
const OF_REQUEST: Readonly<Record<string, string>> = {
  accept: 'accept',
  reject: 'rejectRequest',
  remove: 'removeRequest',
  promote: 'promoteRequest',
};

/** Where each ID of a command is found. */
const FOUND_BY: Readonly<Record<string, string>> = {
  requestId: 'queue list',
  beforeRequestId: 'queue list',
  versionId: 'library search',
  singerId: 'singers list',
  coSingerId: 'singers list',
};

export async function runQueueCommand(given: Given, action: string): Promise<HostReply> {
  const { client, values, operands, input } = given;
  if (action === 'list') return client.queue();
  if (action === 'command') {
    // The envelope names its own revision, so the current queue isn't asked for.
    return client.changeQueue(parseControlQueueEnvelope(await readEnvelope(operands[0] ?? '', input)));
  }
  const coSinger = values.get('--co-singer');
  // A missing --singer falls back to the co-singer and so counts as equal: --co-singer alone is
  // refused, just as the same ID given twice.
  if (coSinger !== undefined && (values.get('--singer') ?? coSinger) === coSinger) {
    throw refusal('Supply two different singer IDs for a duet. Run melvane-cli singers list to find them.');
  }
  // The command is for the queue as it is now: when the show changes meanwhile, the host refuses it.
  const { result } = await client.queue();
  if (!isRecord(result)) throw unexpectedData();
  const { showId, hostEpoch, revision } = result;
  const command = queueCommand(given, action);
  for (const [name, id] of Object.entries(command)) {
    // `type` has no entry in FOUND_BY and is passed over, as is a null, which stands for an option
    // that wasn't given.
    if (!FOUND_BY[name] || id === null || isControlId(id)) continue;
    throw refusal(`"${id}" is not an ID. Run melvane-cli ${FOUND_BY[name]} to find it.`);
  }
  return client.changeQueue(
    parseControlQueueEnvelope({
      commandId: crypto.randomUUID(),
      showId,
      hostEpoch,
      expectedRevision: revision,
      command,
    }),
  );
}

function queueCommand({ values, operands: [first, second] }: Given, action: string): object {
  const singerId = values.get('--singer') ?? null;
  const coSingerId = values.get('--co-singer');
  switch (action) {
    case 'add':
      return {
        type: 'request',
        requestId: crypto.randomUUID(),
        versionId: first,
        singerId,
        ...(coSingerId !== undefined && { coSingerId }),
      };
    // Unlike "add", which leaves out a missing co-singer, an edit names both singers each time,
    // with null for those not given.
    case 'edit':
      return {
        type: 'editRequest',
        requestId: first,
        versionId: second,
        singerId,
        coSingerId: coSingerId ?? null,
      };
    case 'move':
      return { type: 'moveRequest', requestId: first, beforeRequestId: values.get('--before') ?? null };
    case 'reset-order':
      return { type: 'resetQueueOrder' };
    default:
      return { type: OF_REQUEST[action], requestId: first };
  }
}

async function readEnvelope(argument: string, input: AsyncIterable<Uint8Array>): Promise<unknown> {
  const bytes = argument === '-' ? await readInput(input) : Buffer.from(argument);
  // Bytes are counted, not characters: "ë" takes two. This comes before decoding, since readInput
  // may have stopped in the middle of a character.
  if (bytes.length > CONTROL_LIMITS.requestBytes) throw refusal('Queue JSON must fit within 2048 UTF-8 bytes.');
  let text: string;
  try {
    // Without `fatal`, malformed bytes would turn into replacement characters and go on as part of
    // the command.
    text = new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    throw refusal('Queue JSON must be valid UTF-8.');
  }
  try {
    return JSON.parse(text);
  } catch {
    throw refusal('Provide the queue command as JSON. See melvane-cli queue command --help.');
  }
}

/** Reads no further than to the first byte too many. */
async function readInput(input: AsyncIterable<Uint8Array>): Promise<Buffer> {
  let bytes = Buffer.alloc(0);
  for await (const chunk of input) {
    // The chunk that crosses the limit is kept whole, so that readEnvelope sees a length above the
    // limit and refuses, instead of parsing a shortened text.
    bytes = Buffer.concat([bytes, chunk]);
    if (bytes.length > CONTROL_LIMITS.requestBytes) break;
  }
  return bytes;
}

function refusal(sentence: string): ControlError {
  return new ControlError('invalid-request', sentence);
}
