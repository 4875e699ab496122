/*
 * Shows that `createWatchFile` looks at one file at a time.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createWatchFile } from './watch-file.ts';

test('a drive that begins to hang holds up one look, and not one for each file', async () => {
  const looks: string[] = [];
  // Never settles, like a look at a drive that hangs.
  const watchFile = createWatchFile((path) => {
    looks.push(path);
    return new Promise(() => {});
  });
  const { signal } = new AbortController();
  for (const path of ['one', 'two', 'three', 'four']) watchFile(path, signal).catch(expect.unreachable);
  // Longer than the 20 ms of rest between two looks, so a second look would have shown.
  await wait(50);
  expect(looks).toEqual(['one']);
});
