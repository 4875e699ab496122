import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http';
import { readRequestBody } from '../../../machine/request-body.ts';

export interface HttpAnswer {
  readonly status: number;
  readonly headers: OutgoingHttpHeaders;
  readonly body: string | Uint8Array;
}

export interface JsonAnswer {
  readonly status: number;
  /** JSON. */
  readonly text: string;
  /** The rest of the request isn't wanted: the connection ends behind the answer. */
  readonly endsConnection?: true;
}

/** Asks the main loop. */
export type AskHost<Call> = (call: Call) => Promise<JsonAnswer>;

/** Answers what isn't asked with GET. Who comes here has passed the checks of the listener. */
export type AnswerRequest = (request: IncomingMessage) => Promise<JsonAnswer>;

/** What the module of an API exports as `createApi`. */
export type HttpsApi<Call> = (ask: AskHost<Call>) => AnswerRequest;

/** Says to everybody the same: whoever was refused learns nothing from it. */
export function refuse(status: number): JsonAnswer {
  return { status, text: '{"error":"Request could not be completed."}' };
}

/** The refusal in place of what is too long, or breaks off. */
export async function readBody(request: IncomingMessage, mostBytes: number): Promise<Buffer | JsonAnswer> {
  const body = await readRequestBody(request, mostBytes);
  if (body === 'too-long') return { ...refuse(413), endsConnection: true };
  return body === 'broken-off' ? refuse(400) : body;
}
