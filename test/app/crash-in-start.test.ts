/*
 * Kills the application early in its start and reads from the database what was saved. A script
 * talks to it over the local control interface as soon as that answers, and then the process is
 * ended without warning. Running this twice on one profile shows what a crash keeps, and which
 * commands the next start refuses.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DEFAULT_SETTINGS } from '../../src/domain/settings/default-settings.ts';
import type { ShowState } from '../../src/domain/show/state.ts';
import { Store } from '../../src/main/store/store.ts';
import { type AskControl, controlClient } from '../fixtures/control-client.ts';
import { prepareNight } from './karaoke-night.ts';

/**
 * Local control and its queue commands are both switched on, because the scripts reach the
 * application in no other way.
 */
const settings = { localControlEnabled: true, localQueueControlEnabled: true };
let profile = '';
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'crash-in-start-'));
});
afterEach(() => rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));

/** A script is heard before the host sees his window. When it has done its work, the application is killed. */
async function crashAfter(script: (ask: AskControl) => Promise<unknown>): Promise<ShowState | null> {
  // Temporary files go into the profile, so what the killed process leaves behind is removed with
  // it.
  const application = spawn(process.execPath, ['src/main/start.ts', `--user-data-dir=${profile}`], {
    cwd: resolve(import.meta.dirname, '../..'),
    stdio: 'ignore',
    env: { ...process.env, MELVANE_TEST_SCREENS: '1280x800', TMPDIR: profile },
  });
  // Listens before anything can end the process, so the exit isn't missed.
  const ended = once(application, 'exit');
  // Fails until the application answers. It is tried again every 5 ms, so that the script runs as
  // early as possible.
  const connect = async () => {
    const ask = controlClient(profile);
    await ask('queue');
    return ask;
  };
  try {
    await script(await vi.waitFor(connect, { timeout: 40_000, interval: 5 }));
  } finally {
    // SIGKILL can't be caught, so the application has no chance to save on its way out. The
    // database is opened only after the exit.
    application.kill('SIGKILL');
    await ended;
  }
  const store = new Store(join(profile, 'show.sqlite'));
  const saved = store.load();
  store.close();
  return saved;
}

test('a crash before the first save loses nothing, and brings nothing back', async () => {
  prepareNight(profile, { songs: [{ id: 'a', seconds: 1 }], requests: [['Ana', 'a']], settings });
  const store = new Store(join(profile, 'show.sqlite'));
  const night = store.load();
  if (!night) throw new Error('There is no night.');
  // The state that a crash in the middle of a song leaves behind: request and playback still say
  // playing.
  const crashed: ShowState = {
    ...night,
    requests: night.requests.map((request) => ({ ...request, status: 'playing' })),
    playback: { requestId: 'r1', generationId: 'song', status: 'playing' },
    usedGenerationIds: ['song'],
  };
  store.save(crashed);
  store.close();

  const wish = (requestId: string) => ({ type: 'request', requestId, versionId: 'a', singerId: 'Ana' });
  const wishFor = async (ask: AskControl, requestId: string) => {
    // A command names the show, host epoch and revision it was made for, so they are read right
    // before it is built.
    const { showId, hostEpoch, revision: expectedRevision } = (await ask('queue')).body.result;
    return { commandId: crypto.randomUUID(), showId, hostEpoch, expectedRevision, command: wish(requestId) };
  };
  // Built in the first run but sent in the second, when its host epoch is out of date.
  let unsent: unknown;
  const untouched = await crashAfter(async (ask) => {
    unsent = await wishFor(ask, 'unsent');
  });
  // The first run was only read from, so the requests are stored as they were.
  expect(untouched?.requests).toEqual(crashed.requests);

  const changed = await crashAfter(async (ask) => {
    expect((await ask('queue/commands', unsent)).body.result).toMatchObject({ code: 'STALE_SHOW' });
    expect((await ask('queue/commands', await wishFor(ask, 'r2'))).body.result).toMatchObject({ ok: true });
  });
  // The song comes back paused, and the list holds exactly two requests: the refused one is not
  // among them.
  expect(changed).toMatchObject({
    playback: { ...crashed.playback, status: 'paused' },
    requests: [{ id: 'r1' }, { id: 'r2' }],
  });
  expect(changed?.hostEpoch).not.toBe(crashed.hostEpoch);
});

test('a new show is saved before anything can be kept beside it', async () => {
  writeFileSync(join(profile, 'settings.json'), JSON.stringify({ ...DEFAULT_SETTINGS, ...settings }));
  // The script does nothing, so the show must have been saved by the time local control first
  // answered.
  expect(await crashAfter(async () => {})).not.toBeNull();
});
