/*
 * Loads a built page into memory with the files its manifest leads to, and answers from there, so
 * that no request touches the disk. `readPage` walks the manifest from the entry and reads through
 * one `fileReader`, which adds up sizes over the whole walk. `openRemotePage` makes finished
 * answers of the result and gives back only the lookup. A build that fails a check throws before
 * there is any lookup.
 */
import { readFileSync, realpathSync, statSync } from 'node:fs';
import { extname, join, resolve, sep } from 'node:path';
import { isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { HttpAnswer } from './https-api.ts';

/** A page of the build for other devices. */
export interface RemotePage {
  /** Where the build with its `manifest.json` lies. */
  readonly folder: string;
  /** The page in the manifest, and its file in the folder. */
  readonly entry: string;
  /** Where browsers find it, such as "/singer". */
  readonly path: string;
}

/**
 * Limits the parts visited as well as the paths held. The page itself takes two paths, which
 * leaves 510 for assets.
 */
const MOST_FILES = 512;
const LARGEST_FILE = 4 * 1024 * 1024;
/**
 * The manifest counts as well, since it comes through the same reader.
 */
const LARGEST_PAGE = 16 * 1024 * 1024;

/**
 * Allows no second slash, so `assets/../manifest.js` fails by its name before the disk is asked.
 */
const ASSET_NAME = /^assets\/[A-Za-z0-9_.-]+\.(js|css|woff2?)$/;
const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

export const SAFE_HEADERS = {
  'Cache-Control': 'no-store',
  'X-Content-Type-Options': 'nosniff',
  'Referrer-Policy': 'no-referrer',
  'X-Frame-Options': 'DENY',
};

/**
 * Inline scripts and styles don't run under this policy: the page has to load both as files from
 * its own origin.
 */
const PAGE_HEADERS = {
  ...SAFE_HEADERS,
  'Content-Security-Policy':
    "default-src 'none'; script-src 'self'; style-src 'self'; connect-src 'self'; font-src 'self'; img-src 'self' blob:; object-src 'none'; base-uri 'none'; form-action 'self'; frame-ancestors 'none'",
  'Cross-Origin-Resource-Policy': 'same-origin',
  'Cross-Origin-Opener-Policy': 'same-origin',
};

const WITH_QUERY: HttpAnswer = {
  status: 400,
  headers: { 'Cache-Control': 'no-store', 'Referrer-Policy': 'no-referrer' },
  body: '',
};

/** Answers requests for the page and its files, null for any other. */
export type FindPage = (url: string) => HttpAnswer | null;

/** Reads a page with all its files into memory. Fails with its sentence when the build isn't as it should be. */
export function openRemotePage(page: RemotePage): FindPage {
  const answers = new Map(
    [...readPage(page)].map(([path, { type, body }]): [string, HttpAnswer] => [
      path,
      { status: 200, headers: { ...PAGE_HEADERS, 'Content-Type': type }, body },
    ]),
  );
  return (url) => {
    // `/singer?a=1` gets 400, while `/api/x?a=1` gets null and is left to the caller.
    const isOurs = url.startsWith(page.path) || url.startsWith('/assets/');
    return isOurs && /[?#]/.test(url) ? WITH_QUERY : (answers.get(url) ?? null);
  };
}

interface PageFile {
  readonly type: string;
  readonly body: Buffer;
}

/** By their paths. */
export function readPage({ folder, entry, path }: RemotePage): ReadonlyMap<string, PageFile> {
  const read = fileReader(folder);
  const manifest: unknown = JSON.parse(read('manifest.json').body.toString());
  if (!isRecord(manifest)) throw new Refusal('Invalid singer build manifest.');
  const page = read(entry);
  // Both paths share one object, so the page is read, counted and kept once.
  const files = new Map([path, `${path}/`].map((place) => [place, page]));

  const addFile = (name: string) => {
    if (!ASSET_NAME.test(name)) throw new Refusal('Invalid singer build asset name.');
    // Parts may share a file; it is then neither read nor counted again.
    if (files.has(`/${name}`)) return;
    if (files.size >= MOST_FILES) throw new Refusal('Too many singer build assets.');
    files.set(`/${name}`, read(name));
  };
  const visited = new Set<string>();
  const visit = (key: string) => {
    if (visited.has(key)) return;
    // Marked before going deeper, or parts that import each other would never end the walk.
    visited.add(key);
    // A plain lookup would also find inherited names such as `constructor`.
    const part = Object.hasOwn(manifest, key) ? manifest[key] : null;
    if (!isRecord(part) || typeof part.file !== 'string' || visited.size > MOST_FILES) throw invalidDependency();
    if (part.isEntry === true && key !== entry) throw new Refusal('Remote build references an unrelated entry.');
    for (const name of [part.file, ...names(part.css), ...names(part.assets)]) addFile(name);
    for (const other of [...names(part.imports), ...names(part.dynamicImports)]) visit(other);
  };
  visit(entry);
  return files;
}

/**
 * A list that is left out counts as empty; any other value than an array of strings refuses the
 * build.
 */
function names(list: unknown): readonly string[] {
  if (list === undefined) return [];
  if (Array.isArray(list) && list.every((name) => typeof name === 'string')) return list;
  throw invalidDependency();
}

const invalidDependency = () => new Refusal('Invalid singer build dependency.');

/** Reads only what lies in the folder, also where links lead elsewhere. */
function fileReader(folder: string): (name: string) => PageFile {
  // The root is resolved too: were it reached through a link, the real paths of its files wouldn't
  // begin with it.
  const root = realpathSync(folder);
  let total = 0;
  return (name) => {
    const file = realpathSync(resolve(root, name));
    const found = statSync(file);
    // The separator at the end matters: without it `/build-old/x` would pass as lying in `/build`.
    if (!file.startsWith(join(root, sep)) || !found.isFile()) throw new Refusal('Invalid singer build asset.');
    total += found.size;
    // Judged by the size on disk, before the content is loaded.
    if (found.size > LARGEST_FILE || total > LARGEST_PAGE) {
      throw new Refusal('Singer build assets exceed size limits.');
    }
    return { type: TYPES[extname(name)] ?? '', body: readFileSync(file) };
  };
}
