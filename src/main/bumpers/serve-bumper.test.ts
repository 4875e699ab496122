/*
 * Checks that requests for a track on a hanging drive share one look at the file instead of piling
 * up. It counts the file system calls under way, lets a minute pass on a fake clock, and then
 * makes the drive fail.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { canMakeDriveHang, hangingDrive } from '../../../test/fixtures/hanging-drive.ts';
import { createBumperServer } from './serve-bumper.ts';

/**
 * Node lists each pending promise-based file system request under this name.
 */
const looksUnderWay = () => process.getActiveResourcesInfo().filter((name) => name === 'FSReqPromise').length;

test.skipIf(!canMakeDriveHang)(
  'music on a drive that hangs is looked for once a minute, however often it is wanted',
  async () => {
    vi.useFakeTimers({ toFake: ['performance'] });
    onTestFinished(() => void vi.useRealTimers());
    using drive = await hangingDrive();
    const track = { id: 'own', name: 'Own', path: join(drive.path, 'own.mp3') };
    const serve = createBumperServer(
      () => ({ generation: 'g1', track }),
      () => {},
    );
    const ask = () => serve({ path: 'g1', headers: {}, signal: new AbortController().signal });
    const answers = [ask(), ask(), ask()];
    expect(looksUnderWay()).toBe(1);
    // Another drive may lie there now.
    vi.advanceTimersByTime(60_000);
    answers.push(ask());
    // The first look still hangs; after a minute a second one is begun beside it.
    expect(looksUnderWay()).toBe(2);
    drive.fail();
    expect((await Promise.all(answers)).map(({ status }) => status)).toEqual([404, 404, 404, 404]);
  },
);
