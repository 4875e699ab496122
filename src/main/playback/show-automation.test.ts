/*
 * Plays whole shows on a trial set-up with a made-up account service, and checks who sings next,
 * what the host reads and when music fills the gap. Each test starts with a song playing and Bo's
 * account song queued behind it, then usually spoils the service, ends the song with `endSong` and
 * polls for the outcome, because starts are asynchronous. `trial`, `service` and `music` are built
 * anew before each test. The supplier reads `service` on every call, so a test can change the
 * service in the middle of a start.
 */
import { createHash } from 'node:crypto';
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { StreamingSource } from '../../domain/songs/library-version.ts';
import { Refusal } from '../../shared/refusal.ts';
import { NoConnection, PassingTrouble } from '../preparation/preparation-queue.ts';
import { createSongPreparation } from '../preparation/song-preparation.ts';
import type { PlayingRight, SongSupplier } from '../preparation/song-supplier.ts';
import { UNCONNECTED } from '../preparation/unconnected-songs.fixture.ts';
import { type SongTrial, songTrial } from './song.fixture.ts';

const KIT: StreamingSource = { provider: 'karafun', catalog: 'catalog', songId: '1' };
const VIDEO: StreamingSource = { provider: 'youtube', videoId: 'umbrellas17' };
const SIGN_IN = 'Sign in to KaraFun.';

/**
 * Filled by `beforeEach`. The helpers below read it when they are called, so they work on the show
 * of the running test.
 */
let trial: SongTrial;
/** What the service of the accounts’ songs does. */
let service: { obstacle: string | null; delay: string | null; authorise: () => Promise<PlayingRight> };
/** What was asked of the music between songs. */
let music: string[];

/** Ana has sung, and Bo is next with a song of an account. */
beforeEach(() => {
  trial = songTrial();
  service = { obstacle: null, delay: null, authorise: async () => ({ ended: new AbortController().signal }) };
  music = [];
  const { running, parts, services, perform } = trial;
  // Only this one field is given, and the cast lets the incomplete object through.
  parts.deployment = { karaFun: null } as never;
  const supplier: SongSupplier = {
    needsRight: true,
    // Obstacle, delay and right are looked up in `service` at each call instead of being copied,
    // so replacing a field takes effect without a new preparation.
    obstacle: () => service.obstacle,
    delay: () => service.delay,
    prepare: () => 'Preparing.',
    async idle() {},
    authorise: () => service.authorise(),
    progress: () => ({ phase: 'waiting', received: 0, total: null, failure: service.obstacle }),
    follow() {},
  };
  // Only KaraFun gets the made-up supplier; the others come from the fixture.
  services.preparation = createSongPreparation(running, services, { ...UNCONNECTED, karafun: supplier });
  services.bumperMusic = {
    ...services.bumperMusic,
    // Records "wait" only if the show is already waiting at the moment the song ends, which tells
    // this apart from a later "bridge".
    songEnded: () => void (services.showAutomation.waits && music.push('wait')),
    bridgeWait: () => void music.push('bridge'),
  };
  services.showAutomation.allowStaging();
  perform({ type: 'start', generationId: 'g1' });
  // Comes after the start, so that Bo's request queues behind the song that is already playing.
  addSong('kit', 'Bo', KIT);
});
afterEach(() => trial.close());

const pathOf = (id: string) => join(trial.running.profileFolder, `${id}.mp4`);

/**
 * The file holds nothing but its id, and the fingerprint is the hash of that text, so any other
 * content no longer matches it. The recording goes straight into the store, past `perform`, so a
 * test whose show has to hear of it follows with a command or a `broadcast`.
 */
const bring = (id: string) => {
  const { running } = trial;
  writeFileSync(pathOf(id), id);
  const fingerprint = createHash('sha256').update(id).digest('hex');
  running.store.save(running.state, [{ id, path: pathOf(id), fingerprint }]);
};

/** A singer with a song that is here. */
const addSong = (id: string, name: string, source: StreamingSource | null) => {
  // One id serves as version, request and file name, and the name is also the singer's id, so
  // 'local' can stand for any of them below. The file is brought before the request is made, so
  // the song is there as soon as it is queued. A `source` of null spreads to nothing, which gives
  // a song that needs no account.
  const { perform } = trial;
  perform({ type: 'addVersion', version: { id, title: id, artist: '', rating: 'clean', ...(source && { source }) } });
  bring(id);
  perform(
    { type: 'addSinger', singer: { id: name, name } },
    { type: 'request', requestId: id, singerId: name, versionId: id },
  );
};

