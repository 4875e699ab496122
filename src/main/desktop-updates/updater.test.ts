/*
 * Runs the updater against a release server from the fixtures, with a fresh temporary folder for
 * each test. The server starts once and has the release published again before each test; a test
 * then replaces its answer for the manifest or for the file. What counts is the error code that
 * comes out and what stays in the cache folder.
 */
import { randomBytes } from 'node:crypto';
import {
  chmodSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type Answer, type ReleaseServer, startReleaseServer } from '../../../test/fixtures/release-server.ts';
import { isNewer, isReleaseVersion } from './release.ts';
import { createDesktopUpdater, type DesktopUpdate, type Updater } from './updater.ts';

const content = randomBytes(300_000);
/**
 * As text, "1.10.0" sorts before "1.9.7", the version that runs here, so the update is found only
 * if versions are compared number by number.
 */
const release = { version: '1.10.0', kind: 'appimage', file: 'Melvane-1.10.0.AppImage', content };
/**
 * Nothing aborts this signal, so a cancelled call in these tests was ended by the updater itself.
 */
const { signal } = new AbortController();

let server: ReleaseServer;
let folder = '';
beforeAll(async () => {
  server = await startReleaseServer(null);
});
afterAll(() => server.close());
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'melvane-updates-'));
  server.publish(release);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

const cache = () => join(folder, 'cache');
/**
 * The folder may not exist before the first download; that counts as empty.
 */
const cached = () => (existsSync(cache()) ? readdirSync(cache()) : []);
/**
 * In mode `notify` a check stops at `available` and the test downloads by itself; in mode
 * `install` the check downloads too.
 */
const createUpdater = (mode: 'notify' | 'install' | 'off' = 'notify') =>
  createDesktopUpdater({
    product: 'melvane',
    runningVersion: '1.9.7',
    cacheFolder: cache(),
    mode,
    kind: 'appimage',
    platform: process.platform,
    arch: process.arch,
    releaseOrigin: server.origin,
    releaseKey: server.key,
  });
/**
 * Gives back the very object that `check` issued, since the updater refuses an equal copy.
 */
async function findUpdate(updater: Updater): Promise<DesktopUpdate> {
  const { update } = await updater.check(true, signal);
  if (!update) throw new Error('There is no update.');
  return update;
}

test('a newer release is found, downloaded once, and checked again before it is used', async () => {
  const updater = createUpdater();
  const update = await findUpdate(updater);
  expect(update).toMatchObject({ version: '1.10.0', artifact: { file: release.file } });
  const path = await updater.download(update, signal);
  expect(readFileSync(path)).toEqual(content);
  expect(statSync(path).mode & 0o777).toBe(0o600);
  // A second updater on the same cache folder makes one request more, for the manifest; the file
  // is taken from the cache.
  const asked = server.asked.length;
  expect(await createUpdater('install').check(false, signal)).toMatchObject({ status: 'downloaded' });
  expect(server.asked.length).toBe(asked + 1);

  // The length stays the same, so the size can't give the change away.
  writeFileSync(path, randomBytes(content.length));
  await expect(updater.prepareInstall(update, signal)).rejects.toMatchObject({ code: 'artifact' });
  // A copy has the same fields but was never issued, so it fails before the cache is looked at.
  await expect(updater.download({ ...update }, signal)).rejects.toMatchObject({ code: 'manifest' });
  // The cached file was written with mode 0600; one that others may read is refused rather than
  // fetched again.
  chmodSync(path, 0o644);
  await expect(updater.download(update, signal)).rejects.toMatchObject({ code: 'cache' });
});

test('what a killed download has left goes at the next start', async () => {
  const updater = createUpdater();
  await updater.download(await findUpdate(updater), signal);
  writeFileSync(join(cache(), '.qmr-download-6f0cdd4e-2b0b-4c57-9f2f-3a3c7b1f6f10.part'), 'unfinished');
  // Creating an updater is enough to start the clean-up. Nothing returned tells when it is done,
  // hence the polling.
  createUpdater();
  await expect.poll(cached).toEqual([expect.stringMatching(/^[0-9a-f]{24}-Melvane-1\.10\.0\.AppImage$/)]);
});

const artifact = {
  platform: process.platform,
  arch: process.arch,
  kind: 'appimage',
  file: 'Melvane.AppImage',
  bytes: 5,
  sha256: '0'.repeat(64),
};
const payload = { format: 1, product: 'melvane', version: '1.10.0', artifacts: [artifact] };
type Envelope = Record<string, string>;
/**
 * The first character carries the top six bits of the first byte, so another letter there changes
 * the decoded bytes while the text stays valid and equally long: "Qm" becomes "Am", "Am" becomes
 * "Bm".
 */
const flip = (text = '') => `${text.startsWith('A') ? 'B' : 'A'}${text.slice(1)}`;

