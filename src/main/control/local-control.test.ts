/*
 * Tests the local control API from outside, through its port and its private discovery file, on a
 * trial host made anew for each test. Tests switch the API on by saving settings, as its start and
 * stop hang on the save, then ask it as a script would. Several then compare the answer with the
 * settings or the file on disk.
 */
import { chmodSync, existsSync, readFileSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type AskControl, controlClient } from '../../../test/fixtures/control-client.ts';
import { profileIdentity } from '../../control/discovery.ts';
import type { Settings } from '../../domain/settings/settings.ts';
import type { Application } from '../../platform/application.ts';
import type { Deployment } from '../deployment.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';

let trial: RunningTrial;
let file: string;
let opened: string[];

beforeEach(() => {
  trial = runningTrial();
  const { running, parts, services } = trial;
  file = join(running.profileFolder, 'control-api.json');
  opened = [];
  Object.assign(running.application as Partial<Application>, { facts: { version: '1.2.3' } });
  parts.deployment = { relayOrigin: null } as Partial<Deployment> as Deployment;
  services.localControl.open((action) => void opened.push(action));
});
afterEach(async () => {
  await trial.services.localControl.shutdown();
  trial.close();
});

const save = (settings: Partial<Settings>) => trial.running.changeSettings(() => settings);

/**
 * The save settles only when the server has started, so the private file is there once this
 * returns.
 */
async function switchOn(settings: Partial<Settings> = {}): Promise<AskControl> {
  await save({ localControlEnabled: true, ...settings });
  return controlClient(trial.running.profileFolder);
}

/**
 * Read from disk at each call, because a new start writes another token.
 */
const published = () => JSON.parse(readFileSync(file, 'utf8'));

test('only who could read the private file gets in, and no page of a browser', async () => {
  await switchOn();
  // The mask drops the bits for the file type and leaves the permissions.
  expect(statSync(file).mode & 0o777).toBe(0o600);
  const { port, token } = published();
  const host = `Host: 127.0.0.1:${port}`;
  const right = `Authorization: Bearer ${token}`;
  // A bare socket sends exactly these headers, including doubled or missing ones that an HTTP
  // client would put right. The server closes the connection after its answer, which ends `text`.
  // In `HTTP/1.1 200 OK` the places 9 to 11 hold the status.
  const ask = async (...headers: readonly string[]) => {
    const socket = connect(port, '127.0.0.1');
    socket.write(`${['GET /v1/state HTTP/1.1', ...headers].join('\r\n')}\r\n\r\n`);
    return (await text(socket)).slice(9, 12);
  };
  const answers = await Promise.all([
    ask(host, right),
    ask(host),
    ask(host, right.replace('Bearer', 'bearer')),
    ask(host, `Authorization: Bearer ${'x'.repeat(43)}`),
    ask(host, right, right),
    ask(host, host, right),
    ask(`Host: localhost:${port}`, right),
    ask(right),
    ask(host, right, 'Origin: null'),
    ask(host, right, 'Sec-Fetch-Site: none'),
  ]);
  // The checks for host and browser headers come before the one for the token: a doubled `Host`
  // gives 403, a doubled `Authorization` 401.
  expect(answers).toEqual(['200', '401', '401', '401', '401', '403', '403', '403', '403', '403']);
});

test.each([
  ['unknown', undefined, 404],
  ['constructor', undefined, 404],
  ['state?x=1', undefined, 400],
  ['queue/commands', undefined, 405],
  ['state', {}, 405],
  ['operations', ' '.repeat(2049), 413],
  ['operations', '{"operation":', 400],
  ['operations', { operation: 'playback.pause' }, 501],
  ['operations', { operation: 'playback.status' }, 200],
  ['queue/commands', {}, 501],
  ['room', undefined, 501],
  ['actions', { action: 'settings' }, 200],
])('%s with %j answers %i', async (path, body, status) => {
  // Queue and playback control stay off here, and the 501 rows for them rest on that.
  // `queue/commands` with `{}` gives 501 and not 400 because the switch is checked before the body
  // is parsed.
  const ask = await switchOn();
  expect((await ask(path, body)).status).toBe(status);
});