const move = (requestId: string, beforeRequestId: string) =>
  trial.perform({ type: 'moveRequest', requestId, beforeRequestId });
/**
 * Keeps the singer and changes only the song, so it fits Bo's request alone.
 */
const edit = (requestId: string, versionId: string) =>
  trial.perform({ type: 'editRequest', requestId, singerId: 'Bo', versionId });

const forbid = {
  type: 'setPolicy',
  policy: { ageRestricted: false, includeVersionIds: null, excludeVersionIds: ['kit'] },
} as const;
const hold = { type: 'holdSinger', singerId: 'Bo' } as const;

/**
 * Completes whatever generation is playing, in the name of the engine rather than the host, as
 * when a song runs out by itself.
 */
const endSong = () => {
  const generationId = trial.running.state.playback?.generationId ?? '';
  trial.running.perform({ type: 'complete', generationId }, 'engine');
};
/**
 * Gives the version and not the request, because a request can be handed another song: once 'kit'
 * has been edited to 'other', this returns 'other'. Null means that nothing plays.
 */
const sung = () => {
  const { playback, requests } = trial.running.state;
  return requests.find(({ id }) => id === playback?.requestId)?.versionId ?? null;
};
const notices = () => trial.told.flatMap(({ channel, values }) => (channel === 'host:show-notice' ? values[0] : []));

/**
 * Async, so that the refusal arrives as a rejected promise and not as a throw out of the call.
 */
const failing = (sentence: string) => async () => {
  throw new Refusal(sentence);
};

// Each row spoils Bo's song in its own way: known before the start, found out only during it, or
// lying in the file. Where the account is lost in the middle of a start, the expected reason is
// the obstacle and not the 'Expired.' that the start itself fails with.
test.each<[string, before: () => unknown, reason: string]>([
  ['whose account is signed out', () => Object.assign(service, { obstacle: SIGN_IN }), SIGN_IN],
  ['whose service can’t be reached', () => Object.assign(service, { delay: 'No answer.' }), 'No answer.'],
  ['that its service refuses', () => Object.assign(service, { authorise: failing('Not now.') }), 'Not now.'],
  [
    'whose account is lost while it starts',
    () => {
      service.authorise = () => {
        service.obstacle = SIGN_IN;
        return failing('Expired.')();
      };
    },
    SIGN_IN,
  ],
  [
    'whose file has changed',
    () => writeFileSync(pathOf('kit'), 'another song'),
    'The saved recording has changed. Choose Prepare Song / Retry in Song Library.',
  ],
  ['whose file is gone', () => rmSync(pathOf('kit')), 'The song is still on its way.'],
])('a song %s lets the next one go first, and the host reads so once', async (_, before, reason) => {
  addSong('local', 'Cem', null);
  addSong('last', 'Dee', null);
  before();
  // The trouble alone doesn't move Bo: he is still next when the song ends, so the passing over
  // has to happen after that.
  expect(trial.running.state.stagedRequestId).toBe('kit');
  endSong();
  await expect.poll(sung).toBe('local');
  // Bo is next again while Cem sings, so the second `endSong` has to pass him over once more.
  expect(trial.running.state.stagedRequestId).toBe('kit');
  endSong();
  await expect.poll(sung).toBe('last');
  // One notice for two passings, since the reason is the same.
  expect(notices()).toEqual([`Passed over until the song can start: Bo. ${reason}`]);
});

test('with nobody left who can sing, the host is asked, and music may play', async () => {
  service.authorise = failing('Not this one.');
  endSong();
  // The bare reason, without "Passed over", as nobody goes in his place.
  await expect.poll(notices).toEqual(['Not this one.']);
  expect([trial.services.showAutomation.advances, music]).toEqual([false, ['bridge']]);
});

