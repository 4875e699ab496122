/*
 * Takes a host through a whole evening with Party Tyme, against a local service that answers in
 * its place with one song and a generated video. He signs in with a login file, searches, queues
 * and prepares the song, and plays it until it moves on the singer display. Signing out in
 * mid-song must then take the player away and make the next Play fail with a reason.
 */
import { mkdtempDisposableSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { answerAsPartyTyme } from '../service/party-tyme.ts';
import { startService } from '../service/service.ts';
import { click, findAndQueue, keyboard } from './hands.ts';
import { makeSong } from './karaoke-night.ts';
import { startSubscribed } from './subscribed-host.ts';

test('a host signs in to Party Tyme with a file, and sings its songs until he signs out', async () => {
  const folder = mkdtempDisposableSync(join(tmpdir(), 'melvane-party-'));
  // Vitest runs these hooks in reverse order, so the folder, registered first, goes after whatever
  // later calls register.
  onTestFinished(folder.remove);
  await using service = await startService({ names: [], port: 0 });
  const video = join(folder.path, 'video.mp4');
  makeSong(video, { id: 'party', seconds: 60 });
  const songs = [{ id: '17', name: 'Seventeen Umbrellas', artist: 'The Unhurried Postmen' }];
  const { login, places } = answerAsPartyTyme(service, songs, readFileSync(video));
  const { host, display } = await startSubscribed(folder.path, { service, login, deployment: { partyTyme: places } });

  await click(host, 'Sources', 'button');
  await click(host, 'Connect Party Tyme…', 'button');
  await keyboard.chooseFile(host, 'login.txt', 'Choose');
  await host.waitForSelector('[aria-label="Party Tyme"] ::-p-text(Signed In · Premium)');
  await host.waitForSelector('[aria-label="Party Tyme"] ::-p-text(Sign-in lasts until the app closes)');

  await click(host, 'Search library', 'searchbox');
  // The word is in neither the name nor the artist, so nothing may match; "umbrella" below is part
  // of the name.
  await host.keyboard.type('parasol');
  await host.waitForSelector('[role=status] ::-p-text(No Party Tyme matches)');
  await findAndQueue(host, 'umbrella', 'Seventeen Umbrellas', 'Юрій');

  await host.locator('[aria-label=Songs] [role=option]').click({ button: 'right', offset: { x: 10, y: 10 } });
  await click(host, 'Prepare Song / Retry', 'menuitem');
  await host.waitForSelector('::-p-text(Preparing the Party Tyme video.)');

  // Play is refused while the video is being prepared. The poll ends with the first success, so it
  // never toggles the song back to paused.
  await expect.poll(() => host.evaluate(() => qmr.playPause()), { timeout: 120_000 }).toEqual({ ok: true });
  const screen = await display();
  await screen.waitForFunction(() => Number(document.querySelector('video')?.currentTime) > 0.5);
  await host.evaluate(() => qmr.partyTyme.signOut());
  await screen.waitForFunction(() => document.querySelector('video') === null);
  expect(await host.evaluate(() => qmr.playPause())).toEqual({
    ok: false,
    error: 'Sign in to Party Tyme in Sources before playing this recording.',
  });
});
