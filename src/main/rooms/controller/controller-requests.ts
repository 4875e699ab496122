/*
 * Turns an HTTP request into one typed `ControllerCall` and passes it to `ask`, or refuses it at
 * once with a JSON error. Path and method are checked first, then for a sign-in the body, and for
 * the rest the form of the token before the body is read. No session is looked up here: a broken
 * request with a well-formed token goes on as `malformed`, so that whoever knows the sessions
 * decides what the sender may learn.
 */
import type { IncomingMessage } from 'node:http';
import { isSecret } from '../../../remote/credentials.ts';
import { type ControllerCommand, isControllerCommand } from '../../../remote/host-controller.ts';
import { hasExactKeys, isRecord } from '../../../shared/record.ts';
import { type HttpsApi, type JsonAnswer, readBody } from '../https/https-api.ts';

/** One question of a controller. `token`: of the session that asks. */
export type ControllerCall =
  | { readonly operation: 'session'; readonly address: string; readonly username: unknown; readonly password: unknown }
  | { readonly operation: 'status' | 'logout'; readonly token: string }
  | { readonly operation: 'command'; readonly token: string; readonly command: ControllerCommand }
  /** What was sent is no question. Only who has signed in learns more than that he hasn't. */
  | { readonly operation: 'malformed'; readonly token: string; readonly error: string };

/**
 * Matched against the whole URL, so a query string or a trailing slash already leads to 404.
 */
const PATH = /^\/api\/host\/(session|status|command|logout)$/;
const MOST_BYTES = 4096;

export const NOT_SIGNED_IN = 'Sign in to continue.';
const MALFORMED = 'Invalid controller request.';

const refuse = (status: number, error: string): JsonAnswer => ({ status, text: JSON.stringify({ error }) });

/** What the host's controller asks for. */
export const createApi: HttpsApi<ControllerCall> = (ask) => async (request) => {
  const { method, url = '', headers, socket } = request;
  const operation = method === 'POST' ? PATH.exec(url)?.[1] : undefined;
  if (operation === undefined) return refuse(404, 'Unknown controller operation.');

  if (operation === 'session') {
    const body = await readRecord(request);
    if (!body) return refuse(400, MALFORMED);
    if (headers.authorization !== undefined || !hasExactKeys(body, ['username', 'password'])) {
      return refuse(400, 'Invalid sign-in request.');
    }
    return ask({ operation, address: socket.remoteAddress ?? '', username: body.username, password: body.password });
  }

  const token = /^Bearer (.*)$/.exec(headers.authorization ?? '')?.[1];
  if (!isSecret(token)) return refuse(401, NOT_SIGNED_IN);
  const body = await readRecord(request);
  if (operation === 'command') {
    if (isControllerCommand(body)) return ask({ operation, token, command: body });
    // Two errors: `{` can't be parsed, so the body is null and the request is invalid; a command
    // with revision -1 is a record, so the command is.
    return ask({ operation: 'malformed', token, error: body ? 'Invalid controller command.' : MALFORMED });
  }
  const isEmpty = body && hasExactKeys(body, []);
  if (!isEmpty) return ask({ operation: 'malformed', token, error: MALFORMED });
  return ask({ operation: operation === 'status' ? 'status' : 'logout', token });
};

/** Null: it isn't exactly what our page sends. */
async function readRecord(request: IncomingMessage): Promise<Readonly<Record<string, unknown>> | null> {
  const { 'transfer-encoding': encoding, 'content-length': length = '', 'content-type': type } = request.headers;
  // A missing length becomes empty and fails the pattern. Four digits still let 9999 through,
  // which is why `readBody` gets its own limit.
  if (encoding !== undefined || !/^\d{1,4}$/.test(length) || type !== 'application/json') return null;
  const body = await readBody(request, MOST_BYTES);
  if (!Buffer.isBuffer(body)) return null;
  try {
    const value: unknown = JSON.parse(body.toString());
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}
