/*
 * Puts samples into one temporary file and runs the real reader on it, so that reading, decoding,
 * parsing and the field limits are tested together.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { readCredentials } from './credentials.ts';

const folder = mkdtempSync(join(tmpdir(), 'credentials-'));
const file = join(folder, 'login.txt');
afterAll(() => rmSync(folder, { recursive: true }));

// The first colon splits, spaces around either half stay, and the byte order mark goes in
// decoding.
test.each([
  ['ana:pass:word\r\n', 'ana', 'pass:word'],
  ['\ufeff ana : pass ', ' ana ', ' pass '],
  ['{\n "email": "ana@example.com",\n "password": "p", "more": 1 }', 'ana@example.com', 'p'],
])('the login of %j', async (text, username, password) => {
  writeFileSync(file, text);
  expect(await readCredentials(file)).toEqual({ username, password });
});

// The byte 0xff breaks UTF-8, and the last sample is 17,004 bytes long, above the limit of 16,384.
test.each([
  '',
  'ana',
  ':pass',
  'ana:',
  ' :pass',
  'ana:pass\nbob:word\n',
  '{"username": "", "email": "ana", "password": "p"}',
  '{"username": 1, "password": 2}',
  '{"username": ',
  Buffer.from([0x61, 0x3a, 0xff]),
  `ana:${'p'.repeat(17_000)}`,
])('%j is no login', async (content) => {
  writeFileSync(file, content);
  await expect(readCredentials(file)).rejects.toThrow('Choose a readable credentials file containing one');
});
