/*
 * Checks the rules by which a chosen or typed path becomes a decision, or the sentence of a
 * refusal. The decisions and the reading of folders run against a real temporary folder that holds
 * one folder and one file, made before the tests and removed after them. What typed text means is
 * checked without the disk, with a made-up folder and home.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { FileTask } from '../shared/drawn-files.ts';
import { decide, typedPath } from './files-choice.ts';
import { readFolder, refusalFor } from './files-folder.ts';

const folder = mkdtempSync(join(tmpdir(), 'choice-'));
/**
 * The first extension is the one that gets added: "new" becomes "new.json.zsn". "new.ZSN" stays as
 * it is because it matches the second one, whatever its case.
 */
const sessions = { name: 'Melvane Session', extensions: ['json.zsn', 'zsn'] };
const all = { name: 'All files', extensions: ['*'] };

beforeAll(() => {
  mkdirSync(join(folder, 'Friday'));
  writeFileSync(join(folder, 'show.zsn'), 'kept');
});
afterAll(() => rmSync(folder, { recursive: true }));

// An object is the decision that must come back, with its paths relative to the temporary folder;
// a string is the sentence that must be thrown. Without a filter of its own a row uses the
// sessions.
test.each<{ task: FileTask; typed: string; filter?: typeof all; mayReplace?: boolean; decision: object | string }>([
  { task: 'open-file', typed: 'show.zsn', decision: { kind: 'chosen', paths: ['show.zsn'] } },
  { task: 'open-file', typed: 'Friday', decision: { kind: 'enter', path: 'Friday' } },
  { task: 'open-file', typed: 'gone.zsn', decision: '“gone.zsn” was not found.' },
  { task: 'choose-folder', typed: 'Friday', decision: { kind: 'chosen', paths: ['Friday'] } },
  { task: 'choose-folder', typed: 'show.zsn', decision: '“show.zsn” is not a folder.' },
  { task: 'save-as', typed: 'new', decision: { kind: 'chosen', paths: ['new.json.zsn'] } },
  { task: 'save-as', typed: 'new.ZSN', decision: { kind: 'chosen', paths: ['new.ZSN'] } },
  { task: 'save-as', typed: 'new', filter: all, decision: { kind: 'chosen', paths: ['new'] } },
  { task: 'save-as', typed: 'show.zsn', decision: { kind: 'exists', path: 'show.zsn' } },
  { task: 'save-as', typed: 'show.zsn', mayReplace: true, decision: { kind: 'chosen', paths: ['show.zsn'] } },
  { task: 'save-as', typed: 'Friday', decision: { kind: 'enter', path: 'Friday' } },
  { task: 'save-as', typed: 'Saturday/show', decision: 'The folder “Saturday” was not found.' },
  { task: 'save-as', typed: 'show.zsn/new', decision: '“new” is not a folder.' },
])('$task with "$typed"', async ({ task, typed, filter = sessions, mayReplace = false, decision }) => {
  const paths = [join(folder, typed)];
  const decided = decide({ task, paths, filter, mayReplace });
  if (typeof decision === 'string') return expect(decided).rejects.toThrow(decision);
  // As text, the temporary folder can be cut out of every path at once, wherever the decision
  // holds it.
  expect(JSON.parse(JSON.stringify(await decided).replaceAll(`${folder}/`, ''))).toEqual(decision);
});

// "~" means home only alone or before a slash, so "~Fog.mp4" is an ordinary name.
test.each([
  ['Fog.mp4', '/songs/Fog.mp4'],
  ['../films/Fog.mp4', '/films/Fog.mp4'],
  ['~', '/home/mo'],
  ['~/Music', '/home/mo/Music'],
  ['~Fog.mp4', '/songs/~Fog.mp4'],
  [' "/media/USB 1/Fog.mp4" ', '/media/USB 1/Fog.mp4'],
])('typed %s means %s', (typed, path) => expect(typedPath('/songs', typed, '/home/mo')).toBe(path));

test('a folder that cannot be read says why', async () => {
  await expect(readFolder(join(folder, 'gone'))).rejects.toThrow('“gone” was not found.');
  await expect(readFolder(join(folder, 'show.zsn'))).rejects.toThrow('“show.zsn” is not a folder.');
  // Tests may run as root, who may read everything.
  const denied = Object.assign(new Error('EACCES'), { code: 'EACCES' });
  // The refusal is built from a made-up error, without asking the disk.
  expect(refusalFor(denied, '/root').message).toBe('You have no permission to open “root”.');
});