test('a command for the queue works once, for the show that the script has seen', async () => {
  const { running } = trial;
  const version = { id: 'song', title: 'Song', artist: 'Ana', rating: 'clean' } as const;
  running.perform({ type: 'addVersion', version }, 'host');
  const ask = await switchOn({ localQueueControlEnabled: true });
  // Read after the song was added, so the revision already counts it.
  const { showId, hostEpoch, revision } = (await ask('queue')).body.result;
  const envelope = {
    commandId: '0b5f5a3e-6f0c-4a52-9d52-3f1f6a1c9d10',
    showId,
    hostEpoch,
    expectedRevision: revision,
    command: { type: 'request', requestId: 'r', versionId: 'song', singerId: null },
  };
  const first = await ask('queue/commands', envelope);
  expect(first.body.result).toMatchObject({ ok: true });
  // The request itself has raised the revision, yet the same `commandId` gets the first result
  // again instead of a conflict.
  expect((await ask('queue/commands', envelope)).body).toEqual(first.body);
  expect((await ask('queue')).body.result.requests).toMatchObject([{ id: 'r', title: 'Song', singer: '' }]);
  // With a new id the same envelope is judged afresh, and its revision is now too old.
  const late = { ...envelope, commandId: '1b5f5a3e-6f0c-4a52-9d52-3f1f6a1c9d10' };
  expect((await ask('queue/commands', late)).body.result).toMatchObject({ ok: false, code: 'REVISION_CONFLICT' });
});

test('the library comes page by page, until it changes', async () => {
  const { running } = trial;
  // Added in reverse, so that the order a, b, c below can only come from sorting by title.
  for (const id of ['c', 'b', 'a']) {
    running.perform({ type: 'addVersion', version: { id, title: `Song ${id}`, artist: '', rating: 'clean' } }, 'host');
  }
  const ask = await switchOn();
  const first = (await ask('library?q=song&limit=2')).body.result;
  expect(first).toMatchObject({ count: 3, items: [{ id: 'a', source: 'local' }, { id: 'b' }] });
  const next = `library?q=song&limit=2&cursor=${first.nextCursor}`;
  // The first page covers places 0 and 1, so its cursor stands for 2. The next page would begin at
  // 4, beyond the count of 3, hence no further cursor.
  expect((await ask(next)).body.result).toMatchObject({ items: [{ id: 'c' }], nextCursor: null });
  // Hiding the source gives the library a new number. The cursor holds a digest that includes it
  // and no longer fits.
  await save({ sourceVisibility: { ...running.settings.sourceVisibility, local: false } });
  expect((await ask(next)).status).toBe(409);
  // Without a cursor an empty library is no error.
  expect((await ask('library')).body.result.count).toBe(0);
});

test('a source that a script shows is shown, also after the host’s own switch had hidden it', async () => {
  const { running } = trial;
  const ask = await switchOn({ youtubeSearchEnabled: false });
  const answer = await ask('settings', { action: 'toggle', key: 'sourceVisibility.youtube' });
  expect(answer.body.result).toEqual({ key: 'sourceVisibility.youtube', value: true, changed: true });
  // Showing the source has to turn the host's own switch on as well, or it would remain hidden.
  expect(running.settings.youtubeSearchEnabled).toBe(true);
  expect((await ask('settings', { action: 'set', key: 'layout', value: 'nowhere' })).status).toBe(400);
  expect((await ask('settings', { action: 'set', key: 'layout', value: 'library' })).body.result.value).toBe('library');
});

test('private paths stay here unless they are asked for', async () => {
  const ask = await switchOn({ ytDlpExecutable: '/home/ana/yt-dlp' });
  const { settings, redactedFields } = (await ask('settings')).body.result;
  // The emptied field is named in `redactedFields`, so a script can tell a withheld path from one
  // that isn't set.
  expect([settings.ytDlpExecutable, redactedFields]).toEqual(['', ['ytDlpExecutable']]);
  const whole = (await ask('settings?includePrivatePaths=true')).body.result;
  expect(whole.settings.ytDlpExecutable).toBe('/home/ana/yt-dlp');
});

