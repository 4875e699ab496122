import { once } from 'node:events';
import type { IncomingHttpHeaders, IncomingMessage } from 'node:http';
import { ControlError } from '../protocol.ts';

export interface Exchange {
  readonly port: number;
  readonly method: 'GET' | 'POST';
  readonly path: string;
  readonly token: string;
  /** JSON. */
  readonly payload: string | null;
  /** Of the reply. */
  readonly mostBytes: number;
  readonly timeoutMs: number;
  readonly hearStatus: (status: number) => void;
}

/** One request to this computer and its reply, in JSON. */
export async function exchange({
  port,
  method,
  path,
  token,
  payload,
  mostBytes,
  timeoutMs,
  hearStatus,
}: Exchange): Promise<{ readonly status: number; readonly headers: IncomingHttpHeaders; readonly body: unknown }> {
  const signal = AbortSignal.timeout(timeoutMs);
  const failure = (otherwise: ControlError) =>
    signal.aborted ? new ControlError('timed-out', 'The local control API did not respond in time.') : otherwise;

  // Loaded only here: completion has to answer at once.
  const { request } = await import('node:http');
  const sent = request({
    host: '127.0.0.1',
    port,
    method,
    path,
    signal,
    // An agent of its own: the common one may lead to a proxy, which would then read the token.
    agent: false,
    headers: {
      authorization: `Bearer ${token}`,
      accept: 'application/json',
      ...(payload !== null && {
        'content-type': 'application/json',
        'content-length': Buffer.byteLength(payload),
      }),
    },
  });
  const answered = once(sent, 'response') as Promise<[IncomingMessage]>;
  // The host may answer and hang up before it has read everything.
  sent.on('error', () => {});
  sent.end(payload);
  const [reply] = await answered.catch((): never => {
    throw failure(new ControlError('unavailable', 'The discovered local control API could not be reached.'));
  });
  const { statusCode: status = 0, headers } = reply;
  hearStatus(status);
  const bytes = await readReply(reply, mostBytes).catch(() => null);
  if (!bytes) throw failure(invalid('The local control API returned an invalid response.'));
  try {
    return { status, headers, body: JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes)) };
  } catch {
    throw invalid('The local control API returned invalid JSON.');
  }
}

/** Null: it is no JSON, or too long. */
async function readReply(reply: IncomingMessage, mostBytes: number): Promise<Buffer | null> {
  const { 'content-type': type = '', 'content-length': length = '0' } = reply.headers;
  if (!/^application\/json\s*(;|$)/i.test(type) || Number(length) > mostBytes) {
    reply.destroy();
    return null;
  }
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of reply as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > mostBytes) return null;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

function invalid(sentence: string): ControlError {
  return new ControlError('invalid-response', sentence);
}
