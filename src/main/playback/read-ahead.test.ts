/*
 * The position in /proc of this process's own descriptor shows how far a staged song has been
 * read, and the descriptor's absence shows that reading has ended.
 */
import { readdirSync, readFileSync, readlinkSync, truncateSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { songTrial } from './song.fixture.ts';

/** However fast the drive is. */
const MOST_BYTES_A_MS = 150_000;
const patiently = { timeout: 20_000 };

/** How many bytes this process has read of a file that it has open; null: it isn't open. */
function positionIn(path: string): number | null {
  for (const id of readdirSync('/proc/self/fd')) {
    try {
      if (readlinkSync(`/proc/self/fd/${id}`) !== path) continue;
      return Number(/^pos:\s*(\d+)/.exec(readFileSync(`/proc/self/fdinfo/${id}`, 'utf8'))?.[1]);
    } catch {
      // Closed meanwhile.
    }
  }
  return null;
}

test.runIf(process.platform === 'linux')(
  'a song is read ahead for as long as it is next, and leaves the drive to the one that plays',
  async () => {
    const trial = songTrial();
    onTestFinished(trial.close);
    const position = () => positionIn(trial.file);
    // At 8 GiB, and at no more than 150,000 bytes a millisecond, reading takes over 57 seconds. It
    // can't reach the end within a 20 second poll, so the null at the end comes from the release.
    truncateSync(trial.file, 2 ** 33);
    const begunAt = performance.now();
    trial.perform({ type: 'release' }, { type: 'stage' });
    await expect.poll(position, patiently).toBeGreaterThan(20e6);
    // Blocks of 1 MiB with rests of at least 10 ms give about 105,000 at most.
    expect((position() ?? 0) / (performance.now() - begunAt)).toBeLessThan(MOST_BYTES_A_MS);
    trial.perform({ type: 'release' });
    await expect.poll(position, patiently).toBeNull();
  },
);
