/*
 * Feeds songs in for 2.5 seconds with a slow save, then checks that none is lost or reordered and
 * that saving kept to its share.
 */
import { expect, test } from 'vitest';
import { GatheredSongs } from './gathered-songs.ts';

const SAVE_MS = 100;

/**
 * Blocks the thread on purpose, as a synchronous save does; a timer would let other work run
 * meanwhile.
 */
function work(milliseconds: number): void {
  const end = performance.now() + milliseconds;
  while (performance.now() < end);
}

test('songs wait for each other, so that saving takes a tenth of the time', async () => {
  const saves: (readonly string[])[] = [];
  const gathered = new GatheredSongs((songs) => {
    saves.push(songs.map(({ name }) => name));
    work(SAVE_MS);
  });
  const names: string[] = [];
  const start = performance.now();
  while (performance.now() - start < 2500) {
    const name = `song ${names.length}`;
    names.push(name);
    const file = { name, path: `/nowhere/${name}`, fingerprint: name };
    await gathered.add({ ...file, lostPath: null, importDirectory: null, madeFrom: null });
  }
  await gathered.saveAll();
  expect(saves.flat()).toEqual(names);
  // A single save would mean that everything had waited for `saveAll`.
  expect(saves.length).toBeGreaterThan(1);
  // The first save shows what one costs, and the last one waits for nothing.
  expect((saves.length - 2) * SAVE_MS).toBeLessThanOrEqual((performance.now() - start) / 10);
});
