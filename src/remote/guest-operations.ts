import { hasOnlyKeys, isRecord } from '../shared/record.ts';
import { MAX_PHOTO_BODY_BYTES } from './guest-photo.ts';

export interface GuestOperationForm {
  /** The exact keys of what the phone sends. */
  readonly keys: readonly string[];
  readonly optionalKeys: readonly string[];
  /** Whether the phone proves itself with its session; it must not where it has none yet. */
  readonly needsSession: boolean;
  /** Of the JSON text, in bytes. */
  readonly mostBytes: number;
}

const MOST_BYTES = 8192;

const command: GuestOperationForm = { keys: ['command'], optionalKeys: [], needsSession: true, mostBytes: MOST_BYTES };

/**
 * Everything that a phone can ask of a room, on whatever way it reaches it.
 *
 * To add an operation: its form here, its method in `GuestAuthority` and its call in `answer-guest-call.ts`, and on the
 * phone a method of `SingerClient`. `npm run check` names the rest. What guests send is parsed in `guest-command-forms.ts`;
 * what only asks, and changes nothing, is also an `AskingOperation` in `guest-transport.ts`.
 */
export const GUEST_OPERATIONS = {
  admission: { keys: ['invitation'], optionalKeys: [], needsSession: false, mostBytes: MOST_BYTES },
  join: {
    keys: ['invitation', 'joinId', 'resumeSecret', 'name', 'expectedRevision'],
    optionalKeys: [],
    needsSession: false,
    mostBytes: MOST_BYTES,
  },
  resume: { keys: ['resumeSecret'], optionalKeys: [], needsSession: false, mostBytes: MOST_BYTES },
  snapshot: { keys: [], optionalKeys: [], needsSession: true, mostBytes: MOST_BYTES },
  catalog: { keys: ['offset', 'limit'], optionalKeys: ['query'], needsSession: true, mostBytes: MOST_BYTES },
  outcome: { keys: ['commandId'], optionalKeys: [], needsSession: true, mostBytes: MOST_BYTES },
  request: command,
  withdraw: command,
  availability: command,
  'missing-request': command,
  applause: command,
  photo: { ...command, mostBytes: MAX_PHOTO_BODY_BYTES },
} as const satisfies Readonly<Record<string, GuestOperationForm>>;

export type GuestOperation = keyof typeof GUEST_OPERATIONS;

export function isGuestOperation(name: unknown): name is GuestOperation {
  return typeof name === 'string' && Object.hasOwn(GUEST_OPERATIONS, name);
}

/** Whether a phone of ours could have sent this: it has the keys that the operation wants, and proves itself if it has to. */
export function isWellFormedCall(
  operation: GuestOperation,
  payload: unknown,
  session: string | null,
): payload is Readonly<Record<string, unknown>> {
  const { keys, optionalKeys, needsSession } = GUEST_OPERATIONS[operation];
  if (!isRecord(payload) || needsSession !== (session !== null) || !isFlat(payload, 2)) return false;
  return keys.every((key) => Object.hasOwn(payload, key)) && hasOnlyKeys(payload, [...keys, ...optionalKeys]);
}

/** Phones send texts and numbers, and commands made of them. What is nested thousands of times never reaches the host. */
function isFlat(value: unknown, depth: number): boolean {
  if (typeof value !== 'object' || value === null) return true;
  return depth > 0 && Object.values(value).every((part) => isFlat(part, depth - 1));
}
