/*
 * Measures how long a catalog search keeps the main loop from its next turn. A snapshot of 10,000
 * numbered songs is written to a temporary folder, one search runs ahead of the measuring, then a
 * large library is installed and 19 more searches are timed one after another. The first of these
 * is reported apart, as it meets the changed library.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { largeShow } from '../../../../test/fixtures/large-show.ts';
import { median } from '../../../../test/fixtures/median.ts';
import type { Report } from '../../../../tools/bench.ts';
import { WrittenSnapshot } from '../../../catalog/community/snapshot.fixture.ts';
import { runningTrial } from '../../running.fixture.ts';
import { snapshotPath } from './snapshot-path.ts';

const SONGS = 10_000;
/**
 * Titles are spread over this many first words, so each, such as Moon3, begins 500 of the 10,000.
 */
const SEARCHES = 20;

/** Each search finds other songs, and looks for the host's own files of them among 50,000. */
export default async function (report: Report): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'community-'));
  Object.assign(process.env, { XDG_DATA_HOME: folder, LOCALAPPDATA: folder });
  const trial = runningTrial();
  const { running, parts, services } = trial;
  parts.deployment = { catalogOrigin: null } as typeof parts.deployment;
  const path = snapshotPath(folder);
  mkdirSync(dirname(path), { recursive: true });
  // The block disposes of the writer before the first search reads the snapshot.
  {
    using written = new WrittenSnapshot(path);
    written.brand('SF', 'Sunfly', 'sunfly');
    const videoOf = (place: number) => String(place).padStart(11, 'v');
    const placed = Array.from({ length: SONGS }, (_, place) => place);
    written.items(
      placed.map((place) => ({
        Artist: 'Lo',
        Title: `Moon${place % SEARCHES} ${place}`,
        Brand: 'SF',
        video: videoOf(place),
      })),
    );
    // One transaction, instead of a commit for each of the 10,000 numbers.
    written.run('BEGIN');
    for (const place of placed) written.number(videoOf(place), 'sunfly', `SF-${place}`, 'creator-catalog');
    written.run('COMMIT');
  }
  const search = async (place: number) => {
    const { tracks } = await services.communityCatalog.search(`moon${place}`, null, null, 'host');
    // A search without a result would look fast, so it fails the benchmark instead.
    if (!tracks[0]?.catalogNumber) throw new Error('Found nothing.');
    // What a search sets in motion goes on after its answer.
    for (let turn = 0; turn < 100; turn += 1) await nextTurn();
  };
  await search(0);
  const { versions } = largeShow();
  running.installShowState({ ...running.state, versions });
  const holds: number[] = [];
  for (let place = 1; place < SEARCHES; place += 1) holds.push(await longestTurn(search(place)));
  services.communityCatalog.shutdown();
  services.communityCatalog.close();
  trial.close();
  rmSync(folder, { recursive: true });

  const [first = 0, ...others] = holds;
  const beside = `the first, after the library has changed: ${first.toFixed(1)} ms`;
  report('the main loop is held at most, a search of the Karaoke Nerds catalog', median(others), 'ms', beside);
}

async function longestTurn(work: Promise<void>): Promise<number> {
  let isOver = false;
  const over = work.finally(() => {
    isOver = true;
  });
  let longest = 0;
  // Each pass asks for the next turn and times its arrival: if something computes for 40 ms in
  // between, the turn comes about 40 ms late and longest becomes about 40.
  while (!isOver) {
    // Processor time is counted in steps that are longer than such a turn.
    const start = performance.now();
    await nextTurn();
    longest = Math.max(longest, performance.now() - start);
  }
  await over;
  return longest;
}
