import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { json } from '../../../../test/service/exchange.ts';
import type { PartyTymeService } from '../../../../test/service/party-tyme.ts';
import type { Trouble } from '../../../../test/service/serve-questions.ts';
import type { ShowPolicy } from '../../../domain/show/state.ts';
import { partyTymeTrial, type SubscriptionTrial } from '../subscription-trial.fixture.ts';
import type { PartyTyme } from './party-tyme.ts';

let trial: SubscriptionTrial<PartyTyme, PartyTymeService>;
beforeEach(async () => {
  trial = await partyTymeTrial();
});
afterEach(() => trial.end());

const find = () => trial.provider.search.search('umbrella');

test('a saved password signs the host in again, and is forgotten when the service refuses it', async () => {
  trial.standIn.login.password = 'another';
  await trial.provider.signIn({ username: 'ana', password: 'wrong' });
  const refused = { state: 'disconnected', message: expect.stringMatching(/^Party Tyme did not accept/) };
  expect(trial.provider.account.status).toMatchObject({ ...refused, retrySavedSignIn: false });

  await trial.provider.signInWithFile();
  const scope = trial.provider.account.signIn?.accountScope;
  // With the sessions gone, the restarted provider can come back only through the saved password.
  // The same `accountScope` shows that it is still the same account.
  trial.standIn.forgetSessions();
  await trial.restart().restore();
  expect(trial.provider.account.signIn?.accountScope).toBe(scope);

  trial.standIn.forgetSessions();
  trial.standIn.login.password = 'a third';
  await trial.restart().restore();
  expect(trial.provider.account.status).toMatchObject({ ...refused, retrySavedSignIn: false });
  // The refusal before this restart dropped the password, so now there is nothing to try and
  // nothing to complain about: the message is null.
  await trial.restart().restore();
  expect(trial.provider.account.status).toMatchObject({ state: 'disconnected', message: null });
});

test('a recording that the service has trouble with ends no sign-in', async () => {
  await trial.provider.signInWithFile();
  const { signIn } = trial.provider.account;
  trial.standIn.broken.add('17');
  const { id } = await trial.queue('17');
  expect(trial.provider.songs.progress(id)?.failure).toMatch(/^Party Tyme could not be reached/);
  expect(trial.provider.account.signIn).toBe(signIn);
  // The one call is the first sign-in. Trouble with recording 17 alone must not be taken for a
  // lost session.
  expect(trial.asked('/authenticate')).toBe(1);

  // When it really has ended, a song sounds on while the saved login renews it.
  trial.standIn.forgetSessions();
  // The search meets the lost session and signs in again on the way, which is the second call to
  // `/authenticate`.
  const { searchId = '' } = await find();
  expect(trial.provider.search.version(searchId, '17', 'id')).toMatchObject({ title: 'Seventeen Umbrellas' });
  expect(trial.asked('/authenticate')).toBe(2);
  // A renewal must leave the earlier sign-in's signal alone, since a playing song hangs on it.
  // Only the refused password further down aborts it, with the refusal as the reason.
  expect(signIn?.ended.aborted).toBe(false);
  trial.standIn.login.password = 'another';
  trial.standIn.forgetSessions();
  expect(await find()).toMatchObject({ status: 'disconnected' });
  expect(signIn?.ended.reason.message).toMatch(/^Party Tyme did not accept/);
});

test('a renewal that nobody answers ends nothing, and is tried again until the service says yes or no', async () => {
  await trial.provider.signInWithFile();
  const song = await trial.queue('17');
  const { account, songs } = trial.provider;
  const right = await songs.authorise(song, new AbortController().signal);
  const { status, signIn } = account;
  // Cuts every renewal and drops the session. The search then reports the service as unavailable,
  // while the account's status has to stay as it was.
  const loseSession = async () => {
    trial.service.trouble('/authenticate', { answer: 'cut' });
    trial.standIn.forgetSessions();
    expect(await find()).toMatchObject({ status: 'unavailable' });
    expect(account.status).toEqual(status);
  };
  await loseSession();
  trial.service.trouble('/authenticate', null);
  // Nothing in the test asks again, so the poll waits for the provider's own next try. Another
  // object in `signIn` shows that it went through.
  await expect.poll(() => account.signIn !== null && account.signIn !== signIn).toBe(true);
  expect(right?.ended.aborted).toBe(false);

  await loseSession();
  expect(right?.ended.aborted).toBe(false);
  trial.standIn.login.password = 'another';
  trial.service.trouble('/authenticate', null);
  // A refusal is an answer, unlike a cut connection. `right` was handed out before the first
  // renewal, yet it still ends when a later one is refused.
  await expect.poll(() => right?.ended.reason?.message).toMatch(/^Party Tyme did not accept/);
  expect(account.status.state).toBe('disconnected');
});

