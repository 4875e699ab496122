/*
 * Runs guest commands through a real room and checks their outcomes, what reaches the show and
 * what the host is told. Before each test a fresh trial opens with the song Fog at its one outside
 * source and a guest, Ana, who has joined. Commands carry the revision that the phone knows, so
 * the order in which commands are made and sent decides which come too late. Several tests replace
 * only some of the clocks, since the rest must go on running.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { collections } from '../../../bridges/collections.ts';
import { newSecret } from '../../../machine/secrets.ts';
import type { GuestOutcome } from '../../../remote/guest-records.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { AudienceOutcome, AudienceRequest } from '../../audience/audience-requests.ts';
import { answerGuestCall } from './answer-guest-call.ts';
import { JoinRevisionConflict } from './guest-authority.ts';
import type { GuestProviderCatalog, GuestProviderTrack } from './guest-providers.ts';
import { type GuestRoom, openLanGuestRoom } from './guest-room.ts';
import { type GuestsTrial, guestsTrial, Phone, SHOW } from './guests.fixture.ts';

const FOG: GuestProviderTrack = {
  title: 'Fog',
  artist: 'Mara Voss',
  rating: 'clean',
  source: { provider: 'youtube', videoId: 'fogfogfog_1' },
};

let trial: GuestsTrial;
let room: GuestRoom;
let ana: Phone;
/**
 * The service reads this and `isOffline` at each call, so a test can change them in the middle.
 */
let sources: ReturnType<GuestProviderCatalog['sources']>;
let isOffline: boolean;

beforeEach(() => {
  sources = ['local', 'youtube'];
  isOffline = false;
  trial = guestsTrial(SHOW, {
    sources: () => sources,
    generation: () => '',
    async search() {
      if (isOffline) throw new Refusal('Offline');
      return [FOG];
    },
    pageKaraokeNerds: null,
  });
  room = openLanGuestRoom(trial.services.remoteAuthority.getAuthority(), () => {});
  ana = new Phone(trial).join(room, room.createInvitation(60_000));
});

afterEach(() => {
  vi.restoreAllMocks();
  trial.close();
});

async function findFog(phone: Phone): Promise<string> {
  // The id belongs to the phone that searched, so each guest has to find the song himself. It is
  // empty when nothing was found.
  const { items } = await room.searchCatalog(phone.session, 0, 50, 'fog');
  return items[0]?.id ?? '';
}

test('a song from elsewhere comes into the library with its request, or not at all', async () => {
  const { running } = trial;
  const { state } = running;
  const found = await findFog(ana);
  // Ana's first request uses up the limit of one, so Fog is refused. The revision has risen by
  // that first request only.
  running.writeSettings({ ...running.settings, maxFutureRequestsPerSinger: 1 });
  ana.request(room, 'version-1');
  const refused = ana.request(room, await findFog(ana));
  expect(refused).toMatchObject({ ok: false, code: 'LIMIT', revision: state.revision + 1 });
  // The very same array: the refused request hasn't brought Fog into the library.
  expect(running.state.versions).toBe(SHOW.versions);

  running.writeSettings({ ...running.settings, maxFutureRequestsPerSinger: 9 });
  const ben = new Phone(trial).join(room, room.createInvitation(60_000), 'Ben');
  expect(ben.request(room, found)).toMatchObject({ ok: false, code: 'NOT_AVAILABLE' });
  expect(ana.request(room, found)).toEqual({ ok: true, revision: running.state.revision });
  const added = running.state.versions.at(-1);
  expect(added).toMatchObject(FOG);
  expect(running.state.requests.at(-1)).toMatchObject({ versionId: added?.id, singerId: ana.singerId });

  expect(ben.request(room, await findFog(ben)).ok).toBe(true);
  // Two songs to begin with and Fog once. Ben's request uses the version that Ana's brought in.
  expect(running.state.versions).toHaveLength(3);
});

