/*
 * Tests how names and tags get into the library, and how yt-dlp is fetched. The first test writes
 * songs straight into the store of a prepared profile, starts the application on it and works
 * through the preferences and the metadata dialog. The second starts a local HTTPS server that
 * offers a tiny file as yt-dlp, and points the application to it by a copied resources folder. The
 * profile must be filled before `start`, since the application opens the same database.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { appendFileSync, cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { makeVideo } from '../../src/main/library/video.fixture.ts';
import { pinnedYtDlp } from '../../src/main/programs/pinned-yt-dlp.ts';
import { Store } from '../../src/main/store/store.ts';
import { makeOwnCertificate } from '../fixtures/own-certificate.ts';
import { click } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

let home = '';
let app: StartedApp | null = null;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'melvane-names-'));
  prepareNight(join(home, 'profile'), { songs: [], requests: [], settings: { hostHandle: 'ana' } });
});
afterEach(async () => {
  await app?.kill();
  app = null;
  rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

/** Several dialogs on a busy computer. */
const patiently = { timeout: 180_000 };

async function start(environment: Readonly<Record<string, string>>): Promise<Page> {
  app = await startApp({ profile: join(home, 'profile'), screens: [{ width: 1440, height: 900 }], environment });
  await app.host.waitForSelector('main h2');
  return app.host;
}

async function findPreference(host: Page, words: string): Promise<void> {
  await host.locator('[aria-label="Preferences"]').click();
  // Typing goes to whatever has the focus, so the letters would be lost before the search field
  // has it.
  await host.waitForSelector('dialog [type=search]:focus');
  await host.keyboard.type(words);
}

const line = (host: Page, text: string) => host.waitForSelector(`dialog ::-p-text(${text})`, patiently);
const closed = (host: Page) => host.waitForFunction(() => !document.querySelector('dialog'));

/** Songs that only have names, and one whose file is there and has tags. */
function fillLibrary(songs: number): string {
  const tagged = join(home, 'SBN-0 - Ida Pell - Fog.mp4');
  makeVideo(tagged, 'red', { title: 'Fog (Karaoke)', artist: 'Ida Pell & Friends' });
  // Song 0 alone has a real file, and so a fingerprint that can be checked against it. The others
  // hash their index, which keeps the fingerprints distinct without any file.
  const media = Array.from({ length: songs }, (_, index) => ({
    id: `song-${index}`,
    path: index === 0 ? tagged : join(home, `SBN-${index} - Velda Quince - Bus ${index}.mp4`),
    fingerprint: createHash('sha256')
      .update(index === 0 ? readFileSync(tagged) : `${index}`)
      .digest('hex'),
  }));
  // `beforeEach` has saved a show here already; if there is none to load, the test fails at once.
  // Only the versions are replaced, and the store is closed before the application opens the file.
  const store = new Store(join(home, 'profile/show.sqlite'));
  const show = store.load() ?? expect.fail();
  // No title or artist agrees with the file name, so each song has a change to preview: song 7 is
  // 'Track 7' here, but its file name gives 'Bus 7' by Velda Quince.
  const versions = media.map(({ id }, index) => ({
    id,
    title: `Track ${index}`,
    artist: '',
    rating: 'clean' as const,
  }));
  store.save({ ...show, versions }, media);
  store.close();
  return tagged;
}

