/*
 * Runs `ManagedYtDlp` against three HTTPS servers on the loopback address, then looks at what they
 * were asked and what lies on the disk. The servers and their certificate last for the whole run,
 * while the home folder, the list of requests and the table of answers are new for each test. A
 * test changes the table or the options, and `managed` builds its tools from the first two
 * origins.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import type { ServerResponse } from 'node:http';
import { createServer, type Server } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { makeOwnCertificate, type OwnCertificate } from '../../../test/fixtures/own-certificate.ts';
import { fingerprintMedia } from '../media/fingerprint-media.ts';
import { ManagedYtDlp, type ManagedYtDlpOptions } from './managed-yt-dlp.ts';
import { pinnedYtDlp } from './pinned-yt-dlp.ts';

const BUILD = Buffer.from('#!/bin/sh\necho 2026.11.23\n'.padEnd(200_000, '#'));
/**
 * As long as `BUILD`, 200,000 bytes, so a comparison of sizes lets it pass and only the digest
 * tells them apart.
 */
const OTHER = Buffer.from(BUILD.toString().replace('echo', 'ECHO'));
/**
 * Channel, version and asset, as `pinnedYtDlp` joins them. When the pinned stable version changes,
 * this name and the path below must change with it.
 */
const FILE = 'stable-2026.11.23-yt-dlp_linux';
const RELEASE = '/yt-dlp/yt-dlp/releases/download/2026.11.23/yt-dlp_linux';
const NOT_PREPARED = 'Could not prepare the verified yt-dlp build. Check your connection and try again in Preferences.';

type Answer = (response: ServerResponse) => void;

let certificate: OwnCertificate;
const servers: Server[] = [];
/** The release service, the place of its files, and one that nobody has approved. */
let origins: readonly string[] = [];
/**
 * By server name and path, such as "files/build". A request without an entry gets a 404.
 */
let answers: Readonly<Record<string, Answer>> = {};
let asked: string[] = [];
let home = '';

beforeAll(async () => {
  certificate = makeOwnCertificate();
  // The setter replaces the whole list for this process, so the present certificates go in again
  // beside ours.
  setDefaultCACertificates([...getCACertificates(), certificate.cert.toString()]);
  for (const name of ['releases', 'files', 'foreign']) {
    const server = createServer(certificate, ({ url = '' }, response) => {
      asked.push(`${name}${url}`);
      const answer = answers[`${name}${url}`];
      if (answer) answer(response);
      else response.writeHead(404).end();
    });
    servers.push(server.listen(0, '127.0.0.1'));
    // Port 0 lets the system choose, and the port can be read only once the server listens.
    await once(server, 'listening');
  }
  origins = servers.map((server) => `https://127.0.0.1:${(server.address() as AddressInfo).port}`);
});
afterAll(() => {
  for (const server of servers) {
    server.close();
    // `close` takes no new connections but leaves the open ones to end by themselves.
    server.closeAllConnections();
  }
  certificate.remove();
});
beforeEach(() => {
  // The real path, because the tools hand back a path without links and the tests compare it with
  // this one.
  home = realpathSync(mkdtempSync(join(tmpdir(), 'tools-')));
  asked = [];
  // The good way: one redirect from the releases to the files, so a fetch makes two requests.
  answers = { [`releases${RELEASE}`]: moved(1), 'files/build': sent(BUILD) };
});
afterEach(() => rmSync(home, { recursive: true }));

const sent =
  (content: Buffer): Answer =>
  (response) =>
    response.end(content);
/**
 * `place` is an index into `origins`: 1 for the files, 2 for the foreign server. It is looked up
 * when the request comes, after the ports are known.
 */
const moved =
  (place: number, status = 302): Answer =>
  (response) =>
    response.writeHead(status, { location: `${origins[place]}/build` }).end();

/**
 * Call it once the servers listen, since it reads `origins`. The computer is fixed, so that `FILE`
 * is the right name wherever the tests run.
 */
function managed(change: Partial<ManagedYtDlpOptions> = {}): ManagedYtDlp {
  const sha256 = createHash('sha256').update(BUILD).digest('hex');
  const [origin = '', files = ''] = origins;
  const builds = { [FILE]: { bytes: BUILD.length, sha256 } };
  return new ManagedYtDlp({
    places: [join(home, 'profile', 'managed-tools')],
    build: (channel) => pinnedYtDlp(channel, { origin, assetOrigins: [files], builds }, 'linux x64'),
    check: fingerprintMedia,
    longestSilenceMs: 10_000,
    ...change,
  });
}