test.each([true, false])(
  'after a Play that waits in vain music plays while nobody is called: automatic start %s',
  async (autoAdvance) => {
    const { running, services, perform } = trial;
    running.writeSettings({ ...running.settings, autoAdvance });
    await services.executeHostCommand({ type: 'stop' }, false);
    perform({ type: 'removeRequest', requestId: 'r1' });
    // The delay is set before the throw, so whoever handles the failure already finds the service
    // out of reach.
    service.authorise = async () => {
      service.delay = 'No answer.';
      throw new NoConnection(service.delay);
    };
    const command = { type: 'start', generationId: 'g2' } as const;
    const wish = { command, recovery: null, opening: null, transportCurrent: () => true, automaticCurrent: null };
    expect(await services.playbackStart.play(wish)).toEqual({ ok: false, error: 'No answer.' });
    // The bridge has to come with and without automatic start, so it can't hang on the setting.
    expect([sung(), music]).toEqual([null, ['bridge']]);
  },
);

/**
 * Zero minutes makes a singer available at once. It ends a hold as well as a break; the break
 * itself is the same command with five minutes.
 */
const comeBack = { type: 'setSingerAvailability', singerId: 'Cem', minutes: 0 } as const;

// In each row `before` leaves nobody but Bo to call, and `then` makes Cem able to sing. The row
// with the file needs its `broadcast`, because `bring` tells nobody.
test.each<[string, before: () => unknown, then: () => unknown]>([
  ['a guest who asks for a good song', () => {}, () => addSong('late', 'Cem', null)],
  [
    'a singer who comes back from a break',
    () => void [addSong('late', 'Cem', null), trial.perform({ ...comeBack, minutes: 5 })],
    () => trial.perform(comeBack),
  ],
  [
    'a singer whose hold is released',
    () => void [addSong('late', 'Cem', null), trial.perform({ type: 'holdSinger', singerId: 'Cem' })],
    () => trial.perform(comeBack),
  ],
  [
    'somebody whose file is there again',
    () => void [addSong('late', 'Cem', null), rmSync(pathOf('late'))],
    () => void [bring('late'), trial.running.broadcast()],
  ],
])('%s sings after the host was asked for another song, which waits for him', async (_, before, then) => {
  const { services } = trial;
  before();
  Object.assign(service, { obstacle: SIGN_IN, authorise: () => Promise.reject(new NoConnection('No answer.')) });
  endSong();
  await expect.poll(notices).toEqual([SIGN_IN]);
  expect(await services.playbackStart.start()).toEqual({ ok: false, error: 'No answer.' });
  // Bo's song could start now, but the host was asked for it and his own Play has failed, so it
  // must go on waiting for him.
  service.obstacle = null;
  // Longer than two of the 250 ms steps in which an armed show asks again, so a wrong start would
  // show by now.
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect([sung(), services.showAutomation.advances]).toEqual([null, false]);
  // Gives Bo a reason again to be passed over, which the last notice has to name.
  service.obstacle = SIGN_IN;
  then();
  await expect.poll(sung).toBe('late');
  expect(notices().at(-1)).toBe(`Passed over until the song can start: Bo. ${SIGN_IN}`);
});

test('who was passed over for a guest who then doesn’t sing is next again, and sings once his song can start', async () => {
  service.obstacle = SIGN_IN;
  endSong();
  await expect.poll(notices).toEqual([SIGN_IN]);
  addSong('late', 'Cem', null);
  // Cem was there only for a moment, but that is enough: the show goes on by itself again, and
  // Bo's song no longer waits for the host's Play.
  trial.perform({ type: 'removeRequest', requestId: 'late' });
  await expect.poll(() => notices().at(-1)).toBe(`Passed over until the song can start: Bo. ${SIGN_IN}`);
  service.obstacle = null;
  trial.running.broadcast();
  await expect.poll(sung).toBe('kit');
});

test('who is given another song after the host was asked sings that one by himself', async () => {
  service.obstacle = SIGN_IN;
  endSong();
  await expect.poll(notices).toEqual([SIGN_IN]);
  trial.perform({ type: 'addVersion', version: { id: 'other', title: 'other', artist: '', rating: 'clean' } });
  bring('other');
  // The wait for the host belongs to the song and not to the request, so the same request with
  // another song is free to start.
  edit('kit', 'other');
  await expect.poll(sung).toBe('other');
});

