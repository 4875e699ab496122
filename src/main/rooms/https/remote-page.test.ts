/*
 * Writes small builds into a temporary folder, new for each test, and checks which paths
 * `readPage` gives for them or with which sentence it refuses them. `read` looks at the folder
 * only when called, so a test first lays out its manifest and files.
 */
import { mkdtempSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ENTRY, writeBuild } from './https.fixture.ts';
import { readPage } from './remote-page.ts';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'remote-pages-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

const read = () => [...readPage({ folder, entry: ENTRY, path: '/singer' }).keys()];
const page = { file: 'assets/page.js', isEntry: true };

test('a page comes with all that its parts need, and with nothing else', () => {
  // `shared` names itself and still comes once. The controller's page stands in the manifest too,
  // but nothing leads to it from the entry.
  writeBuild(folder, {
    [ENTRY]: { ...page, css: ['assets/page.css'], imports: ['shared'] },
    shared: { file: 'assets/shared.js', dynamicImports: ['shared', 'late'] },
    late: { file: 'assets/late.js', assets: ['assets/letters.woff2'] },
    'remote/controller/index.html': { file: 'assets/other.js', isEntry: true },
  });
  for (const name of ['shared.js', 'late.js', 'letters.woff2']) writeFileSync(join(folder, 'assets', name), name);
  // The order is that of the walk: a part's own file, its styles and assets, then what it imports.
  const files = ['page.js', 'page.css', 'shared.js', 'late.js', 'letters.woff2'].map((name) => `/assets/${name}`);
  expect(read()).toEqual(['/singer', '/singer/', ...files]);
});

test.each<[string, unknown, string]>([
  ['a manifest that is none', [], 'Invalid singer build manifest.'],
  ['no such page', {}, 'Invalid singer build dependency.'],
  ['a part that is missing', { [ENTRY]: { ...page, imports: ['gone'] } }, 'Invalid singer build dependency.'],
  ['a list that is none', { [ENTRY]: { ...page, css: 'assets/page.css' } }, 'Invalid singer build dependency.'],
  [
    'another page',
    { [ENTRY]: { ...page, imports: ['other'] }, other: { file: 'assets/other.js', isEntry: true } },
    'Remote build references an unrelated entry.',
  ],
  ['a file elsewhere', { [ENTRY]: { file: 'assets/../manifest.js' } }, 'Invalid singer build asset name.'],
  ['a file that leads elsewhere', { [ENTRY]: { file: 'assets/link.js' } }, 'Invalid singer build asset.'],
  ['a file that is too large', { [ENTRY]: { file: 'assets/large.js' } }, 'Singer build assets exceed size limits.'],
])('refuses a build with %s', (_, manifest, sentence) => {
  writeBuild(folder, manifest);
  // Each case gets the link and the large file, but only the manifests that name them fail on
  // them.
  symlinkSync(import.meta.filename, join(folder, 'assets/link.js'));
  writeFileSync(join(folder, 'assets/large.js'), '');
  // One byte more than a single file may have; this sets the size without writing the content.
  truncateSync(join(folder, 'assets/large.js'), 4 * 1024 * 1024 + 1);
  expect(read).toThrow(sentence);
});