test('guests search the services again soon after a failure, also when the clock is set back meanwhile', async () => {
  // Real timers stay in place, because `expect.poll` needs them to try again.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  isOffline = true;
  expect(await findFog(ana)).toBe('');
  isOffline = false;
  // With the network comes the right time.
  vi.setSystemTime(Date.now() - 2 * 60 * 60_000);
  // The pause after a failure has to be counted on the monotonic clock. By the date, which has
  // just gone back two hours, it would seem to last that much longer.
  vi.advanceTimersByTime(2_000);
  await expect.poll(() => findFog(ana)).not.toBe('');
});

test('a request waits until it is known whether the host has that video as a file of his own', async () => {
  const { running, services } = trial;
  const checked = Promise.withResolvers<void>();
  const asked: string[] = [];
  let own: string | null = null;
  services.songSources = {
    ...services.songSources,
    // Null until the test sets it, as if the host's files hadn't been looked through yet.
    localRecordingFor: () => own,
    ownFilesChecked(youtubeId) {
      asked.push(youtubeId);
      return checked.promise;
    },
  };
  const command = ana.command({ versionId: await findFog(ana) });
  const answer = answerGuestCall(room, { operation: 'request', payload: { command }, session: ana.session });
  // The check is asked for as soon as the call comes in. The file turns up only afterwards, so a
  // request that didn't wait would have taken the video.
  expect(asked).toEqual(['fogfogfog_1']);
  own = 'version-2';
  checked.resolve();
  expect(await answer).toMatchObject({ status: 200, body: { ok: true } });
  expect(running.state.requests.at(-1)?.versionId).toBe('version-2');
});

test('guests get the recording that the room offers', async () => {
  const { running, services } = trial;
  const find = vi.fn(() => 'version-2');
  // The host's own recording is preferred to the video that the guest chose.
  services.songSources = { ...services.songSources, localRecordingFor: find };
  ana.request(room, await findFog(ana));
  expect(running.state.requests.at(-1)?.versionId).toBe('version-2');

  // Local songs are hidden now, so the host's file no longer stands in and Fog itself is added, as
  // the third version.
  sources = ['youtube'];
  ana.request(room, await findFog(ana));
  expect(running.state.requests.at(-1)?.versionId).toBe(running.state.versions[2]?.id);
  const message = 'This source is unavailable in the host’s room.';
  expect(ana.request(room, 'version-1')).toMatchObject({ ok: false, code: 'NOT_AVAILABLE', message });
  // This command is both too old and for a hidden source. The revision is checked first, so the
  // phone learns that it must catch up.
  const late = ana.command({ versionId: 'version-1', expectedRevision: 0 });
  expect(room.submit(ana.session, late)).toMatchObject({ ok: false, code: 'REVISION_CONFLICT' });
});

test('a song that the host has blacklisted can’t be missed', () => {
  const { running } = trial;
  running.writeSettings({ ...running.settings, artistBlacklist: ['Mara Voss'] });
  // The name differs from the blacklist in case only.
  const command = { commandId: newSecret(), title: 'Fog', artist: 'mara voss' };
  expect(room.submitMissing(ana.session, command)).toMatchObject({ ok: false, message: 'Song is not available' });
  expect(running.store.missingSongRequests()).toEqual([]);
});

test('who floods the host with suggestions is refused until he answers, and the host gets the list once a second', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const suggest = (phone: Phone) =>
    room.submitMissing(phone.session, { commandId: newSecret(), title: 'Fog', artist: 'Mara Voss' });
  const lists = () => trial.told.filter(({ channel }) => channel === collections.onMissingSongReviews.channel);
  for (let times = 0; times < 20; times += 1) expect(suggest(ana).ok).toBe(true);
  const message = 'The host hasn’t answered 20 of your missing-song requests yet. Please wait for an answer.';
  // These hundred are refused but still count as calls. After 120 within the minute the next one
  // isn't answered at all but throws.
  for (let times = 20; times < 120; times += 1) expect(suggest(ana)).toMatchObject({ ok: false, message });
  expect(() => suggest(ana)).toThrow('Guest access denied.');
  // The first suggestion is passed on at once and the others are gathered up, so the second list,
  // a second later, holds all 20.
  expect(lists()).toHaveLength(1);
  vi.advanceTimersByTime(1_000);
  expect(lists()).toHaveLength(2);
  expect(lists().at(-1)?.values[0]).toHaveLength(20);
  const ben = new Phone(trial).join(room, room.createInvitation(60_000), 'Ben');
  expect(suggest(ben).ok).toBe(true);

  // After a minute Ana's calls are heard again, but her 20 open suggestions still stand.
  vi.advanceTimersByTime(60_000);
  const { store } = trial.running;
  const [looked, declined, fulfilled] = store.missingSongRequests().slice(1);
  // A suggestion under review is still unanswered and frees no place. The declined and the
  // fulfilled one free a place each, so two of the three that follow are accepted.
  store.setMissingSongStatus(looked?.id, 'pending', 'reviewing');
  expect(suggest(ana).ok).toBe(false);
  store.setMissingSongStatus(declined?.id, 'pending', 'declined');
  store.setMissingSongStatus(fulfilled?.id, 'pending', 'fulfilled');
  expect([suggest(ana), suggest(ana), suggest(ana)]).toMatchObject([{ ok: true }, { ok: true }, { ok: false }]);
});

