/*
 * Runs the consent reader and writer on real files in temporary folders that vanish with each
 * test. One test follows a choice from no file to yes and to no; the table starts from a file that
 * is accepted and spoils a single thing, so the refusal can only come from that.
 */
import {
  chmodSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { mkdtempDisposable } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { readPresenceConsent, writePresenceConsent } from './presence-consent.ts';

const AGREED = '{"version":1,"enabled":true}\n';

test('what was chosen is read again, from a private file in a folder made for it', async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), 'consent-'));
  const path = join(folder.path, 'profile/consent.json');
  expect(await readPresenceConsent(path)).toBe(false);
  await writePresenceConsent(path, true);
  expect(await readPresenceConsent(path)).toBe(true);
  // The mask keeps the permission bits and drops the file type that `mode` also holds.
  expect([readFileSync(path, 'utf8'), statSync(path).mode & 0o777]).toEqual([AGREED, 0o600]);
  await writePresenceConsent(path, false);
  expect(await readPresenceConsent(path)).toBe(false);
  // Replacing the file leaves no temporary one beside it.
  expect(readdirSync(join(folder.path, 'profile'))).toEqual(['consent.json']);
});

// The padded file is 257 bytes, one over the limit, and still valid JSON, so only its size can
// refuse it.
test.each<[string, (path: string, folder: string) => void]>([
  ['has another key', (path) => writeFileSync(path, '{"version":1,"enabled":true,"more":1}')],
  ['is of another version', (path) => writeFileSync(path, '{"version":2,"enabled":true}')],
  ['is empty', (path) => writeFileSync(path, '')],
  ['is too large', (path) => writeFileSync(path, AGREED.padEnd(257))],
  ['can be read by others', (path) => chmodSync(path, 0o640)],
  ['lies in a folder that others can change', (_, folder) => chmodSync(folder, 0o770)],
  [
    'is a link',
    (path) => {
      // Content and permissions stay as they were: only the link is new.
      renameSync(path, `${path}.other`);
      symlinkSync(`${path}.other`, path);
    },
  ],
])('a file that %s gives no consent', async (_, spoil) => {
  await using parent = await mkdtempDisposable(join(tmpdir(), 'consent-'));
  const folder = join(parent.path, 'profile');
  mkdirSync(folder, { mode: 0o700 });
  const path = join(folder, 'consent.json');
  writeFileSync(path, AGREED, { mode: 0o600 });
  expect(await readPresenceConsent(path)).toBe(true);
  spoil(path, folder);
  expect(await readPresenceConsent(path)).toBe(false);
});