test('the proven build is fetched once for all who ask, and anew when somebody else could have changed it', async () => {
  const tools = managed();
  expect(await tools.status('stable')).toEqual({ version: '2026.11.23', ready: false });
  const [path, same] = await Promise.all([tools.prepare('stable'), tools.prepare('stable')]);
  expect([path, same]).toEqual([join(home, 'profile/managed-tools', FILE), path]);
  expect(readFileSync(path)).toEqual(BUILD);
  expect(statSync(path).mode & 0o777).toBe(0o700);
  // Finds the proven file in its place, so the two requests counted below are still those of the
  // first fetch.
  await tools.prepare('stable');
  expect(await tools.status('stable')).toEqual({ version: '2026.11.23', ready: true });
  expect(asked).toEqual([`releases${RELEASE}`, 'files/build']);

  // The bytes are still right: write access for the group is enough to make it unready.
  chmodSync(path, 0o770);
  expect(await tools.status('stable')).toMatchObject({ ready: false });
  await tools.prepare('stable');
  writeFileSync(path, OTHER);
  await tools.prepare('stable');
  expect(readFileSync(path)).toEqual(BUILD);
  // Three fetches of two requests: the first, one after the change of mode and one after the
  // change of content.
  expect(asked).toHaveLength(6);
  mkdirSync(join(home, 'profile/managed-tools/.qmr-download-killed'));
  tools.removeUnfinished();
  expect(readdirSync(join(home, 'profile/managed-tools'))).toEqual([FILE]);
});

// The failure sends the right bytes, so its status alone must refuse them. The last row sends 1000
// bytes and never ends, so the limit on silence has to stop it.
test.each<readonly [string, () => Readonly<Record<string, Answer>>]>([
  ['one byte more', () => ({ 'files/build': sent(Buffer.concat([BUILD, Buffer.from('!')])) })],
  ['one byte less', () => ({ 'files/build': sent(BUILD.subarray(1)) })],
  ['another digest', () => ({ 'files/build': sent(OTHER) })],
  ['a failure', () => ({ 'files/build': (response) => response.writeHead(503).end(BUILD) })],
  ['a second redirect', () => ({ 'files/build': moved(1) })],
  ['a redirect for good', () => ({ [`releases${RELEASE}`]: moved(1, 301) })],
  ['a foreign origin', () => ({ [`releases${RELEASE}`]: moved(2), 'foreign/build': sent(BUILD) })],
  ['silence', () => ({ 'files/build': (response) => void response.write(BUILD.subarray(0, 1000)) })],
])('%s is refused, and leaves nothing', async (_, changed) => {
  answers = { ...answers, ...changed() };
  await expect(managed({ longestSilenceMs: 1000 }).prepare('stable')).rejects.toThrow(NOT_PREPARED);
  // The folder itself stays, as `prepare` makes it before the download. The staging folder in it
  // must be gone.
  expect(readdirSync(join(home, 'profile/managed-tools'))).toEqual([]);
  expect(asked.filter((address) => address.startsWith('foreign'))).toEqual([]);
});

test('a slow line has the time that it needs, and quitting ends the download', async () => {
  // Eight parts of 25,000 bytes make up the 200,000. With 250 ms after each the download takes
  // about 2000 ms, longer than the 1500 ms of silence allowed below, though no single pause comes
  // near that.
  const parts = Array.from({ length: 8 }, (_, index) => BUILD.subarray(index * 25_000, (index + 1) * 25_000));
  const slowly: Answer = async (response) => {
    for (const part of parts) {
      response.write(part);
      await new Promise((resolve) => setTimeout(resolve, 250));
    }
    response.end();
  };
  answers = { ...answers, 'files/build': slowly };
  await managed({ longestSilenceMs: 1500 }).prepare('stable');
  // Otherwise the next `prepare` would find the proven build and fetch nothing.
  rmSync(join(home, 'profile'), { recursive: true });

  const tools = managed();
  const preparing = tools.prepare('stable');
  // Set up before the waiting below, so that the rejection has a handler when it comes.
  const refused = expect(preparing).rejects.toThrow(NOT_PREPARED);
  // Two requests were made by the first download. The fourth shows that the second one has reached
  // the file and is under way.
  await expect.poll(() => asked.length).toBe(4);
  await tools.shutdown();
  await refused;
  expect(readdirSync(join(home, 'profile/managed-tools'))).toEqual([]);
});

test('without anything to prove a build by none is fetched', async () => {
  // The first has no releases at all; the second has them, but they name only the stable build.
  for (const tools of [managed({ build: (channel) => pinnedYtDlp(channel, null, 'linux x64') }), managed()]) {
    expect(await tools.status('nightly')).toEqual({ version: null, ready: false });
    await expect(tools.prepare('nightly')).rejects.toThrow('Managed yt-dlp is unavailable');
  }
  expect(asked).toEqual([]);
});

test('a profile that others can change is left for a place that they can not', async () => {
  // Without the sticky bit, anyone could replace the folders in it, so all places below are
  // refused.
  chmodSync(home, 0o777);
  const shared = join(home, 'profile', 'managed-tools');
  await expect(managed().prepare('stable')).rejects.toThrow('protected from other users');
  const own = realpathSync(mkdtempSync(join(tmpdir(), 'own-')));
  try {
    // The second place lies under the same open folder and is passed over like the first.
    const path = await managed({ places: [shared, join(home, 'other', 'tools'), join(own, 'tools')] }).prepare(
      'stable',
    );
    expect(path).toBe(join(own, 'tools', FILE));
  } finally {
    rmSync(own, { recursive: true });
  }
});