test('after years of suggestions another one costs the main loop about what any other command does', () => {
  // Only the timeouts are replaced, so the test can let seconds pass while processor time is
  // measured for real.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { db, running, told } = trial;
  db.exec(`WITH RECURSIVE old(id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM old WHERE id < 20000)
    INSERT INTO missing_song_requests SELECT id, 'Ben', printf('%0200d', id), '', '2026-01-01T20:00:00.000Z' FROM old`);
  db.exec(`INSERT INTO remote_missing_song_owners SELECT id, 'ben', 'ben', 'last-night' FROM missing_song_requests`);
  const costOfTen = (command: () => GuestOutcome) => {
    const before = process.threadCpuUsage();
    for (let times = 0; times < 10; times += 1) {
      expect(command().ok).toBe(true);
      // The second lets the delayed list go out within the measured time, so its cost is counted
      // too.
      vi.advanceTimersByTime(1_000);
    }
    const { user, system } = process.threadCpuUsage(before);
    return user + system;
  };
  const goAway = () => room.setAvailability(ana.session, ana.command({ minutes: 10 }));
  const suggest = () => room.submitMissing(ana.session, { commandId: newSecret(), title: 'Fog', artist: '' });
  const { hostWindow } = running;
  if (!hostWindow) throw new Error('There is a host window.');

  let hasAsked = false;
  const { channel: reviews } = collections.onMissingSongReviews;
  // First the host's window hasn't asked for the list, so none may be sent. Later it has, and each
  // suggestion must still stay cheap.
  vi.spyOn(hostWindow, 'holdsRecord').mockImplementation((channel) => hasAsked && channel === reviews);
  // The first run is thrown away, as code that runs for the first time is slower and would make
  // the comparison too lenient.
  costOfTen(goAway);
  const usual = costOfTen(goAway);
  expect(costOfTen(suggest) / usual).toBeLessThan(5);
  expect(told.map(({ channel }) => channel)).not.toContain(reviews);

  const list = running.store.missingSongReviews();
  hasAsked = true;
  expect(costOfTen(suggest) / usual).toBeLessThan(5);
  const { values } = told.findLast(({ channel }) => channel === reviews) ?? {};
  const [next] = values as [typeof list];
  // The 20,000 old ones and two runs of ten. The newest stand in front, so from the eleventh on
  // the rows must be those of the earlier list.
  expect(next).toHaveLength(20_020);
  // Whatever is the same object isn't compared, and doesn't travel.
  expect(next.slice(10).every((song, index) => song === list[index])).toBe(true);
});

