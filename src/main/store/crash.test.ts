/*
 * Kills a writing process again and again and checks that the show file keeps what was reported as
 * saved. Each round starts the writer on the same file, reads one revision per line and sends
 * SIGKILL after a pseudo-random number of lines and a short delay. The first revision of a round
 * is compared with the last one of the round before.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempDisposableSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline';
import { expect, test } from 'vitest';

/** A few hundred take some minutes: CRASHES=300 vitest run crash */
const crashes = Number(process.env.CRASHES ?? 15);
const writer = join(import.meta.dirname, '../../../test/fixtures/show-writer.ts');

test(
  'no saved command is lost, and none is half there, whenever the process is killed',
  async () => {
    using folder = mkdtempDisposableSync(join(tmpdir(), 'crash-'));
    const random = numbersFrom(20_261);
    let saved = 0;
    for (let crash = 0; crash < crashes; crash += 1) {
      const revisions = await runUntilKilled(join(folder.path, 'show.sqlite'), Math.floor(random() * 60), random() * 3);
      // It may be higher: a kill can fall between saving a command and reporting it.
      expect(revisions[0]).toBeGreaterThanOrEqual(saved);
      saved = revisions.at(-1) ?? saved;
    }
    expect(saved).toBeGreaterThan(crashes);
  },
  60_000 + crashes * 20_000,
);

/** Gives the revisions that the writer called saved, from the one that it found. */
async function runUntilKilled(filename: string, commands: number, milliseconds: number): Promise<readonly number[]> {
  const child = spawn(process.execPath, [writer, filename], {
    stdio: ['ignore', 'pipe', 'inherit'],
    // Most of a short life would be spent compiling.
    env: { ...process.env, NODE_COMPILE_CACHE: join(dirname(filename), 'compiled') },
  });
  const closed = once(child, 'close');
  const revisions: number[] = [];
  for await (const line of createInterface(child.stdout)) {
    revisions.push(Number(line));
    // The first line is the revision found, so 0 commands means a kill soon after the start.
    if (revisions.length === commands + 1) setTimeout(() => child.kill('SIGKILL'), milliseconds);
  }
  const [, signal] = await closed;
  expect(signal).toBe('SIGKILL');
  return revisions;
}

/**
 * The fixed seed gives the same numbers in each run.
 */
function numbersFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}
