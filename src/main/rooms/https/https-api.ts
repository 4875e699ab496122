import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http';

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

/**
 * Once all has arrived, the connection waits for the host as long as it takes. What is too long, or breaks off, gives the
 * refusal instead.
 */
export async function readBody(request: IncomingMessage, mostBytes: number): Promise<Buffer | JsonAnswer> {
  const tooLong = { ...refuse(413), endsConnection: true } as const;
  if (Number(request.headers['content-length'] ?? 0) > mostBytes) return tooLong;
  const chunks: Buffer[] = [];
  let length = 0;
  try {
    for await (const chunk of request.iterator({ destroyOnReturn: false })) {
      length += chunk.length;
      if (length > mostBytes) return tooLong;
      chunks.push(chunk);
    }
  } catch {
    return refuse(400);
  }
  request.socket.setTimeout(0);
  return Buffer.concat(chunks);
}
