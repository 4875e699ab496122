import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { answerAsPartyTyme, type PartyTymeService } from '../../../../test/service/party-tyme.ts';
import { type Service, startService } from '../../../../test/service/service.ts';
import { createSongPreparation } from '../../preparation/song-preparation.ts';
import { unconnectedSongs } from '../../preparation/unconnected-songs.fixture.ts';
import { type RunningTrial, runningTrial } from '../../running.fixture.ts';
import { secretsInMemory } from '../secrets.fixture.ts';
import { VaultKey } from '../vault-key.ts';
import { PartyTyme } from './party-tyme.ts';

const SONGS = [
  { id: '17', name: 'Seventeen Umbrellas', artist: 'The Unhurried Postmen' },
  { id: '18', name: 'Kettle Song', artist: 'Céline Marsh' },
];
const VIDEO = Buffer.concat([Buffer.from('\0\0\0\x20ftypisom'), Buffer.alloc(100_000, 7)]);

let service: Service;
let party: PartyTymeService;
let trial: RunningTrial;
let secrets: ReturnType<typeof secretsInMemory>;
let partyTyme: PartyTyme;

/** As after a restart: only what lies on the disk is still known. */
function open(): PartyTyme {
  const { running, services } = trial;
  const check = async (path: string) => ({
    fingerprint: (await import('node:crypto')).hash('sha256', readFileSync(path)),
  });
  partyTyme = new PartyTyme(running, services, check as never, new VaultKey(secrets));
  services.karaokeProviders = { ...services.karaokeProviders, partyTyme };
  services.preparation = createSongPreparation(running, services, {
    youtube: unconnectedSongs(false),
    karafun: unconnectedSongs(true),
    partytyme: partyTyme.songs,
  });
  return partyTyme;
}

beforeEach(async () => {
  service = await startService({ names: [], port: 0 });
  party = answerAsPartyTyme(service, SONGS, VIDEO);
  trial = runningTrial();
  trial.parts.deployment = { partyTyme: party.places } as never;
  secrets = secretsInMemory();
  open();
});
afterEach(async () => {
  await partyTyme.shutdown();
  trial.close();
  await service[Symbol.asyncDispose]();
});

const asked = (path: string) => service.seen.filter((seen) => seen.path === path).length;
const state = () => partyTyme.account.status.state;
const never = new AbortController().signal;

async function queue(videoId: string): Promise<string> {
  const { searchId = '' } = await partyTyme.search.search('umbrella');
  const version = partyTyme.search.version(searchId, videoId, `song-${videoId}`);
  if (!version) throw new Error('It was not found.');
  trial.running.perform({ type: 'addVersion', version }, 'host');
  trial.running.perform({ type: 'request', requestId: `r-${videoId}`, singerId: null, versionId: version.id }, 'host');
  return version.id;
}

test('a sign-in comes back after a restart, by its session or by its password, and never stands on the disk', async () => {
  await partyTyme.account.connect(party.login);
  expect(partyTyme.account.status).toMatchObject({ state: 'connected', premium: true, persistence: 'os-protected' });
  const scope = partyTyme.account.signIn?.accountScope;
  for (const forget of [() => {}, party.forgetSessions]) {
    partyTyme.account.close();
    forget();
    await open().account.restore();
    expect(partyTyme.account.signIn).toMatchObject({ accountScope: scope, isPremium: true });
  }
  const { profileFolder } = trial.running;
  for (const name of readdirSync(profileFolder).filter((file) => file.endsWith('.bin'))) {
    expect(readFileSync(join(profileFolder, name), 'latin1')).not.toMatch(/ana|pa ss|session-/);
  }
  await partyTyme.account.disconnect();
  expect(readdirSync(profileFolder).filter((file) => file.endsWith('.bin'))).toEqual([]);
  await open().account.restore();
  expect(partyTyme.account.status).toMatchObject({ state: 'disconnected', message: null, retrySavedSignIn: false });
});

test('what keeps the host from signing in has its sentence; a locked store and a dead line can be tried again', async () => {
  await partyTyme.account.connect({ ...party.login, password: 'wrong' });
  expect(partyTyme.account.status).toMatchObject({
    state: 'disconnected',
    message: expect.stringMatching(/^Party Tyme did not accept/),
    retrySavedSignIn: false,
  });
  await partyTyme.account.connect(party.login);
  partyTyme.account.close();
  secrets.isLocked = true;
  await open().account.restore();
  const locked = expect.stringMatching(/^Saved Party Tyme sign-in could not be opened\./);
  expect(partyTyme.account.status).toMatchObject({ state: 'disconnected', message: locked, retrySavedSignIn: true });
  secrets.isLocked = false;
  service.trouble('/', { answer: 'cut' });
  await partyTyme.account.restore();
  const away = expect.stringMatching(/^Party Tyme could not be reached\./);
  expect(partyTyme.account.status).toMatchObject({ state: 'disconnected', message: away, retrySavedSignIn: true });
  service.trouble('/', null);
  await partyTyme.account.restore();
  expect(state()).toBe('connected');
});