// Each row is a different way for the host to take over after he was asked. The guest who comes
// afterwards would otherwise be called, as in the tests above.
test.each<[string, end: () => unknown]>([
  ['Stop', () => trial.services.executeHostCommand({ type: 'stop' }, false)],
  ['Pause', () => trial.services.executeHostCommand({ type: 'pause' }, false)],
  ['taking the next song back', () => trial.services.executeHostCommand({ type: 'release' }, false)],
  ['switching it off', () => trial.running.changeSettings(() => ({ autoAdvance: false }))],
])('what the host has ended by %s stays ended, whoever comes', async (_, end) => {
  service.obstacle = SIGN_IN;
  endSong();
  await expect.poll(notices).toEqual([SIGN_IN]);
  await end();
  addSong('late', 'Cem', null);
  // Nothing is expected to happen, so there is nothing to poll for, and a fixed wait has to do.
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(sung()).toBeNull();
});

test('music may follow a song when the next one is known not to start', () => {
  service.delay = 'No answer.';
  endSong();
  // Checked without any waiting, so the music must have been told within `endSong` itself. The
  // delay is known beforehand, which is why the show already waits at that moment.
  expect(music).toEqual(['wait']);
});

test('a song that has to come anew, or whose line is dead, starts by itself once it can, and music plays until then', async () => {
  const { services } = trial;
  service.authorise = async () => {
    service.delay = 'No answer.';
    throw new NoConnection('No answer.');
  };
  endSong();
  await expect.poll(notices).toEqual(['Passed over until the song can start: Bo. No answer.']);
  expect([services.showAutomation.waits, music]).toEqual([true, ['bridge']]);
  // The host’s own Play says what is missing, and leaves the rest to the show.
  expect(await services.playbackStart.start()).toEqual({ ok: false, error: 'No answer.' });
  expect(services.showAutomation.advances).toBe(true);
  // Nothing announces that the service is well again, so the show has to find out by looking again
  // by itself.
  Object.assign(service, { delay: null, authorise: async () => ({ ended: new AbortController().signal }) });
  await expect.poll(sung).toBe('kit');
});

test('the song that the host has pressed Play for stays the next one until he has his answer', async () => {
  const { running, services } = trial;
  addSong('local', 'Cem', null);
  // There is no `await` between this and the host's Play, so no timer can bring the automatic
  // start in between.
  endSong();
  service.authorise = async () => {
    service.delay = 'No answer.';
    // Makes the show look at the queue while the delay is already known and the host's Play is
    // still unanswered. Bo must stay staged even so, or the host would get an answer for a song
    // that is no longer next.
    running.broadcast();
    expect(running.state.stagedRequestId).toBe('kit');
    throw new NoConnection('No answer.');
  };
  expect(await services.playbackStart.start()).toEqual({ ok: false, error: 'No answer.' });
  await expect.poll(sung).toBe('local');
  // Somebody is called at once: there is nothing to bridge.
  expect(music).toEqual([]);
});

test('a service in trouble isn’t asked for one song after the other, and few are called for nothing', async () => {
  // With Bo's that makes six songs on one service, of which only three may be tried.
  for (const place of [1, 2, 3, 4, 5]) addSong(`kit-${place}`, `Cem ${place}`, KIT);
  let asked = 0;
  service.authorise = async () => {
    asked += 1;
    throw new PassingTrouble('Busy.');
  };
  endSong();
  await expect.poll(() => notices().length).toBe(3);
  // Leaves time for a fourth call, which must not come.
  await new Promise((resolve) => setTimeout(resolve, 1_000));
  expect([asked, notices().length, trial.services.showAutomation.waits]).toEqual([3, 3, true]);
});

test('those who were passed over sing in their order once they can, and one notice names them all', async () => {
  addSong('kit-2', 'Cem', KIT);
  const { running, services } = trial;
  service.authorise = async () => {
    throw new PassingTrouble('Busy.');
  };
  endSong();
  await expect.poll(() => notices().at(-1)).toBe('Passed over until the song can start: Bo, Cem. Busy.');
  expect(running.state.stagedRequestId).toBe('kit-2');
  // Set before `forgive`, so that any attempt this sets off already finds the service working.
  service.authorise = async () => ({ ended: new AbortController().signal });
  services.preparation.forgive('karafun');
  // Cem is staged at this moment, yet Bo goes first, since he stands before him in the queue.
  await expect.poll(sung).toBe('kit');
  endSong();
  await expect.poll(sung).toBe('kit-2');
});