test('a session is renewed although the host has locked his store for secrets since', async () => {
  await trial.provider.signInWithFile();
  // The lock comes after the sign-in, so the renewal has to manage without opening the store.
  trial.secrets.isLocked = true;
  trial.standIn.forgetSessions();
  expect(await find()).toMatchObject({ status: 'ok' });
});

test('the host needn’t wait for a renewal that hangs, and a new sign-in without an answer costs him nothing', async () => {
  await trial.provider.signInWithFile();
  const { account } = trial.provider;
  const { signIn } = account;
  // `times: 1` makes only the renewal hang; the sign-in that follows it gets its answer.
  trial.service.trouble('/authenticate', { answer: 'never', times: 1 });
  trial.standIn.forgetSessions();
  const found = find();
  // Two calls are the first sign-in and the hanging renewal, so the next sign-in begins while that
  // renewal is still open.
  await expect.poll(() => trial.asked('/authenticate')).toBe(2);
  await trial.provider.signInWithFile();
  // The search was waiting for the hanging renewal and is carried on by the new sign-in.
  expect(await found).toMatchObject({ status: 'ok' });
  trial.service.trouble('/', { answer: 'cut' });
  await trial.provider.signInWithFile();
  const unreached = { state: 'connected', premium: true, message: expect.stringMatching(/could not be reached/) };
  expect(account.status).toMatchObject(unreached);
  // The failed attempt leaves the account connected and the earlier sign-in alive; only the
  // message tells of the trouble.
  expect(signIn?.ended.aborted).toBe(false);
});

test('what was found can be queued although the session was renewed since', async () => {
  await trial.provider.signInWithFile();
  const song = await trial.queue('17');
  const { searchId = '' } = await find();
  trial.standIn.forgetSessions();
  // Authorising meets the lost session and renews it, so the search id below is older than the
  // session in use.
  await trial.provider.songs.authorise(song, new AbortController().signal);
  expect(trial.asked('/authenticate')).toBe(2);
  expect(trial.provider.search.version(searchId, '18', 'id')).toMatchObject({ title: 'Umbrella Song' });
  await trial.provider.account.disconnect();
  await trial.provider.signInWithFile();
  // Leaving the account makes old finds worthless, even when the same login comes back.
  expect(trial.provider.search.version(searchId, '18', 'id')).toBeNull();
});

test('guests keep what they have found until the host leaves the account, or closes the show to it', async () => {
  await trial.provider.signInWithFile();
  const { running, provider, standIn } = trial;
  const { search, account } = provider;
  const { generation } = search;
  const policy = (change: Partial<ShowPolicy>) =>
    running.perform({ type: 'setPolicy', policy: { ...running.state.policy, ...change } }, 'host');
  // Neither the blacklisted artist nor the excluded version takes anything from what guests find
  // here: both songs remain.
  running.writeSettings({ ...running.settings, artistBlacklist: ['Céline Marsh'] });
  policy({ excludeVersionIds: ['another'] });
  expect(await search.songsForGuests('umbrella', new AbortController().signal)).toHaveLength(2);
  standIn.forgetSessions();
  const renewed = find();
  // Gives the event loop turns until the renewal has cleared `signIn`. The generation is thus
  // compared in the middle of the renewal as well as after it.
  while (account.signIn) await nextTurn();
  expect(search.generation).toBe(generation);
  await renewed;
  expect(search.generation).toBe(generation);
  // Songs of this provider are unrated, so an age-restricted show closes the search to guests.
  // Lifting the restriction brings the same generation back, and earlier finds count again.
  policy({ ageRestricted: true });
  expect(search.generation).not.toBe(generation);
  policy({ ageRestricted: false });
  expect(search.generation).toBe(generation);
  await account.disconnect();
  expect(search.generation).not.toBe(generation);
});

