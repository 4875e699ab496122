/*
 * Holds back the reads of a real file and checks when the host is told that the song hangs, and
 * when that is taken back. `serve` is what the opened services register for the route `play`;
 * `ask` requests the song through it, and the reads pass a spy that waits for `drive`. Requests go
 * out only after the interval has been faked, so looks happen just when `pass` moves the clock.
 * Afterwards the drive has to answer before the deliveries can end.
 */
import { createHash } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { type Readable, Writable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { afterEach, beforeEach, expect, type MockInstance, test, vi } from 'vitest';
import type { Desktop, ServeMedia } from '../../platform/platform.ts';
import { type SongTrial, songTrial } from './song.fixture.ts';

const CONTENT = Buffer.alloc(900_000);

let trial: SongTrial;
let serve: ServeMedia;
/** Resolves when the drive answers. */
let drive: PromiseWithResolvers<void>;
let reads: MockInstance;
let asked: ReturnType<typeof ask>[] = [];

beforeEach(async () => {
  trial = songTrial();
  const { running, parts, services, file } = trial;
  writeFileSync(file, CONTENT);
  const fingerprint = createHash('sha256').update(CONTENT).digest('hex');
  running.store.save(running.state, [{ id: 'v1', path: file, fingerprint }]);
  const serveMedia: Desktop['serveMedia'] = (route, given) => {
    if (route === 'play') serve = given;
  };
  parts.desktop = { ...parts.desktop, serveMedia } as Desktop;
  services.songOnDisplay.open();
  trial.perform({ type: 'start', generationId: 'g1' });

  // `FileHandle` can't be imported as a class, so its prototype is taken from an open handle. The
  // spy there reaches handles opened later, too.
  await using opened = await open(file);
  const files: FileHandle = Object.getPrototypeOf(opened);
  const { read } = files;
  reads = vi.spyOn(files, 'read').mockImplementation(async function (this: FileHandle, ...wished: unknown[]) {
    await drive.promise;
    return Reflect.apply(read, this, wished);
  });
  answer();
  // Only the interval is faked. File work and polling go on in real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
});
afterEach(async () => {
  answer();
  for (const { seekElsewhere } of asked) seekElsewhere();
  await Promise.all(asked.map(({ whole }) => whole));
  asked = [];
  vi.useRealTimers();
  vi.restoreAllMocks();
  trial.close();
});

/** Something is read just then. */
const hang = async () => {
  // Needs a new promise before the request: the old one is resolved and would let the read
  // through.
  drive = Promise.withResolvers();
  reads.mockClear();
  const delivery = ask();
  await expect.poll(() => reads.mock.calls).toHaveLength(1);
  return delivery;
};
const answer = () => {
  drive ??= Promise.withResolvers();
  drive.resolve();
};
const pass = (seconds: number) => void vi.advanceTimersByTime(seconds * 1000);
const told = () => trial.told.flatMap(({ channel, values }) => (channel === 'host:hanging-song' ? values : []));

/** As the player does. `takes`: it has room for what comes. */
function ask(takes = true): { seekElsewhere(): void; readonly whole: Promise<void> } {
  const gone = new AbortController();
  const deliver = async () => {
    const { body } = await serve({ path: 'g1', headers: {}, signal: gone.signal });
    const player = new Writable({ write: (_, __, taken) => void (takes && taken()) });
    // The controller itself serves as the options, as it has a `signal`. Aborting makes the
    // pipeline fail, which is expected here.
    await pipeline(body as Readable, player, gone).catch(() => {});
  };
  const delivery = { seekElsewhere: () => gone.abort(), whole: deliver() };
  asked.push(delivery);
  return delivery;
}

test.each([
  ['while its file is checked', false],
  ['in mid-song', true],
])('a drive that hangs %s is told after ten seconds, until something comes', async (_, isChecked) => {
  if (isChecked) await ask().whole;
  const { seekElsewhere } = await hang();
  // The first look finds a new generation, which counts as progress. So nine seconds make eight
  // looks in vain, and eleven make ten.
  pass(9);
  expect(told()).toEqual([]);
  pass(2);
  expect(told()).toEqual(['g1']);
  // To a window that opens later, too.
  expect(trial.services.playbackTimeline.hanging).toBe('g1');
  seekElsewhere();
  const { whole } = ask();
  // The new request hasn't got anything either, so the count goes on and nothing is told again.
  pass(5);
  expect(told()).toEqual(['g1']);
  answer();
  await whole;
  pass(1);
  expect(told()).toEqual(['g1', null]);
  // With the deliveries over, the same look has also stopped the interval.
  expect(vi.getTimerCount()).toBe(0);
});

test.each<[string, (delivery: ReturnType<typeof ask>) => void]>([
  ['the host seeks what the player holds', ({ seekElsewhere }) => seekElsewhere()],
  ['the song is paused', () => trial.perform({ type: 'pause' })],
  ['another one plays', () => trial.perform({ type: 'playNow', requestId: 'r2', versionId: 'v1', generationId: 'g2' })],
])('a read that hangs for ever is no longer told of once %s', async (_, act) => {
  await ask().whole;
  const delivery = await hang();
  pass(11);
  act(delivery);
  pass(60);
  expect(told()).toEqual(['g1', null]);
});

test('a player that has enough for now waits for no drive', async () => {
  await ask().whole;
  reads.mockClear();
  // Its writes are never acknowledged, so the stream fills up and stops reading, which doesn't
  // count as waiting.
  void ask(false);
  await expect.poll(() => reads.mock.settledResults.map(({ type }) => type)).toEqual(['fulfilled', 'fulfilled']);
  pass(60);
  expect(told()).toEqual([]);
});