test('whoever was named as the next during a song sings after it, though somebody was passed over before', async () => {
  addSong('local', 'Cem', null);
  addSong('last', 'Dee', null);
  const { running, perform } = trial;
  service.obstacle = SIGN_IN;
  endSong();
  await expect.poll(sung).toBe('local');
  service.obstacle = null;
  // The hold takes Bo out, so Dee becomes the next. His release in the same call must not undo
  // that, though his account works again.
  perform(hold, { type: 'setSingerAvailability', singerId: 'Bo', minutes: 0 });
  expect(running.state.stagedRequestId).toBe('last');
  endSong();
  await expect.poll(sung).toBe('last');
});

test('who is called already sings, though somebody who was passed over before him can sing again', async () => {
  addSong('kit-2', 'Cem', KIT);
  const { running, services } = trial;
  service.authorise = async () => {
    // Bo's start fails, and Cem's clears the trouble while it is under way, so Bo could sing again
    // just when Cem is being called. Cem must not lose his turn for that.
    if (running.state.stagedRequestId === 'kit') throw new PassingTrouble('Busy.');
    services.preparation.forgive('karafun');
    running.broadcast();
    return { ended: new AbortController().signal };
  };
  endSong();
  await expect.poll(sung).toBe('kit-2');
  service.authorise = async () => ({ ended: new AbortController().signal });
  endSong();
  await expect.poll(sung).toBe('kit');
});

// Each `hand` changes the queue in the middle of Bo's start, and the last column is the song that
// must play in the end. In the row with another song, 'last' is the version put into Bo's own
// request. In the row that moves back and forth the queue ends as it began, and Bo must still
// sing.
test.each<[string, hand: () => void, singing: string]>([
  ['moves another singer to the front', () => move('last', 'kit'), 'last'],
  ['promotes another singer', () => trial.perform({ type: 'promoteRequest', requestId: 'last' }), 'last'],
  ['holds the called singer', () => trial.perform(hold), 'local'],
  ['no longer allows the called singer’s song', () => trial.perform(forbid), 'local'],
  ['removes the called singer’s song', () => trial.perform({ type: 'removeRequest', requestId: 'kit' }), 'local'],
  ['gives the called singer another song', () => edit('kit', 'last'), 'last'],
  ['moves another singer to the front and back', () => void [move('last', 'kit'), move('kit', 'last')], 'kit'],
])('whoever %s while the next song starts doesn’t stop the show', async (_, hand, singing) => {
  addSong('local', 'Cem', null);
  addSong('last', 'Dee', null);
  let calls = 0;
  service.authorise = async () => {
    calls += 1;
    // Only the first call interferes, so a start that follows it is left alone.
    if (calls === 1) hand();
    return { ended: new AbortController().signal };
  };
  endSong();
  await expect.poll(sung).toBe(singing);
  // The host changed the queue himself, so a start broken off by that is no news to him.
  expect(notices()).toEqual([]);
});

test('nobody left to call, since the only singer has gone away: music plays, and the next one who comes sings', async () => {
  service.authorise = async () => {
    // The request goes away during its own start, so the right that is granted below belongs to
    // nobody.
    trial.perform({ type: 'removeRequest', requestId: 'kit' });
    return { ended: new AbortController().signal };
  };
  endSong();
  await expect.poll(() => music).toEqual(['bridge']);
  addSong('late', 'Cem', null);
  await expect.poll(sung).toBe('late');
});

test('a show that can’t be saved is tried again now and then, and not without end', async () => {
  const { running, services } = trial;
  // The long pause keeps songs from starting during the test. What has to be saved is only the
  // change of who is next.
  await running.changeSettings(() => ({ pauseIntervalSeconds: 60 }));
  addSong('local', 'Cem', null);
  endSong();
  // Keeps the expected faults out of the test output.
  const faults = vi.spyOn(console, 'error').mockReturnValue();
  const save = vi.spyOn(running.store, 'save').mockImplementation(() => {
    throw new Error('The disk is full.');
  });
  service.obstacle = SIGN_IN;
  services.showAutomation.changed();
  await new Promise((resolve) => setTimeout(resolve, 600));
  // A failed save must not set off the next one at once, or there would be far more within these
  // 600 ms.
  expect(save.mock.calls.length).toBeLessThan(5);
  save.mockRestore();
  await expect.poll(() => running.state.stagedRequestId).toBe('local');
  faults.mockRestore();
});