test('a queued song is brought, stays for the next run, and plays only as long as the account holds', async () => {
  await partyTyme.account.connect(party.login);
  const id = await queue('17');
  trial.services.preparation.followQueue();
  await partyTyme.songs.idle();
  const path = trial.running.store.media(id)?.path ?? '';
  expect(readFileSync(path).equals(VIDEO)).toBe(true);
  expect(readdirSync(join(path, '..')).sort()).toEqual(['17.mp4', '17.mp4.json']);

  partyTyme.account.close();
  await open().account.restore();
  const song = trial.running.state.versions.at(-1);
  if (!song) throw new Error('There is no song.');
  const right = await partyTyme.songs.authorise(song, never);
  expect(asked(party.videoPath('17'))).toBe(1);
  await partyTyme.account.disconnect();
  expect(right.ended.reason.message).toBe('The Party Tyme account changed. Sign in and press Play again.');
  await expect(partyTyme.songs.authorise(song, never)).rejects.toThrow('Sign in to Party Tyme in Sources');

  // Another recording has taken its place.
  await partyTyme.account.connect(party.login);
  party.edition = 2;
  await expect(partyTyme.songs.authorise(song, never)).rejects.toThrow('Preparing the Party Tyme video.');
  await partyTyme.songs.idle();
  await partyTyme.songs.authorise(song, never);
  expect(asked(party.videoPath('17'))).toBe(1);
});

test('a recording that the service has trouble with ends no sign-in', async () => {
  await partyTyme.account.connect(party.login);
  const { signIn } = partyTyme.account;
  party.broken.add('17');
  await queue('17');
  trial.services.preparation.followQueue();
  await partyTyme.songs.idle();
  expect(partyTyme.songs.progress('song-17').failure).toMatch(/^Party Tyme could not be reached/);
  expect(partyTyme.account.signIn).toBe(signIn);
  expect(asked('/authenticate')).toBe(1);

  // When it really has ended, a song sounds on while the saved login renews it.
  party.forgetSessions();
  const { searchId = '' } = await partyTyme.search.search('umbrella');
  expect(partyTyme.search.version(searchId, '17', 'id')).toMatchObject({ title: 'Seventeen Umbrellas' });
  expect(asked('/authenticate')).toBe(2);
  expect(signIn?.ended.aborted).toBe(false);
  party.login.password = 'another';
  party.forgetSessions();
  expect(await partyTyme.search.search('umbrella')).toMatchObject({ status: 'disconnected' });
  expect(signIn?.ended.reason.message).toMatch(/^Party Tyme did not accept/);
});

test('without Premium songs are found, and neither queued nor played', async () => {
  party.permissions = 'BASIC,PRX';
  await partyTyme.account.connect(party.login);
  expect(partyTyme.account.status).toMatchObject({ state: 'connected', premium: false });
  const { searchId = '', songs } = await partyTyme.search.search('umbrella postmen');
  expect(songs).toMatchObject([{ videoId: '17', artist: 'The Unhurried Postmen' }]);
  expect(partyTyme.search.version(searchId, '17', 'id')).toBeNull();
});

test.each([
  ['half', 'Party Tyme video download was incomplete. Retry.'],
  [{ status: 200, type: 'text/html', content: 'Sorry' }, 'Party Tyme video could not be loaded. Reconnect and retry.'],
  [{ status: 200, type: 'video/mp4', content: 'no video at all' }, 'Party Tyme returned an unsupported video.'],
  [
    { status: 302, type: '', content: '', headers: { location: 'https://elsewhere.example/a.mp4' } },
    'Party Tyme returned an unsupported video location.',
  ],
] as const)('a video that comes as %j leaves nothing behind but its sentence', async (answer, sentence) => {
  await partyTyme.account.connect(party.login);
  service.trouble('/p/', { answer });
  const id = await queue('17');
  trial.services.preparation.followQueue();
  await partyTyme.songs.idle();
  expect(partyTyme.songs.progress(id).failure).toBe(sentence);
  const folder = join(trial.running.profileFolder, 'partytyme-cache');
  expect(readdirSync(folder, { recursive: true })).toHaveLength(1);
  expect(trial.running.store.media(id)).toBeNull();
});

test('without a store for secrets the sign-in and its songs go with this run', async () => {
  secrets.isLocked = true;
  await partyTyme.account.connect(party.login);
  expect(partyTyme.account.status).toMatchObject({ persistence: 'memory-only', retrySavedSignIn: false });
  await queue('17');
  trial.services.preparation.followQueue();
  await partyTyme.songs.idle();
  expect(existsSync(join(trial.running.profileFolder, 'partytyme-cache'))).toBe(false);
  expect(trial.running.store.media('song-17')?.path).toContain(trial.services.mediaFolders.temporary());
});
