import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, test as anyTest, beforeEach, expect } from 'vitest';
import { answerAsKaraFun, type KaraFunStandIn } from '../../../../test/service/karafun.ts';
import { type Service, startService } from '../../../../test/service/service.ts';
import { makeKit, oggPage } from '../../../catalog/karafun/kit.fixture.ts';
import type { OutsideAnswer, OutsidePage } from '../../../platform/outside-page.ts';
import { createSignal } from '../../../platform/signal.ts';
import { createSongPreparation } from '../../preparation/song-preparation.ts';
import { unconnectedSongs } from '../../preparation/unconnected-songs.fixture.ts';
import { type RunningTrial, runningTrial } from '../../running.fixture.ts';
import { secretsInMemory } from '../secrets.fixture.ts';
import { VaultKey } from '../vault-key.ts';
import { KaraFun } from './karafun.ts';

/** Recordings lie at the usual port, which only root may serve. */
const test = anyTest.runIf(process.getuid?.() === 0);

const kit = (seconds: number) =>
  makeKit([
    [1, Buffer.from(`<karaoke duration="${seconds}"/>`)],
    [2, oggPage('OpusHead')],
  ]);
const SONGS = [
  { id: '17', title: 'Seventeen Umbrellas', artist: 'The Unhurried Postmen', kit: kit(17) },
  { id: '18', title: 'Kettle Song', artist: 'Céline Marsh', kit: kit(18) },
];
const never = new AbortController().signal;

let service: Service;
let stand: KaraFunStandIn;
let trial: RunningTrial;
let secrets: ReturnType<typeof secretsInMemory>;
let karaFun: KaraFun;
/** What the host does in the window that opens. */
let atWindow: 'signs in' | 'closes it';

/** KaraFun's page as the platform shows it, when the host has signed in there. */
async function openOutsidePage(): Promise<OutsidePage> {
  const signals = {
    closed: createSignal<void>(console.error),
    ready: createSignal<string>(console.error),
    answered: createSignal<OutsideAnswer>(console.error),
    linkFollowed: createSignal<string>(console.error),
  };
  const address = `${service.origin}/session/open?client=12&login=ana`;
  return {
    async load() {
      if (atWindow === 'closes it') return signals.closed.emit();
      const body = async () => Buffer.from(await (await fetch(address)).arrayBuffer());
      signals.answered.emit({ method: 'GET', address, kind: 'Fetch', status: 200, sent: null, body });
    },
    async focus() {},
    hasFocus: async () => true,
    run: async () => null,
    close: async () => signals.closed.emit(),
    ...signals,
  };
}

/** As after a restart: only what lies on the disk is still known. */
function open(): KaraFun {
  const { running, services } = trial;
  karaFun = new KaraFun(running, services, new VaultKey(secrets));
  services.karaokeProviders = { ...services.karaokeProviders, karaFun };
  services.preparation = createSongPreparation(running, services, {
    youtube: unconnectedSongs(false),
    karafun: karaFun.songs,
    partytyme: unconnectedSongs(true),
  });
  return karaFun;
}

beforeEach(async () => {
  service = await startService({ names: [], port: 443 });
  stand = answerAsKaraFun(service, SONGS);
  trial = runningTrial();
  trial.parts.deployment = { karaFun: stand.places } as never;
  trial.parts.desktop = { openOutsidePage } as never;
  secrets = secretsInMemory();
  atWindow = 'signs in';
  open();
});
afterEach(async () => {
  await karaFun.shutdown();
  trial.close();
  await service[Symbol.asyncDispose]();
});

const asked = (path: string) => service.seen.filter((seen) => seen.path === path).length;

async function queue(songId: string): Promise<string> {
  const { searchId = '' } = await karaFun.search.search(`kv-${songId}`);
  const version = karaFun.search.version(searchId, songId, `song-${songId}`);
  if (!version) throw new Error('It was not found.');
  trial.running.perform({ type: 'addVersion', version }, 'host');
  trial.running.perform({ type: 'request', requestId: `r-${songId}`, singerId: null, versionId: version.id }, 'host');
  trial.services.preparation.followQueue();
  await karaFun.songs.idle();
  return version.id;
}

test('a sign-in comes back after a restart without a window, and never stands on the disk', async () => {
  await karaFun.signIn();
  expect(karaFun.account.status).toMatchObject({ state: 'connected', persistence: 'os-protected', message: null });
  const scope = karaFun.account.signIn?.accountScope;
  karaFun.account.close();
  await open().account.restore();
  expect(karaFun.account.signIn).toMatchObject({ accountScope: scope, clientId: '12' });
  expect(asked('/session/open')).toBe(1);
  const { profileFolder } = trial.running;
  expect(readFileSync(join(profileFolder, 'karafun-session.bin'), 'latin1')).not.toContain('session-1');

  stand.forgetSessions();
  karaFun.account.close();
  await open().account.restore();
  expect(karaFun.account.status).toMatchObject({
    state: 'expired',
    message: 'Your KaraFun session needs attention. Sign in again in Sources.',
  });
  await expect.poll(() => existsSync(join(profileFolder, 'karafun-session.bin'))).toBe(false);
});