test('a disk that is full for a while when the next song is to start stops nobody, and the host reads so once', async () => {
  // The rest after a failure is set with a timer and measured with `performance.now()`, so both
  // have to jump together. The fake clock also runs on with real time, so short waits pass by
  // themselves and only the rests of five seconds are skipped by hand.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const { running, services } = trial;
  // Taken before the spy replaces it, and called with the store as `this`, so that the other saves
  // still work.
  const { save } = running.store;
  const full = vi.spyOn(running.store, 'save').mockImplementation((state, ...others) => {
    // Only a state with a playback fails, so the queue can still be saved and just the start of a
    // song meets the full disk.
    if (state.playback) throw Object.assign(new Error('Full.'), { code: 'ENOSPC' });
    save.call(running.store, state, ...others);
  });
  const faults = vi.spyOn(console, 'error').mockReturnValue();
  endSong();
  await expect.poll(() => full.mock.calls.filter(([state]) => state.playback)).toHaveLength(1);
  await expect.poll(() => services.showAutomation.waits).toBe(true);
  await vi.advanceTimersByTimeAsync(5000);
  await expect.poll(() => full.mock.calls.filter(([state]) => state.playback)).toHaveLength(2);
  // One bridge for each failed start, while the host reads only one notice for both.
  await expect.poll(() => music).toEqual(['bridge', 'bridge']);
  full.mockRestore();
  faults.mockRestore();
  await vi.advanceTimersByTimeAsync(5000);
  await expect.poll(sung).toBe('kit');
  expect(notices()).toEqual(['The disk is full. Make room on it, then try again.']);
});

test('who comes while the next singer’s account is signed out is waited for', async () => {
  const { running, services, perform } = trial;
  service.obstacle = SIGN_IN;
  // The video is requested but has no file yet, and nobody's name is on it. It is what the show
  // can still wait for while Bo is signed out.
  perform(
    { type: 'addVersion', version: { id: 'video', title: 'Fog', artist: '', rating: 'clean', source: VIDEO } },
    { type: 'request', requestId: 'video', singerId: null, versionId: 'video' },
  );
  endSong();
  await new Promise((resolve) => setTimeout(resolve, 600));
  // Still going on and nothing reported: as long as a song may arrive, the host isn't asked.
  expect([services.showAutomation.advances, notices()]).toEqual([true, []]);
  bring('video');
  services.preparation.arrived('video');
  running.broadcast();
  await expect.poll(sung).toBe('video');
});

test('a song that the host stages by hand in the pause gives way, too, and his Play ends what the show had planned', async () => {
  const { running, services, perform } = trial;
  await running.changeSettings(() => ({ pauseIntervalSeconds: 60 }));
  addSong('local', 'Cem', null);
  addSong('last', 'Dee', null);
  endSong();
  expect(running.state.stagedRequestId).toBe('kit');
  service.obstacle = SIGN_IN;
  // The changed `service` tells nobody, so the broadcast makes the show look again. It restages
  // during the pause and doesn't wait for its end.
  running.broadcast();
  expect(running.state.stagedRequestId).toBe('local');
  // Putting Bo first by hand doesn't help his song to start, so it gives way again.
  perform({ type: 'promoteRequest', requestId: 'kit' });
  expect(running.state.stagedRequestId).toBe('local');

  const command = { type: 'playNow', versionId: 'local', requestId: 'now', generationId: 'g2' } as const;
  const wish = { command, recovery: null, opening: null, transportCurrent: null, automaticCurrent: null };
  expect(await services.playbackStart.play(wish)).toEqual({ ok: true });
  const told = notices().length;
  // If the show still had a start planned, this would bring a notice. The host's Play has ended
  // that plan, so the count stays the same.
  services.showAutomation.interruptAdvance('The sound is gone.');
  expect(notices()).toHaveLength(told);
});