test('what a killed host has left is replaced, whoever has its process id now and wherever the folder was then', async () => {
  await switchOn();
  // Kept while the host runs, since switching off removes the file.
  const left = published();
  await save({ localControlEnabled: false });
  expect(existsSync(file)).toBe(false);
  const profileDirectory = '/home/ana/before-the-move';
  // The parent process is alive but isn't this host, so a living process id alone must not protect
  // the old file. The profile id is computed from the old folder, which keeps the record
  // consistent in itself.
  const moved = { ...left, pid: process.ppid, profileDirectory, profileId: profileIdentity(profileDirectory) };
  writeFileSync(file, JSON.stringify(moved), { mode: 0o600 });
  const ask = await switchOn();
  expect((await ask('capabilities')).body.result.applicationVersion).toBe('1.2.3');
  expect(published()).toMatchObject({ profileDirectory: left.profileDirectory });
  expect(published().token).not.toBe(left.token);
});

test('a file that somebody has changed meanwhile stays, and keeps nobody from switching it off', async () => {
  await switchOn();
  // With wider permissions the file no longer counts as the host's own: it is neither removed on
  // stopping nor replaced at the next start. The failed removal is only reported, so switching off
  // still succeeds.
  chmodSync(file, 0o644);
  await save({ localControlEnabled: false });
  expect(existsSync(file)).toBe(true);
  await expect(save({ localControlEnabled: true })).rejects.toThrow('could not start');
});

test('where it can’t start, only the save fails that is about it', async () => {
  const { running, services, told } = trial;
  // A link in the place of the file makes publishing fail, and the start with it.
  symlinkSync('elsewhere', file);
  await expect(save({ localControlEnabled: true })).rejects.toThrow('The local API could not start.');
  // The setting stays on although the start failed; `status` tells the two apart.
  expect(services.localControl.status).toMatchObject({ enabled: true, status: 'failed' });
  await save({ melvaneName: 'The Lanterns' });
  // An empty save hears of the failure again, unlike the one before it with a new name.
  await expect(save({})).rejects.toThrow('could not start');
  running.writeSettings({ ...running.settings, hostSetupPending: true, localControlEnabled: false });
  // Finishing the setup must not fail because of the API: this save resolves, and the failure
  // arrives as a notice instead.
  await save({ hostSetupPending: false, localControlEnabled: true });
  await expect.poll(() => told.find(({ channel }) => channel === 'host:show-notice')).toBeDefined();
  await save({ localControlEnabled: false });
  expect(services.localControl.status).toEqual({ enabled: false, status: 'disabled' });
});

test('it can be switched off while the change of a script waits behind that', async () => {
  const { running } = trial;
  const ask = await switchOn();
  const { promise: goOn, resolve } = Promise.withResolvers<void>();
  // Holds the queue of settings updates until `resolve`, so the two saves below line up behind it
  // in this order.
  void running.settingsUpdates.run(() => goOn);
  const switchedOff = save({ localControlEnabled: false });
  const change = ask('settings', { action: 'set', key: 'melvaneName', value: 'Too late' });
  // The expectation is attached at once, so that the rejection finds a handler whenever it comes.
  // Stopping cuts the connection, so the client gets no reply at all.
  const lost = expect(change).rejects.toThrow();
  // Still answers, as the switching off is itself waiting in the queue.
  await expect.poll(() => ask('capabilities').then(({ status }) => status)).toBe(200);
  resolve();
  // If stopping waited for work in progress, it would wait for the change, which waits behind it
  // in the queue, and neither would end.
  await Promise.all([switchedOff, lost]);
  expect(existsSync(file)).toBe(false);
  expect(running.settings.melvaneName).not.toBe('Too late');
});
