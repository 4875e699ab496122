/*
 * Checks where media goes as the host's settings change, with one `MediaFolders` kept across the
 * changes to show that it reads them anew. The folders lie in the trial's own profile, so real
 * modes and links can be tested.
 */
import { existsSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import { createMediaFolders, type MediaFolders } from './media-folders.ts';

let trial: RunningTrial;
let folders: MediaFolders;
let chosen: string;

beforeEach(() => {
  trial = runningTrial();
  const { running } = trial;
  const facts = { cacheFolder: join(running.profileFolder, 'cache'), videosFolder: '/home/ana/Vidéos' };
  // Must come before the folders are used: they look up the cache and video places in these facts.
  Object.assign(running.application, { facts });
  folders = createMediaFolders(running);
  chosen = join(running.profileFolder, 'chosen');
  mkdirSync(chosen);
});
afterEach(() => trial.close());

const choose = (retainRemoteMedia: boolean, karaokeNerdsCacheDirectory: string) =>
  trial.running.writeSettings({ ...trial.running.settings, retainRemoteMedia, karaokeNerdsCacheDirectory });

test('media lies where the host wants it, or goes with this run', async () => {
  expect(folders.videos()).toBe('/home/ana/Vidéos/Tarnwick Karaoke');
  expect(await folders.subscription('karafun')).toBe(join(trial.running.profileFolder, 'karafun-cache'));
  choose(true, chosen);
  expect(folders.videos()).toBe(chosen);
  expect(await folders.subscription('partytyme')).toBe(join(chosen, 'Provider Cache', 'partytyme'));

  // Not keeping media outweighs the chosen folder, even though that is still set.
  choose(false, chosen);
  expect(folders.hasTemporary).toBe(false);
  const temporary = folders.temporary();
  expect(await folders.subscription('karafun')).toBe(join(temporary, 'karafun'));
  writeFileSync(join(temporary, 'left'), '');
  // Another instance, which has made no temporary folder itself, still finds it: the place follows
  // from the cache and profile folders alone. The file inside shows that the removal takes the
  // contents along.
  await createMediaFolders(trial.running).removeTemporary();
  expect(existsSync(temporary)).toBe(false);
});

// The check looks at the shared parent of the services' folders. An existing folder keeps its wide
// mode, and a link is judged as a link, not as the folder it points to.
test.each([
  ['others may read', (folder: string) => void mkdirSync(folder, { mode: 0o755 })],
  ['lies elsewhere', (folder: string) => symlinkSync('/tmp', folder)],
])('songs of an account are kept in no folder that %s', async (_, make) => {
  choose(true, chosen);
  make(join(chosen, 'Provider Cache'));
  await expect(folders.subscription('karafun')).rejects.toThrow('Choose a private cache folder');
});
