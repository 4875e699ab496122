/*
 * Gives handlers a common form for what is asked and what is answered, so that they need not touch
 * Node's request and response. A handler takes a question and returns an answer, or throws a
 * refusal that carries a status. Bodies arrive as text: they are parsed to a record first, then
 * held against the expected keys, and a misfit at either step is a 400.
 */
import type { IncomingHttpHeaders } from 'node:http';
import { hasExactKeys, isRecord } from '../../src/shared/record.ts';

export interface Question {
  readonly method: string;
  readonly path: string;
  readonly search: URLSearchParams;
  readonly headers: IncomingHttpHeaders;
  /** What stands behind "Bearer". */
  readonly bearer: string | null;
  readonly body: string;
  /** The network address of whoever asks. */
  readonly address: string;
  /** Fires when nobody waits for the answer any more. */
  readonly gone: AbortSignal;
}

export interface Answer {
  readonly status: number;
  readonly type: string;
  readonly content: string | Uint8Array;
  readonly headers?: Readonly<Record<string, string>>;
}

export function json(value: unknown, status = 200): Answer {
  return { status, type: 'application/json', content: JSON.stringify(value) };
}

/**
 * The empty type makes `send` leave out the content type and length.
 */
export const NOTHING: Answer = { status: 204, type: '', content: '' };

export class Refused extends Error {
  readonly status: number;

  constructor(status: number, reason: string) {
    super(reason);
    this.status = status;
  }
}

/** The body as a record with exactly these keys. */
export function bodyWith<Key extends string>({ body }: Question, keys: readonly Key[]): Record<Key, unknown> {
  const record = recordIn(body);
  if (!hasExactKeys(record, keys)) throw new Refused(400, `The keys must be: ${keys.join(', ') || 'none'}.`);
  // The cast vouches for the keys alone: callers must still test each value.
  return record as Record<Key, unknown>;
}

export function recordIn(body: string): Readonly<Record<string, unknown>> {
  let value: unknown;
  try {
    value = JSON.parse(body);
  } catch {
    throw new Refused(400, 'The body is no JSON.');
  }
  if (!isRecord(value)) throw new Refused(400, 'The body is no record.');
  return value;
}