test('what keeps the host from signing in has its sentence; a locked store and a dead line can be tried again', async () => {
  atWindow = 'closes it';
  await karaFun.signIn();
  expect(karaFun.account.status).toMatchObject({ state: 'disconnected', message: 'KaraFun sign-in was cancelled.' });
  atWindow = 'signs in';
  await karaFun.signIn();
  karaFun.account.close();
  secrets.isLocked = true;
  await open().account.restore();
  const locked = 'Secure storage is temporarily unavailable. Unlock it and retry your saved sign-in.';
  expect(karaFun.account.status).toMatchObject({ state: 'disconnected', message: locked, retrySavedSignIn: true });
  secrets.isLocked = false;
  service.trouble('/', { answer: 'cut' });
  await karaFun.account.restore();
  const away = 'Saved sign-in could not be checked. Check the connection and retry.';
  expect(karaFun.account.status).toMatchObject({ state: 'disconnected', message: away, retrySavedSignIn: true });
  service.trouble('/', null);
  await karaFun.account.restore();
  expect(karaFun.account.status.state).toBe('connected');
});

test('while the system asks for the password of its store, the host can quit', async () => {
  await karaFun.signIn();
  await queue('17');
  karaFun.account.close();
  const song = trial.running.state.versions.at(-1);
  if (!song) throw new Error('There is no song.');
  secrets.read = () => new Promise(() => {});
  void open().account.restore();
  karaFun.songs.prepare(song);
  await karaFun.shutdown();
});

test('a queued song is brought, stays for the next run, and plays only as long as the account holds', async () => {
  await karaFun.signIn();
  const { songs } = await karaFun.search.search('umbrella');
  expect(songs).toMatchObject([{ songId: '17', artist: 'The Unhurried Postmen', explicit: false }]);
  const id = await queue('17');
  const path = trial.running.store.media(id)?.path ?? '';
  expect(readFileSync(path).equals(kit(17))).toBe(true);
  expect(readdirSync(join(path, '..'))).toHaveLength(1);

  karaFun.account.close();
  await open().account.restore();
  const song = trial.running.state.versions.at(-1);
  if (!song) throw new Error('There is no song.');
  const right = await karaFun.songs.authorise(song, never);
  expect(right.recording).toMatchObject({ lyrics: { durationSeconds: 17 }, stems: [{ id: 2, role: 'other' }] });
  expect(asked('/kits/17.kit')).toBe(1);

  // Another recording has taken its place.
  stand.replace({ id: '17', title: 'Seventeen Umbrellas', artist: '', kit: kit(19) });
  await expect(karaFun.songs.authorise(song, never)).rejects.toThrow('The KaraFun recording changed');
  await karaFun.songs.idle();
  expect((await karaFun.songs.authorise(song, never)).recording?.lyrics.durationSeconds).toBe(19);

  await karaFun.account.disconnect();
  expect(right.ended.reason.message).toBe('The KaraFun account changed. Sign in and retry.');
  await expect(karaFun.songs.authorise(song, never)).rejects.toThrow('Connect your KaraFun account');
});

test('a paused song whose recording is gone comes again; one that waits for a sign-in says so', async () => {
  await karaFun.signIn();
  const id = await queue('17');
  const song = trial.running.state.versions.at(-1);
  if (!song) throw new Error('There is no song.');
  trial.running.perform({ type: 'stage' }, 'host');
  trial.running.perform({ type: 'start', generationId: 'g1' }, 'host');
  trial.running.perform({ type: 'pause' }, 'host');
  expect(() => karaFun.songs.prepare(song)).toThrow('Stop this performance first');
  // With the folder of the account, as a host does who needs the room.
  rmSync(dirname(trial.running.store.media(id)?.path ?? ''), { recursive: true });
  expect(karaFun.songs.prepare(song)).toMatch(/^Preparing/);
  await karaFun.songs.idle();
  expect(await karaFun.songs.authorise(song, never)).toMatchObject({ recording: { lyrics: { durationSeconds: 17 } } });

  await karaFun.account.disconnect();
  expect(karaFun.songs.progress(id).failure).toMatch(/^Sign in to KaraFun/);
});

test('a song that is refused ends no sign-in; a session that is over does', async () => {
  await karaFun.signIn();
  service.trouble('/song/request', { answer: { status: 401, type: '', content: '' } });
  expect(karaFun.songs.progress(await queue('18')).failure).toMatch(/^KaraFun could not be reached/);
  expect(karaFun.account.status.state).toBe('connected');
  service.trouble('/song/request', null);
  stand.forgetSessions();
  expect(await karaFun.search.search('kettle')).toMatchObject({ status: 'disconnected' });
  expect(karaFun.account.status.state).toBe('expired');
});

test.each([
  ['half', 'The KaraFun song was incomplete or could not be verified. Retry preparation.'],
  [
    { status: 404, type: '', content: '' },
    'KaraFun did not provide the song. Check the account and retry preparation.',
  ],
  [
    { status: 200, type: '', content: Buffer.alloc(kit(17).length) },
    'The KaraFun recording is incomplete or has an invalid container.',
  ],
] as const)('a kit that comes as %j leaves nothing behind but its sentence', async (answer, sentence) => {
  await karaFun.signIn();
  service.trouble('/kits/', { answer });
  const id = await queue('17');
  expect(karaFun.songs.progress(id).failure).toBe(sentence);
  expect(readdirSync(join(trial.running.profileFolder, 'karafun-cache'), { recursive: true })).toHaveLength(1);
  expect(trial.running.store.media(id)).toBeNull();
});
