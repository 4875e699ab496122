/*
 * Provokes real failures in SQLite and the file system and compares the sentences made of them
 * with what the host should read. The table holds functions, so each failure arises inside its own
 * test; `failureOf` turns the thrown error into a value.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { failureWith, reasonOf, sentenceOf } from './failure.ts';
import { Refusal } from './refusal.ts';

const full = 'The disk is full. Make room on it, then try again.';

function fillDatabase(): void {
  using db = new DatabaseSync(':memory:');
  // The long text needs far more than three pages, so the insert fails with SQLite's number 13.
  db.exec('CREATE TABLE text (value); PRAGMA max_page_count = 3');
  db.prepare('INSERT INTO text VALUES (?)').run('x'.repeat(100_000));
}

test.each<[string, () => unknown, string]>([
  ['a refusal', () => new Refusal('Choose a song.'), 'Choose a song.'],
  ['a database without room', () => failureOf(fillDatabase), full],
  ['a folder in place of a file', () => failureOf(() => readFileSync('/')), 'A folder stands where the file should be'],
  ['a missing file', () => failureOf(() => readFileSync('/nowhere/song.mp4')), 'File: /nowhere/song.mp4'],
  ['a fault of ours', () => new TypeError('x is undefined'), ''],
])('what the host reads of %s', (_, failure, sentence) => {
  expect(sentenceOf(failure())).toContain(sentence);
  // Any text contains the empty one, so the line above proves nothing for a developer's fault;
  // this one demands real emptiness.
  expect(sentenceOf(failure()) === '').toBe(sentence === '');
});

test.runIf(process.platform === 'linux')('a full disk is told with the file that the host knows', () => {
  const failure = failureWith(
    '/venue/settings.json',
    failureOf(() => writeFileSync('/dev/full', 'x')),
  );
  expect(sentenceOf(failure)).toBe(`${full} File: /venue/settings.json`);
  expect(reasonOf(failure)).toBe(full);
});

function failureOf(work: () => void): unknown {
  try {
    work();
  } catch (error) {
    return error;
  }
  // Work that doesn't fail must fail the test. Inside the `try`, this error would be caught and
  // returned as the failure.
  return expect.unreachable();
}
