/*
 * Checks the search for programs against real files: what can count as a program, which folders of
 * a search path are used, and what a chosen yt-dlp means for that search. The tests share one
 * folder, filled before they start.
 */
import { chmodSync, mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { findExecutable, pathExecutables } from './find-executable.ts';
import { resolveYtDlpExecutable } from './yt-dlp-program.ts';

/**
 * The temporary folder can itself lie behind a link, as on macOS. Programs are reported by their
 * real path, so the expected paths must start from the real folder.
 */
const folder = realpathSync(mkdtempSync(join(tmpdir(), 'programs-')));
afterAll(() => rmSync(folder, { recursive: true }));

const program = join(folder, 'program');
writeFileSync(program, '#!/bin/sh\n');
chmodSync(program, 0o755);
writeFileSync(join(folder, 'text'), '');
mkdirSync(join(folder, 'bin'));
symlinkSync(program, join(folder, 'bin', 'yt-dlp'));

test('the first candidate that can be run is found where it really lies', async () => {
  const unusable = ['program', join(folder, 'nowhere'), join(folder, 'text'), folder, `${program}\n`];
  expect(await findExecutable([...unusable, join(folder, 'bin', 'yt-dlp')])).toBe(program);
  expect(await findExecutable(unusable)).toBeNull();
});

test('only absolute folders of the search path count', () => {
  expect(pathExecutables('tool', ['', '.', 'bin', '/a', '/b'].join(delimiter))).toEqual(['/a/tool', '/b/tool']);
});

test('a chosen yt-dlp is never replaced by another copy', async () => {
  const searchPath = join(folder, 'bin');
  expect(await resolveYtDlpExecutable('', searchPath)).toBe(program);
  // The search path does hold a copy, as the line above shows, so null proves that it wasn't used
  // instead.
  expect(await resolveYtDlpExecutable(join(folder, 'nowhere'), searchPath)).toBeNull();
});