test('who keeps changing the show lets those go first who are turned away because of it', () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const invitation = room.createInvitation(60_000);
  const ben = new Phone(trial).join(room, invitation, 'Ben');
  const goAway = (phone: Phone) => room.setAvailability(phone.session, phone.command({ minutes: 10 }));
  const tooLate = { ok: false, code: 'REVISION_CONFLICT' };

  // Made before Ben's changes and sent after them, so its revision is out of date.
  const wish = ana.command({ versionId: 'version-1' });
  for (let times = 0; times < 8; times += 1) expect(goAway(ben).ok).toBe(true);
  expect(room.submit(ana.session, wish)).toMatchObject(tooLate);
  // Ben's own command is up to date. He is refused because Ana was just turned away on his
  // account, which gives her the time to try again.
  expect(goAway(ben)).toMatchObject(tooLate);
  expect([ana.request(room, 'version-1'), goAway(ana)]).toMatchObject([{ ok: true }, { ok: true }]);
  vi.advanceTimersByTime(5_000);
  expect(goAway(ben).ok).toBe(true);

  const { revision } = trial.running.state;
  expect(goAway(ben).ok).toBe(true);
  // A failed registration counts like a refused command: Ben has to stand back for Eva as well.
  expect(() => new Phone(trial).join(room, invitation, 'Eva', revision)).toThrow(JoinRevisionConflict);
  expect(goAway(ben)).toMatchObject(tooLate);
  expect(new Phone(trial).join(room, invitation, 'Eva').request(room, 'version-2').ok).toBe(true);
});

test('a guest who keeps correcting himself in a full bar has his wish before his phone gives up', () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const ben = new Phone(trial).join(room, room.createInvitation(60_000), 'Ben');
  const tooLate = ana.command({ versionId: 'version-1' });
  const granted = [0];
  for (let second = 1; second <= 40; second += 1) {
    vi.advanceTimersByTime(1_000);
    // The old revision is sent again with a new id, so Ana is turned away each second and Ben
    // keeps having to give way.
    room.submit(ana.session, { ...tooLate, commandId: newSecret() });
    if (room.setAvailability(ben.session, ben.command({ minutes: second })).ok) granted.push(second);
  }
  // The gaps between Ben's successes, with second 41 as the end. Had he succeeded only at second
  // 3, they would be 3 and 38, so a long wait at the end counts too.
  const waits = [...granted.slice(1), 41].map((second, index) => second - (granted[index] ?? 0));
  expect(Math.max(...waits)).toBeLessThanOrEqual(3);
});

test('applause counts for who may still clap, and what broke can be tried again', async () => {
  let settle: PromiseWithResolvers<AudienceOutcome> = Promise.withResolvers();
  const asked: AudienceRequest[] = [];
  const { audienceOutput } = trial.services;
  vi.spyOn(audienceOutput, 'requestApplause').mockImplementation((request) => {
    asked.push(request);
    return settle.promise;
  });
  const command = ana.command({});
  const broken = room.applaud(ana.session, command);
  settle.reject(new Error('broken'));
  await expect(broken).rejects.toThrow('broken');
  // An exception leaves no outcome behind. A stored one would answer the retry below, which has
  // the same command id.
  expect(room.outcome(ana.session, command.commandId)).toBeNull();

  settle = Promise.withResolvers();
  const claps = [room.applaud(ana.session, command), room.applaud(ana.session, command)];
  expect(asked.at(-1)).toMatchObject({ actor: { role: 'singer', id: ana.singerId }, showId: SHOW.showId });
  expect(asked.at(-1)?.stillAuthorized()).toBe(true);
  // The message is longer than 500 characters and holds two that don't belong in a text. The guest
  // gets it cut to 500, with a space where the replacement character was.
  const message = `No\u0007 sound\ufffd${'!'.repeat(500)}`;
  settle.resolve({ ok: false, code: 'AUDIO', message, revision: 1 });
  const [first, second] = await Promise.all(claps);
  expect(first).toMatchObject({ code: 'AUDIO', message: expect.stringMatching(/^No +sound !+$/) });
  expect(first).toHaveProperty('message.length', 500);
  expect(second).toEqual(first);
  expect(await room.applaud(ana.session, command)).toEqual(first);
  // Once for the broken try, once for the two claps sent together, and once just now would be
  // three; but the repeat was answered from the stored outcome, so the third is the one below.
  expect(asked).toHaveLength(3);

  settle = Promise.withResolvers();
  const late = room.applaud(ana.session, ana.command({}));
  room.revokeGuest(ana.singerId);
  expect(asked.at(-1)?.stillAuthorized()).toBe(false);
  room.cutOff();
  settle.resolve({ ok: true, revision: 2 });
  await expect(late).rejects.toThrow('Remote room is closed.');
});