test('a badly named library is put right in one go, but for the song that somebody edited meanwhile', async () => {
  const tagged = fillLibrary(450);
  const host = await start({});
  await findPreference(host, 'filename templates');
  const templates = await host.waitForSelector(
    'dialog ::-p-aria([role="textbox"][name="Filename and folder templates (1-per-line)"])',
  );
  await templates?.type('{DJ Code} - {Artist} - {Title}');
  await click(host, 'Preview filename metadata changes', 'button');
  await line(host, '450 matched · 450 with changes');
  await click(host, 'Select changed songs', 'button');
  // The templates are typed but not yet saved, so the songs can be selected but not applied. Hence
  // the saving, and the second preview below.
  await host.waitForSelector('::-p-aria([name="Apply 450 selected"])[aria-disabled]');
  await click(host, 'Save preferences', 'button');
  await closed(host);

  await findPreference(host, 'filename templates');
  await click(host, 'Preview filename metadata changes', 'button');
  await click(host, 'Select changed songs', 'button');
  // Falls between preview and applying: 450 are selected, song 7 no longer is what the preview
  // saw, so 449 are updated and the edit by hand stays.
  await host.evaluate(() =>
    qmr.command({ type: 'editVersion', id: 'song-7', title: 'By hand', artist: 'Mo', isDuet: true }),
  );
  await click(host, 'Apply 450 selected', 'button');
  await line(host, '449 songs updated. 1 could not be applied. Preview again before retrying.');
  await click(host, 'Close preferences', 'button');
  await closed(host);
  const { versions } = await host.evaluate(() => qmr.getState());
  expect([0, 7, 449].map((index) => versions[index])).toMatchObject([
    { title: 'Fog', artist: 'Ida Pell', djCode: 'SBN-0' },
    { title: 'By hand', artist: 'Mo' },
    { title: 'Bus 449', artist: 'Velda Quince', djCode: 'SBN-449' },
  ]);

  const readTags = async () => {
    await host.locator('nav input[type=search]').fill('fog');
    await host.locator('[aria-label=Songs] [role=option]').click({ button: 'right' });
    await click(host, 'Edit Metadata', 'menuitem');
    await click(host, 'Read Embedded Tags', 'button');
  };
  await readTags();
  // Just the title is taken over. The artist must stay 'Ida Pell' from the file name, although the
  // tag says 'Ida Pell & Friends'.
  await click(host, 'Use Tagged Title', 'button');
  await click(host, 'Save details', 'button');
  await closed(host);
  expect((await host.evaluate(() => qmr.getState())).versions[0]).toMatchObject({
    title: 'Fog (Karaoke)',
    artist: 'Ida Pell',
  });
  // One more byte gives the file another hash than the fingerprint in the store, so its tags must
  // not be offered as those of the imported recording.
  appendFileSync(tagged, ' ');
  await readTags();
  await line(host, 'The source differs from the imported recording.');
});

const CONTENT = Buffer.from('#!/bin/sh\n');
const PROOF = { bytes: CONTENT.length, sha256: createHash('sha256').update(CONTENT).digest('hex') };
/**
 * The same bytes serve as the build for each system, so one length and one hash prove whichever of
 * them this computer asks for.
 */
const builds = Object.fromEntries(
  ['yt-dlp.exe', 'yt-dlp_macos', 'yt-dlp_linux'].map((asset) => [`stable-2026.11.23-${asset}`, PROOF]),
);
/** For this computer; null: there is none. */
const build = pinnedYtDlp('stable', { origin: '', assetOrigins: [], builds });

test.runIf(build)('yt-dlp is fetched when the host wants it, and proven', async () => {
  const certificate = makeOwnCertificate();
  const server = createServer(certificate, ({ url }, response) => {
    if (url === build?.address) response.end(CONTENT);
    else response.writeHead(404).end();
  }).listen(0, '127.0.0.1');
  try {
    // Port 0 lets the system choose a free port, which can be read only once the server listens.
    await once(server, 'listening');
    const origin = `https://127.0.0.1:${(server.address() as AddressInfo).port}`;
    // A copy, so that deployment.json can be written without touching the assets of the
    // repository.
    cpSync(resolve(import.meta.dirname, '../../assets'), join(home, 'resources'), { recursive: true });
    writeFileSync(
      join(home, 'resources/deployment.json'),
      JSON.stringify({ ytDlp: { origin, assetOrigins: [], builds } }),
    );
    const host = await start({
      MELVANE_RESOURCES: join(home, 'resources'),
      NODE_EXTRA_CA_CERTS: certificate.path,
    });
    await findPreference(host, 'yt-dlp');
    await line(host, 'downloads on first use');
    await click(host, 'Prepare yt-dlp', 'button');
    await line(host, 'yt-dlp is ready.');
    await line(host, `${build?.version} ready`);
    expect(readFileSync(join(home, 'profile/managed-tools', build?.file ?? ''))).toEqual(CONTENT);
  } finally {
    server.close();
    // `close` takes no new connections but waits for those in use; this ends them too.
    server.closeAllConnections();
    certificate.remove();
  }
});
