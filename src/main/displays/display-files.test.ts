/*
 * Covers the two things kept on disk for the singer display, its placement and its logo, with real
 * files in a temporary folder.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { readDisplayPlacement, writeDisplayPlacement } from './display-placement.ts';
import { loadLogo, saveLogo } from './logo-file.ts';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'melvane-display-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

test('a placement comes back as it was written', () => {
  // The folder `new` doesn't exist yet; writing has to create it.
  const file = join(folder, 'new/placement.json');
  writeDisplayPlacement(file, { displayId: 7, fullscreen: true });
  expect(readFileSync(file, 'utf8')).toBe('{\n  "version": 1,\n  "displayId": 7,\n  "fullscreen": true\n}\n');
  expect(readDisplayPlacement(file)).toEqual({ displayId: 7, fullscreen: true });
});

// In order: another version, a fraction as id, a number for a flag, 1,030 bytes where 1,024 are
// allowed, and an array.
test.each([
  '{"version": 2, "displayId": 7}',
  '{"version": 1, "displayId": 1.5}',
  '{"version": 1, "displayId": 7, "fullscreen": 1}',
  `{"version": 1, "displayId": 7}${' '.repeat(1000)}`,
  '[]',
])('%s is no placement', (text) => {
  const file = join(folder, 'placement.json');
  writeFileSync(file, text);
  expect(readDisplayPlacement(file)).toBeNull();
});

/**
 * The eight bytes that begin every PNG file. In base64 they start the text expected below.
 */
const png = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const limit = 2 * 1024 * 1024;

test('a logo is copied and found again; what is none leaves the old one in place', async () => {
  const logo = join(folder, 'logo');
  const chosen = join(folder, 'chosen');
  // Exactly 2 MiB, the largest size still accepted.
  writeFileSync(chosen, Buffer.concat([png, Buffer.alloc(limit - png.length)]));
  const address = await saveLogo(chosen, logo);
  expect(address).toMatch(/^data:image\/png;base64,iVBORw0KGgo/);

  // Eight bytes too many, a GIF, and an empty file.
  const unsuitable = [Buffer.concat([png, Buffer.alloc(limit)]), Buffer.from('GIF89a'), Buffer.alloc(0)];
  for (const bytes of unsuitable) {
    writeFileSync(chosen, bytes);
    await expect(saveLogo(chosen, logo)).rejects.toThrow('Choose a PNG or JPEG image up to 2 MB.');
  }
  await expect(saveLogo(folder, logo)).rejects.toThrow();
  // The failed attempts must leave the first logo and no temporary file behind.
  expect(await loadLogo(logo)).toBe(address);
  expect(readdirSync(folder).sort()).toEqual(['chosen', 'logo']);
});
