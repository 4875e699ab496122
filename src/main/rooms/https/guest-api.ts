/*
 * Turns a guest's POST into a checked call for the main loop and hands back its answer. Form,
 * size, JSON shape, operation name and fields are tested in that order, and what fails is answered
 * here without asking. A photo has to prove its session first, through a snapshot call, before its
 * body is read. One flag, shared by the requests of one created API, lets a single photo be read
 * at a time.
 */
import type { IncomingMessage } from 'node:http';
import { isSecret } from '../../../remote/credentials.ts';
import { GUEST_OPERATIONS, isGuestOperation, isWellFormedCall } from '../../../remote/guest-operations.ts';
import { isRecord } from '../../../shared/record.ts';
import type { GuestCall } from '../guests/answer-guest-call.ts';
import { type HttpsApi, type JsonAnswer, readBody, refuse } from './https-api.ts';

const PATH = '/api/v1/';
const JSON_TYPE = /^application\/json(?:\s*;\s*charset=utf-8)?$/i;
const MOST_BYTES = 8192;

/** What guests' phones ask for. */
export const createApi: HttpsApi<GuestCall> = (ask) => {
  let isReadingPhoto = false;

  /** Photos are large: only guests may send them, one after the other. */
  const readPhoto = async (request: IncomingMessage, session: string | null): Promise<Buffer | JsonAnswer> => {
    // The main loop knows the guests, so a harmless call shows whether the session counts before a
    // large body is taken in.
    const proof = session === null ? refuse(400) : await ask({ operation: 'snapshot', payload: {}, session });
    if (proof.status !== 200) return refuse(400);
    // No await stands between this test and the next line, so two requests can't both get through.
    if (isReadingPhoto) return refuse(429);
    isReadingPhoto = true;
    try {
      return await readBody(request, GUEST_OPERATIONS.photo.mostBytes);
    } finally {
      isReadingPhoto = false;
    }
  };

  return async (request) => {
    const { method, url = '', headers } = request;
    if (method !== 'POST' || !JSON_TYPE.test(headers['content-type'] ?? '') || /[?#]/.test(url)) return refuse(400);
    const session = readSession(headers.authorization);
    const name = url.startsWith(PATH) ? url.slice(PATH.length) : null;
    const body = name === 'photo' ? await readPhoto(request, session) : await readBody(request, MOST_BYTES);
    if (!Buffer.isBuffer(body)) return body;
    const payload = parse(body);
    if (!isRecord(payload)) return refuse(400);
    if (!isGuestOperation(name)) return refuse(404);
    return isWellFormedCall(name, payload, session) ? ask({ operation: name, payload, session }) : refuse(400);
  };
};

function readSession(authorization = ''): string | null {
  const session = authorization.startsWith('Bearer ') ? authorization.slice('Bearer '.length) : null;
  return isSecret(session) ? session : null;
}

function parse(body: Buffer): unknown {
  try {
    return JSON.parse(body.toString());
  } catch {
    return null;
  }
}
