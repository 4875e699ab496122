import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { MEDIA_SCHEME } from '../shared/media-address.ts';
import { ignoreAborted } from './page-files.ts';
import type { MediaRequest, MediaResponse } from './platform.ts';

export const MEDIA_PATH = `/${MEDIA_SCHEME}/`;

/** Lets the handler answer a request for private media, and streams what it gives. */
export async function sendMedia(
  handler: (request: MediaRequest) => Promise<MediaResponse>,
  address: URL,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const gone = new AbortController();
  response.once('close', () => {
    if (!response.writableFinished) gone.abort();
  });
  const headers = Object.fromEntries(
    Object.entries(request.headers).flatMap(([name, value]) =>
      name === 'cookie' || value === undefined ? [] : [[name, String(value)]],
    ),
  );
  const {
    status,
    headers: answer,
    body,
  } = await handler({
    method: request.method ?? 'GET',
    address: `${MEDIA_SCHEME}://${address.pathname.slice(MEDIA_PATH.length)}${address.search}`,
    headers,
    signal: gone.signal,
  });
  if (gone.signal.aborted) {
    if (body && !(body instanceof Uint8Array)) body.destroy();
    return;
  }
  response.writeHead(status, answer);
  if (body === null || body instanceof Uint8Array) return void response.end(body ?? undefined);
  await pipeline(body, response).catch(ignoreAborted);
}
