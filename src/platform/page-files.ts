/*
 * Answers a request for one of our page files by turning the address path into a path below a
 * given folder, opening it and streaming it out. Whatever fails on the way, be it the path, the
 * method or the opening, ends in the same 404. The open handle passes from the opening step to the
 * sender, which has to see that it is closed on each way out.
 */
import { open } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { errorCode } from '../shared/failure.ts';

const types: Readonly<Record<string, string>> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.mp4': 'video/mp4',
  '.png': 'image/png',
  '.svg': 'image/svg+xml; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};

/** Null for whatever isn't plainly a place below the folder. */
function pageFilePath(folder: string, pathname: string): string | null {
  let path: string;
  try {
    // Decoded before it is split, so that an encoded slash counts as a slash: "/..%2fa.txt"
    // becomes the names ".." and "a.txt", and the first is refused for its dot. A broken escape
    // such as "/%" throws.
    path = decodeURIComponent(pathname);
  } catch {
    return null;
  }
  // The slice drops the empty text before the leading slash. "/" still leaves one empty name and
  // is refused.
  const names = path.split('/').slice(1);
  const plain = names.every((name) => name !== '' && !name.startsWith('.') && !/[\\:\0]/.test(name));
  const file = join(folder, ...names);
  // `join` normalises, so `folder` has to come normalised and without a separator at its end, or
  // nothing would match.
  return plain && file.startsWith(folder + sep) ? file : null;
}

export async function sendPageFile(
  folder: string,
  pathname: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const path = pageFilePath(folder, pathname);
  const file = path && (request.method === 'GET' || request.method === 'HEAD') ? await openFile(path) : null;
  if (!path || !file) return void response.writeHead(404).end('Not found');
  response.writeHead(200, {
    'content-type': types[extname(path)] ?? 'application/octet-stream',
    'content-length': file.size,
    // Names in `assets` carry the hash of their content.
    'cache-control': pathname.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
    'cross-origin-resource-policy': 'same-origin',
    'referrer-policy': 'no-referrer',
    'x-content-type-options': 'nosniff',
  });
  // No stream takes over the handle here, so it is closed by hand.
  if (request.method === 'HEAD') return void file.handle.close().then(() => response.end());
  try {
    // At its end the read stream closes the handle itself.
    await pipeline(file.handle.createReadStream(), response);
  } catch (error) {
    await file.handle.close();
    ignoreAborted(error);
  }
}

async function openFile(path: string) {
  const handle = await open(path).catch(() => null);
  if (!handle) return null;
  const stat = await handle.stat();
  // Opening may also succeed for a folder, which must not be sent.
  if (stat.isFile()) return { handle, size: stat.size };
  await handle.close();
  return null;
}

/** The page gave up before it had everything: no page is left to hear of it. */
export function ignoreAborted(error: unknown): void {
  const aborted = ['ERR_STREAM_PREMATURE_CLOSE', 'ERR_STREAM_UNABLE_TO_PIPE', 'ECONNRESET', 'EPIPE'];
  if (!aborted.includes(errorCode(error))) throw error;
}