// The second column is the payload, the third alters the envelope made from it. Rows with `same`
// leave the envelope alone, so there the payload's own content is the reason for the refusal. The
// row with too much pads the JSON to 65,537 characters, one more than the updater reads.
test.each<[string, unknown, (envelope: Envelope) => unknown]>([
  ['a changed payload', payload, (envelope) => ({ ...envelope, payload: flip(envelope.payload) })],
  ['a changed signature', payload, (envelope) => ({ ...envelope, signature: flip(envelope.signature) })],
  ['padding', payload, (envelope) => ({ ...envelope, signature: `${envelope.signature}==` })],
  [
    'bits that nothing means',
    payload,
    ({ signature = '', ...rest }) => ({ ...rest, signature: otherLastBits(signature) }),
  ],
  ['a third member', payload, (envelope) => ({ ...envelope, note: '' })],
  ['no JSON', payload, () => '{'],
  ['too much', payload, (envelope) => JSON.stringify(envelope).padEnd(64 * 1024 + 1)],
  ['another product', { ...payload, product: 'brenlow' }, (same) => same],
  ['another format', { ...payload, format: 2 }, (same) => same],
  ['no artifacts', { ...payload, artifacts: [] }, (same) => same],
  ['the same build twice', { ...payload, artifacts: [artifact, { ...artifact, file: 'b.appimage' }] }, (same) => same],
  ['a path', { ...payload, artifacts: [{ ...artifact, file: '../Melvane.AppImage' }] }, (same) => same],
  ['a kind under another name', { ...payload, artifacts: [{ ...artifact, file: 'melvane.deb' }] }, (same) => same],
])('a manifest with %s is refused', async (_, given, change) => {
  server.answerManifest(given, change);
  await expect(createUpdater().check(true, signal)).rejects.toMatchObject({ code: 'manifest' });
});

/** 64 bytes end with four bits that the decoder ignores. */
function otherLastBits(text: string): string {
  const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_';
  // 64 bytes are 512 bits: 85 characters hold 510 of them and the 86th the last two. It is
  // therefore A, Q, g or w, and its successor B, R, h or x decodes to the same bytes, so only a
  // strict reader notices.
  return `${text.slice(0, -1)}${alphabet[alphabet.indexOf(text.slice(-1)) + 1]}`;
}

/**
 * A copy, because `content` itself must stay what the release promises.
 */
const changed = Buffer.from(content);
changed[1000] = (changed[1000] ?? 0) ^ 1;
// The code is `artifact` where a complete answer holds the wrong bytes, and `unavailable` where
// the server gives no complete answer. The shorter file lacks one byte, the longer one has 600,000
// instead of 300,000.
test.each<[string, string, Answer]>([
  ['one changed bit', 'artifact', (response) => response.end(changed)],
  [
    'a compressed file',
    'artifact',
    (response) => response.setHeader('content-encoding', 'gzip').end(gzipSync(content)),
  ],
  ['a shorter file', 'artifact', (response) => response.end(content.subarray(1))],
  ['a longer file', 'artifact', (response) => response.write(Buffer.concat([content, content])) && response.end()],
  ['a redirect', 'unavailable', (response) => response.writeHead(302, { location: '/melvane/other' }).end()],
  [
    'an end in the middle',
    'unavailable',
    (response) =>
      response
        .writeHead(200, { 'content-length': content.length })
        .write(content.subarray(1), () => response.destroy()),
  ],
])('%s leaves nothing behind', async (_, code, answer) => {
  const updater = createUpdater();
  const update = await findUpdate(updater);
  server.answerFile(answer);
  await expect(updater.download(update, signal)).rejects.toMatchObject({ code });
  expect(cached()).toEqual([]);
});

test('another mode ends the download of an automatic check, and leaves nothing of it', async () => {
  const updater = createUpdater('install');
  const begun = Promise.withResolvers<void>();
  // Sends 1,000 of the 300,000 promised bytes and never ends, so the check can't finish by itself.
  // `begun` holds the change of mode back until the transfer is under way.
  server.answerFile((response) => {
    response.writeHead(200, { 'content-length': content.length }).write(content.subarray(0, 1000));
    begun.resolve();
  });
  const check = updater.check(false, signal);
  await begun.promise;
  updater.setMode('notify');
  await expect(check).rejects.toMatchObject({ code: 'cancelled' });
  expect(cached()).toEqual([]);
});

test.runIf(process.platform === 'linux')('the running AppImage is replaced only where nobody else could', async () => {
  const appImage = join(folder, 'Melvane.AppImage');
  writeFileSync(appImage, 'old', { mode: 0o755 });
  // The updater compares the given path with this variable to know the running AppImage.
  vi.stubEnv('APPIMAGE', appImage);
  const updater = createUpdater();
  const update = await findUpdate(updater);
  await updater.download(update, signal);
  const replace = (path: string) => updater.applyAppImageUpdate(update, path, signal);

  await expect(replace(join(folder, 'Other.AppImage'))).rejects.toMatchObject({ code: 'installation' });
  // With a folder that its group may write to, somebody else could swap the file, so the old one
  // has to stay.
  chmodSync(folder, 0o770);
  await expect(replace(appImage)).rejects.toMatchObject({ code: 'installation' });
  expect(readFileSync(appImage, 'utf8')).toBe('old');

  chmodSync(folder, 0o700);
  await replace(appImage);
  expect(readFileSync(appImage)).toEqual(content);
  // The new file takes over the mode of the old one; with the 0600 of the cached copy it couldn't
  // be started.
  expect(statSync(appImage).mode & 0o777).toBe(0o755);
  expect(readdirSync(folder).sort()).toEqual(['Melvane.AppImage', 'cache']);
});

// The first part that differs decides: 2.0.0 is newer than 1.9.9 although its other parts are
// smaller.
test.each([
  ['1.10.0', '1.9.7', true],
  ['1.9.7', '1.9.7', false],
  ['1.9.9', '2.0.0', false],
  ['2.0.0', '1.9.9', true],
])('%s beside %s', (version, running, newer) => {
  expect(isNewer(version, running)).toBe(newer);
});

// Refused are too few or too many parts, a leading zero, white space at either end, a part of ten
// digits and a sign.
test.each(['1.2', '1.2.3.4', '01.2.3', ' 1.2.3', '1.2.3\n', '1.2.1234567890', '1.2.-3'])('%j is no version', (text) => {
  expect(isReleaseVersion(text)).toBe(false);
});
