/*
 * Tries BumperList on real files in a temporary folder that is made anew for each test. The first
 * test goes through adding, refusing and removing, and reads the list back from the disk. The
 * others put something unreadable in its place and expect the constructor to throw, with the
 * stored text left as it was.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { BumperList } from './bumper-list.ts';

let folder = '';
let list = '';

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'melvane-bumpers-'));
  list = join(folder, 'bumper-tracks.json');
});
afterEach(() => rmSync(folder, { recursive: true }));

test('the host’s music is kept in its order, each file once and five at most', async () => {
  const files = ['1.mp3', '2.M4A', '3.wav', '4.ogg', '5.mp3', '6.mp3', 'words.txt'].map((name) => join(folder, name));
  for (const file of files) writeFileSync(file, 'sound');
  // Its name passes the check of the extension, so it takes a look at the file itself to refuse
  // it.
  mkdirSync(join(folder, 'folder.mp3'));
  // Another name for the same file: the link is resolved before the list is searched for
  // duplicates.
  symlinkSync(join(folder, '1.mp3'), join(folder, 'again.mp3'));
  const ownBumpers = new BumperList(list);
  const add = (name: string) => ownBumpers.add(join(folder, name));

  await add('1.mp3');
  await expect(add('again.mp3')).rejects.toThrow('That audio file is already in the list.');
  await expect(add('words.txt')).rejects.toThrow('Choose a local MP3, M4A, WAV or OGG file.');
  await expect(add('folder.mp3')).rejects.toThrow('Choose an audio file.');
  // The capital letters of 2.M4A don't matter to the check, and the name is kept as it is written.
  for (const name of ['2.M4A', '3.wav', '4.ogg', '5.mp3']) await add(name);
  await expect(add('6.mp3')).rejects.toThrow('A maximum of five bumper tracks is allowed.');

  const [first] = ownBumpers.tracks;
  await ownBumpers.remove(first?.id ?? '');
  await add('6.mp3');
  // A second list made from the same path has to find on the disk what the first has in memory,
  // ids and order included.
  expect(new BumperList(list).tracks).toEqual(ownBumpers.tracks);
  expect(ownBumpers.tracks.map(({ name }) => name)).toEqual(['2.M4A', '3.wav', '4.ogg', '5.mp3', '6.mp3']);
});

const track = { id: 'a', name: 'A', path: '/a.mp3' };
test.each([
  ['{"id":', 'Invalid bumper catalog; the file was not changed.'],
  [JSON.stringify([{ ...track, path: 'a.mp3' }]), 'Invalid bumper catalog; the file was not changed.'],
  [JSON.stringify([track, track]), 'Invalid bumper catalog: duplicate IDs.'],
])('a list that cannot be understood is refused and stays: %s', (text, sentence) => {
  writeFileSync(list, text);
  expect(() => new BumperList(list)).toThrow(sentence);
  expect(readFileSync(list, 'utf8')).toBe(text);
});

test('a pipe in place of the list is refused, and not waited for', () => {
  // Opening a pipe for reading normally blocks until somebody writes to it, so a plain read could
  // hang here.
  execFileSync('mkfifo', [list]);
  expect(() => new BumperList(list)).toThrow('Invalid bumper catalog; the file was not changed.');
});
