/*
 * Builds the command line tool and the application into an empty folder, starts the result there
 * and asks it for its state with the delivered tool. The working directory, cache and temporary
 * folder all lie outside the sources.
 */
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import buildCommandLineTool from '../../tools/command-line-tool.ts';
import { deliverApplication } from '../../tools/delivered-application.ts';
import { prepareNight } from './karaoke-night.ts';

test.skipIf(process.platform !== 'linux')('what is delivered needs nothing of the sources around it', async () => {
  // The name contains spaces, so paths that aren't quoted properly would fail here.
  const folder = await mkdtemp(join(tmpdir(), 'melvane delivered '));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));
  const [place, profile] = [join(folder, 'place'), join(folder, 'profile')];
  await buildCommandLineTool();
  await deliverApplication(place);
  prepareNight(profile, {
    songs: [],
    requests: [],
    settings: { hostHandle: 'nettlewick', localControlEnabled: true },
  });

  // The variable is left out, so a value set for the test run can't point the application to
  // resources elsewhere.
  const { MELVANE_RESOURCES: _resources, ...environment } = process.env;
  const application = spawn(join(place, 'tarnwick-melvane'), [`--user-data-dir=${profile}`], {
    cwd: folder,
    stdio: ['ignore', 'inherit', 'inherit'],
    env: { ...environment, MELVANE_TEST_SCREENS: '1440x900', XDG_CACHE_HOME: join(folder, 'cache'), TMPDIR: folder },
  });
  const ended = once(application, 'exit');
  // A failed call gives its error text instead of rejecting, so the poll below can compare it and
  // ask again.
  const ask = (...words: string[]) =>
    promisify(execFile)(join(place, 'melvane-cli'), ['--json', '--profile-dir', profile, ...words]).then(
      ({ stdout }) => JSON.parse(stdout),
      ({ stderr }) => stderr,
    );
  await expect.poll(() => ask(), { timeout: 60_000 }).toMatchObject({ status: 'ready' });
  expect(await ask('state')).toMatchObject({ ok: true });
  application.kill('SIGINT');
  // Code 0 and no signal: the application handled the interrupt and ended by itself.
  expect(await ended).toEqual([0, null]);
});
