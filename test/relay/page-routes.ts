/*
 * Chooses a page or asset for a browser by the shape of the path, and answers with the file's
 * bytes and a strict content policy. The room finder alone is built here, from the rooms that are
 * open at that moment. Paths are tried from the narrowest to the widest, as the last pattern would
 * also take some of the earlier ones.
 */
import { existsSync, readFileSync } from 'node:fs';
import { extname, join, resolve } from 'node:path';
import type { Answer, Question } from '../service/exchange.ts';
import type { Rooms } from './rooms.ts';

const phonePages = resolve(import.meta.dirname, '../../build/remote-pages');
const ownPages = join(import.meta.dirname, 'pages');

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};
/** As strict as that of the local network's rooms, so that no page works here alone. */
const POLICY = [
  "default-src 'none'; script-src 'self'; style-src 'self'; connect-src 'self'; font-src 'self'",
  "img-src 'self' blob:; object-src 'none'; base-uri 'none'; form-action 'self'; frame-ancestors 'none'",
].join('; ');

/** The pages for browsers. Null: there is none. */
export function pageAt(rooms: Rooms, { method, path, search, address }: Question): Answer | null {
  // Null leaves the refusal to the caller, which makes a 404 of it.
  if (method !== 'GET') return null;
  if (/^\/assets\/[\w.-]+$/.test(path)) return file(join(phonePages, path));
  if (/^\/viewer\.(js|css)$/.test(path)) return file(join(ownPages, path));
  // For "/friday/screen"; the script of that page reads "friday" from the address again.
  if (/^\/[a-z\d-]+\/screen$/.test(path)) return file(join(ownPages, 'viewer.html'));
  // Has to come before the next pattern, which also matches "/app/" and would answer with the
  // singer page.
  if (path === '/app/' && search.get('rooms') === '1') return roomFinder(rooms, address);
  // Takes "/", "/friday" and "/friday/" alike, whether or not such a room is open.
  if (/^\/([a-z\d-]+\/?)?$/.test(path)) return file(join(phonePages, 'remote/singer/index.html'));
  return null;
}

/**
 * A missing file gives null, and an ending that is not in the table is sent as plain bytes.
 */
function file(path: string): Answer | null {
  return existsSync(path) ? page(readFileSync(path), TYPES[extname(path)] ?? 'application/octet-stream') : null;
}

function page(content: string | Uint8Array, type = 'text/html; charset=utf-8'): Answer {
  return { status: 200, type, content, headers: { 'content-security-policy': POLICY } };
}

/** The rooms that hosts at the same internet connection let be found. */
function roomFinder(rooms: Rooms, address: string): Answer {
  const found = rooms.open.filter((room) => room.discoverable && room.address === address);
  const links = found.map(({ slug }) => `<li><a href="/${slug}">${slug}</a></li>`).join('');
  return page(`<!doctype html><html lang="en"><head><meta charset="utf-8"><title>Find a Room</title></head>
<body><h1>Find a Room</h1>${links ? `<ul>${links}</ul>` : '<p>No room is open near you.</p>'}</body></html>`);
}
