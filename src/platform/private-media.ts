/*
 * Answers a request by the first path segment after the media prefix: that picks a handler, which
 * gets the rest of the path, the query and the headers without cookies. Its answer goes out whole
 * or as a stream, and one abort signal tells it when the client has left.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { MEDIA_SCHEME } from '../shared/media-address.ts';
import { ignoreAborted } from './page-files.ts';
import type { ServeMedia } from './platform.ts';

export const MEDIA_PATH = `/${MEDIA_SCHEME}/`;

/** Lets the route answer a request for private media, and streams what it gives. */
export async function sendMedia(
  routes: ReadonlyMap<string, ServeMedia>,
  address: URL,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const [route = '', ...path] = address.pathname.slice(MEDIA_PATH.length).split('/');
  const serve = request.method === 'GET' ? routes.get(route) : undefined;
  if (!serve) return void response.writeHead(404).end();

  const gone = new AbortController();
  response.once('close', () => {
    // 'close' also follows a complete answer, so only an unfinished one counts as the client
    // leaving.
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
  } = await serve({ path: `${path.join('/')}${address.search}`, headers, signal: gone.signal });
  if (gone.signal.aborted) {
    // Nobody will read this stream any more, so it is destroyed here to release its source.
    if (body && !(body instanceof Uint8Array)) body.destroy();
    return;
  }
  response.writeHead(status, answer);
  if (body === null || body instanceof Uint8Array) return void response.end(body ?? undefined);
  await pipeline(body, response).catch(ignoreAborted);
}