test('where the service ends each session at once, the host isn’t signed in again and again', async () => {
  await trial.provider.signInWithFile();
  const { id } = await trial.request('17');
  // One question uses a session up, so every renewal is soon followed by another lost session.
  trial.standIn.questionsInSession = 1;
  trial.standIn.forgetSessions();
  await trial.provider.songs.idle();
  expect(trial.provider.songs.progress(id)?.failure).toMatch(/^Party Tyme could not be reached/);
  expect(trial.provider.account.status.state).toBe('connected');
  // At most five calls, the first sign-in among them, leave room for no more than four renewals.
  expect(trial.asked('/authenticate')).toBeLessThan(6);
});

test('without Premium songs are found, and neither queued nor played', async () => {
  // `PRX` begins with the `PR` that stands for Premium in the cases below. Permissions must be
  // compared whole, or this account would pass.
  trial.standIn.permissions = 'BASIC,PRX';
  await trial.provider.signInWithFile();
  expect(trial.provider.account.status).toMatchObject({ state: 'connected', premium: false });
  const { searchId = '', songs } = await trial.provider.search.search('umbrella postmen');
  expect(songs).toMatchObject([{ videoId: '17', artist: 'The Unhurried Postmen' }]);
  // The song is found but yields no version, so there is nothing that could be queued.
  expect(trial.provider.search.version(searchId, '17', 'id')).toBeNull();
});

test('who loses Premium can’t play on', async () => {
  await trial.provider.signInWithFile();
  const song = await trial.queue('17');
  const right = await trial.provider.songs.authorise(song, new AbortController().signal);
  // Premium goes while the session lives on. The next authorisation has to notice it, and to end
  // the right that was given before.
  trial.standIn.permissions = 'BASIC';
  const subscription = /^An active Party Tyme consumer Premium subscription is required/;
  await expect(trial.provider.songs.authorise(song, new AbortController().signal)).rejects.toThrow(subscription);
  expect(right?.ended.reason.message).toMatch(subscription);
  expect(trial.provider.account.status).toMatchObject({ state: 'connected', premium: false });
});

const ASKED_BEFORE_A_START = ['/getconfiguration', '/search', '/embeddedVideoPlayer'];

test('a song that is to start waits for the slowest answer, not for one after the other', async () => {
  await trial.provider.signInWithFile();
  const song = await trial.queue('17');
  // Signing in and queueing may have asked these paths already, so the counts are compared with
  // where they stood.
  const before = ASKED_BEFORE_A_START.map(trial.asked);
  for (const path of ASKED_BEFORE_A_START) trial.service.trouble(path, { answer: 'never' });
  const stop = new AbortController();
  const right = trial.provider.songs.authorise(song, stop.signal);
  // Takes the rejection early, so that it isn't reported as unhandled during the poll. The
  // assertion at the end still sees it.
  right.catch(() => {});
  // All three counts rise by one although no path has answered. Asked one after the other, the
  // second and third would stay where they were.
  await expect.poll(() => ASKED_BEFORE_A_START.map(trial.asked)).toEqual(before.map((times) => times + 1));
  stop.abort(new Error('Stopped'));
  await expect(right).rejects.toThrow('Stopped');
});

const LATE = { lateMs: 100 };

// Each trouble belongs to the path at the same place in `ASKED_BEFORE_A_START`. In the first row
// the configuration comes 100 ms late and the other two are cut at once, yet the refusal names
// Premium: the account's answer outranks those that came sooner. In the last row the late, empty
// search result outranks the cut player.
test.each<[what: string, troubles: readonly Trouble[], refusal: RegExp, permissions: string]>([
  ['an account without Premium', [LATE, { answer: 'cut' }, { answer: 'cut' }], /^An active .* Premium/, 'BASIC'],
  ['an account that nobody answers for', [{ ...LATE, answer: 'cut' }], /^Party Tyme could not be reached/, 'PR'],
  [
    'a closed video',
    [{}, { ...LATE, answer: json({ objects: [] }) }, { answer: 'cut' }],
    /^An active .* Premium/,
    'PR',
  ],
])('%s is refused for that, whatever else was answered before', async (_, troubles, refusal, permissions) => {
  await trial.provider.signInWithFile();
  const song = await trial.queue('17');
  trial.standIn.permissions = permissions;
  for (const [place, trouble] of troubles.entries()) trial.service.trouble(ASKED_BEFORE_A_START[place] ?? '', trouble);
  await expect(trial.provider.songs.authorise(song, new AbortController().signal)).rejects.toThrow(refusal);
  // The closed video is refused with the Premium sentence too, but the account itself stays
  // Premium.
  expect(trial.provider.account.status).toMatchObject({ state: 'connected', premium: permissions === 'PR' });
});
