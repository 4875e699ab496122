import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, test as anyTest, beforeEach, describe, expect, onTestFinished, vi } from 'vitest';
import type { Trouble } from '../../../test/service/serve-questions.ts';
import { PassingTrouble } from '../preparation/preparation-queue.ts';
import { karaFunTrial, kitOf, partyTymeTrial, type SubscriptionTrial, VIDEO } from './subscription-trial.fixture.ts';

interface Kind {
  readonly name: string;
  /**
   * KaraFun's trial listens at port 443 and so runs as root alone. Where `process.getuid` doesn't
   * exist, as on Windows, the comparison gives false and its tests are skipped.
   */
  readonly canRun: boolean;
  readonly start: () => Promise<SubscriptionTrial>;
  /** What the host reads when he has signed out, when he has to sign in, and when a saved sign-in can't be used now. */
  readonly changed: string;
  readonly signIn: string;
  readonly locked: string;
  /**
   * What the account says when `restore` got no answer from the service. The sign-in stays saved
   * and is tried again.
   */
  readonly away: string;
  /** Song 17 as the service has it, and the names of its files. */
  readonly recording: Buffer;
  /**
   * In sorted order, as the test sorts the names it reads. An entry may be a matcher in place of a
   * string, hence `unknown`.
   */
  readonly files: readonly unknown[];
  /** What a service may give in place of a recording, by what the host reads then. */
  readonly troubles: Readonly<Record<string, Trouble['answer'] & {}>>;
}

/**
 * For calls that nobody breaks off: the controller isn't kept, so nothing can abort this signal.
 */
const never = new AbortController().signal;
const answer = (status: number, type: string, content: string | Buffer) => ({ status, type, content });
/**
 * In `troubles` the key is the exact sentence the host reads and the value is the answer that
 * leads to it. The kit filled with zeros, for instance, has the right length and arrives whole, so
 * only a look at its container can refuse it.
 */
const KINDS: readonly Kind[] = [
  {
    name: 'KaraFun',
    canRun: process.getuid?.() === 0,
    start: karaFunTrial,
    changed: 'The KaraFun account changed. Sign in and retry.',
    signIn: 'Sign in to KaraFun in Sources, then press Play to continue.',
    locked: 'Secure storage is temporarily unavailable. Unlock it and retry your saved sign-in.',
    away: 'Saved sign-in could not be checked. Check the connection and retry.',
    recording: kitOf(17),
    files: [expect.stringMatching(/^catalog-17-[\da-f]{32}\.kit$/)],
    troubles: {
      'The KaraFun song was incomplete or could not be verified. Retry preparation.': 'half',
      'KaraFun did not provide the song. Check the account and retry preparation.': answer(404, '', ''),
      'The KaraFun recording is incomplete or has an invalid container.': answer(200, '', kitOf(17).fill(0)),
    },
  },
  {
    name: 'Party Tyme',
    canRun: true,
    start: partyTymeTrial,
    changed: 'The Party Tyme account changed. Sign in and press Play again.',
    signIn: 'Connect Party Tyme Premium in Sources, then press Play.',
    locked: 'Saved Party Tyme sign-in could not be opened. Unlock secure storage or reconnect in Sources.',
    away: 'Party Tyme could not be reached. Check the connection and retry.',
    recording: VIDEO,
    files: ['17.mp4', '17.mp4.json'],
    troubles: {
      'Party Tyme video download was incomplete. Retry.': 'half',
      'Party Tyme video could not be loaded. Reconnect and retry.': answer(200, 'text/html', 'Sorry'),
      'Party Tyme returned an unsupported video.': answer(200, 'video/mp4', 'no video at all'),
      'Party Tyme returned an unsupported video location.': {
        ...answer(302, '', ''),
        headers: { location: 'https://elsewhere.example/a.mp4' },
      },
    },
  },
];

describe.each(KINDS)('$name:', (kind) => {
  const { changed, signIn, locked, away } = kind;
  const test = anyTest.runIf(kind.canRun);
  let trial: SubscriptionTrial;
  beforeEach(async () => {
    trial = await kind.start();
  });
  afterEach(() => trial.end());

  // These helpers go through `trial` at each call, so after a restart they tell of the new
  // provider.
  const state = () => trial.provider.account.status.state;
  // Saved sign-ins are the `.bin` files of the profile folder. The trial's `login.txt` lies there
  // too and doesn't count.
  const vaults = () => readdirSync(trial.running.profileFolder).filter((name) => name.endsWith('.bin'));
  const mediaOf = (versionId: string) => trial.running.store.media(versionId);
  const progress = (versionId: string) => trial.provider.songs.progress(versionId);

  test('a sign-in comes back after a restart, and signing out forgets it', async () => {
    await trial.provider.signInWithFile();
    expect(trial.provider.account.status).toMatchObject({ state: 'connected', persistence: 'os-protected' });
    // Kept for comparison: after the restart the same account must get the same scope.
    const scope = trial.provider.account.signIn?.accountScope;
    for (const name of vaults()) {
      // Latin-1 gives one character for each byte, so a name, password or session written in plain
      // text would be found between any other bytes.
      const content = readFileSync(join(trial.running.profileFolder, name), 'latin1');
      expect(content).not.toMatch(/ana|pa ss|session-/);
    }
    await trial.restart().restore();
    expect(trial.provider.account.signIn?.accountScope).toBe(scope);
    await trial.provider.account.disconnect();
    expect(vaults()).toEqual([]);
    // With nothing saved, `restore` ends quietly: disconnected, and no message as if something had
    // failed.
    await trial.restart().restore();
    expect(trial.provider.account.status).toMatchObject({ state: 'disconnected', message: null });
  });

  test('a saved sign-in waits while the store for secrets is locked, and comes by itself once there is a line', async () => {
    await trial.provider.signInWithFile();
    trial.secrets.isLocked = true;
    const provider = trial.restart();
    const { account } = provider;
    await provider.restore();
    // A locked store mustn't cost the host his sign-in, so the status offers to try the saved one
    // again.
    expect(account.status).toMatchObject({ state: 'disconnected', message: locked, retrySavedSignIn: true });
    trial.secrets.isLocked = false;
    // The store is open now, but the service can't be reached. The message changes from `locked`
    // to `away`, which shows how far the second `restore` came.
    trial.service.trouble('/', { answer: 'cut' });
    await provider.restore();
    expect(account.status).toMatchObject({ state: 'disconnected', message: away, retrySavedSignIn: true });
    trial.service.trouble('/', null);
    // Nobody calls `restore` here. The account has to try again by itself, and the poll waits for
    // that.
    await expect.poll(state).toBe('connected');
  });

  test('who signs out while there is no line stays out', async () => {
    await trial.provider.signInWithFile();
    trial.service.trouble('/', { answer: 'cut' });
    await trial.restart().restore();
    // The status is already disconnected at this point, yet signing out still has work to do: it
    // must end the tries that go on in the background.
    await trial.provider.account.disconnect();
    trial.service.trouble('/', null);
    // Counted after the line is back, so a request beyond this number can only come from a try
    // that wasn't stopped.
    const { length } = trial.service.seen;
    // Longer than the pause before it would be tried again.
    await wait(1500);
    expect(trial.service.seen).toHaveLength(length);
  });

  test('Play right after a restart waits for the saved sign-in, and says when nobody answers it', async () => {
    await trial.provider.signInWithFile();
    const song = await trial.queue('17');
    // `restore` isn't awaited, so `authorise` comes while the sign-in is still on its way. The
    // song was brought before, which leaves the account as the only thing to wait for.
    const playAtOnce = (trouble: Trouble) => {
      trial.service.trouble('/', trouble);
      const provider = trial.restart();
      void provider.restore();
      return provider.songs.authorise(song, never);
    };
    // The same delay of 100 ms with two ends: when the line is cut, the wait ends in a refusal;
    // when the answer comes, Play gets its permission, with an `ended` signal that hasn't fired.
    await expect(playAtOnce({ lateMs: 100, answer: 'cut' })).rejects.toThrow(/could not be reached/);
    expect(await playAtOnce({ lateMs: 100 })).toMatchObject({ ended: { aborted: false } });
    // The system asks for the password of its store, and nobody sees it.
    trial.secrets.read = () => new Promise(() => {});
    // Every time limit made from here on has run out at once, so the test needn't sit through the
    // real one. `onTestFinished` puts the real function back even if the test fails.
    vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => AbortSignal.abort(new DOMException('', 'TimeoutError')));
    onTestFinished(() => void vi.restoreAllMocks());
    await expect(playAtOnce({})).rejects.toThrow(/could not be reached/);
  });

  test('while the system asks for the password of its store, the host can quit', async () => {
    await trial.provider.signInWithFile();
    const song = await trial.queue('17');
    // The read never settles, so neither the sign-in nor the song that waits for it can finish.
    // There is nothing to compare at the end: if `shutdown` waited for them, the test would run
    // into its time limit.
    trial.secrets.read = () => new Promise(() => {});
    const provider = trial.restart();
    void provider.restore();
    provider.songs.prepare(song);
    await provider.shutdown();
  });

  test('who signs out while his sign-in is being saved stays out', async () => {
    const { account } = trial.provider;
    const { write } = trial.secrets;
    let signedOut: Promise<void> | null = null;
    // Signs out in the middle of saving, at the first write only, because `??=` skips the call
    // once there is a promise. The secret is still written afterwards, so the later `restore`
    // shows whether anything usable was left behind.
    trial.secrets.write = (name, secret) => {
      signedOut ??= account.disconnect();
      return write(name, secret);
    };
    await trial.provider.signInWithFile();
    await signedOut;
    expect(state()).toBe('disconnected');
    await trial.restart().restore();
    expect(trial.provider.account.status).toMatchObject({ state: 'disconnected', message: null });
  });

  test('a queued song is brought, stays for the next run, and plays as long as the account holds', async () => {
    await trial.provider.signInWithFile();
    const song = await trial.queue('17');
    const path = mediaOf(song.id)?.path ?? '';
    expect(readFileSync(path).equals(kind.recording)).toBe(true);
    expect(readdirSync(dirname(path)).sort()).toEqual(kind.files);

    await trial.restart().restore();
    const right = await trial.provider.songs.authorise(song, never);
    // Still the one download from before the restart: the kept file was good enough for Play.
    expect(trial.asked(trial.recordings)).toBe(1);

    trial.replaceRecording();
    // The kept file no longer matches, so Play is refused. The pattern allows two beginnings, as
    // the services word it differently. The new recording is fetched meanwhile, which makes two
    // downloads in all.
    await expect(trial.provider.songs.authorise(song, never)).rejects.toThrow(/^(Preparing|The KaraFun recording)/);
    await trial.provider.songs.idle();
    await trial.provider.songs.authorise(song, never);
    expect(trial.asked(trial.recordings)).toBe(2);

    await trial.provider.account.disconnect();
    // The permission given earlier ends with the account, and its reason is the sentence the host
    // reads.
    expect(right?.ended.reason.message).toBe(changed);
    expect(progress(song.id)).toMatchObject({ phase: 'failed', failure: signIn });
    expect(trial.provider.songs.obstacle(song, true)).toBe(signIn);
    await expect.poll(() => trial.services.preparation.isLost(song.id)).toBe(true);
    // `prepare` throws at once, while `authorise` gives a promise that rejects, so the two are
    // checked in different ways.
    expect(() => trial.provider.songs.prepare(song)).toThrow(signIn);
    await expect(trial.provider.songs.authorise(song, never)).rejects.toThrow(/in Sources before/);
  });

  test('a download that the host signs out of ends, and goes on with the next sign-in', async () => {
    await trial.provider.signInWithFile();
    trial.service.trouble(trial.recordings, { answer: 'drops' });
    // Not awaited yet, since `queue` resolves only when nothing is on its way any more, and the
    // sign-out has to fall into the download.
    const queued = trial.queue('17');
    await expect.poll(() => progress('song-17')?.phase).toBe('downloading');
    await trial.provider.account.disconnect();
    const { id } = await queued;
    expect(mediaOf(id)).toBeNull();
    trial.service.trouble(trial.recordings, null);
    // Nobody asks for the song again. The sign-in tells the songs that the account changed, and
    // the queued one is taken up from there.
    await trial.provider.signInWithFile();
    await trial.provider.songs.idle();
    expect(existsSync(mediaOf(id)?.path ?? '')).toBe(true);
  });

  test('whoever quits in mid-download waits for nothing, and leaves nothing half done', async () => {
    await trial.provider.signInWithFile();
    trial.service.trouble(trial.recordings, { answer: 'drops' });
    const queued = trial.queue('17');
    await expect.poll(() => progress('song-17')?.phase).toBe('downloading');
    await trial.provider.shutdown();
    await queued;
    expect(mediaOf('song-17')).toBeNull();
    // The account's folder may stay, but it has to be empty, without a part of the download in it.
    const [account = ''] = readdirSync(trial.services.mediaFolders.kept(trial.kind));
    expect(readdirSync(join(trial.services.mediaFolders.kept(trial.kind), account))).toEqual([]);
    // Quitting isn't signing out: the saved sign-in is still there for the next run.
    expect(vaults()).not.toEqual([]);
  });

  test('a download that the show no longer allows ends, and comes once it does', async () => {
    await trial.provider.signInWithFile();
    trial.service.trouble(trial.recordings, { answer: 'never' });
    // `request` in place of `queue`: with a service that never answers, waiting for `idle` here
    // would not end.
    const { id } = await trial.request('17');
    await expect.poll(() => trial.asked(trial.recordings)).toBe(1);
    const { policy } = trial.running.state;
    // The exclusion has to break off the open request, or the `idle` below would never resolve.
    // Setting the old policy again brings the song without a new request from the host.
    trial.running.perform({ type: 'setPolicy', policy: { ...policy, excludeVersionIds: [id] } }, 'host');
    await trial.provider.songs.idle();
    expect(mediaOf(id)).toBeNull();
    trial.service.trouble(trial.recordings, null);
    trial.running.perform({ type: 'setPolicy', policy }, 'host');
    await trial.provider.songs.idle();
    expect(mediaOf(id)).not.toBeNull();
  });

  test('without an answer a song waits on in place of failing', async () => {
    await trial.provider.signInWithFile();
    trial.service.trouble(trial.recordings, { answer: 'cut' });
    const song = await trial.queue('17');
    // A song that waits counts as idle, otherwise `queue` would not have come back. It carries no
    // failure, and a later `prepare` takes it up.
    expect(progress(song.id)).toMatchObject({ phase: 'waiting', failure: null });
    trial.service.trouble(trial.recordings, null);
    trial.provider.songs.prepare(song);
    await trial.provider.songs.idle();
    expect(mediaOf(song.id)).not.toBeNull();
  });

  test('a recording that was kept is compared once with each sign-in, and replaced before anybody sings it', async () => {
    await trial.provider.signInWithFile();
    const { id } = await trial.queue('17');
    const { fingerprint } = mediaOf(id) ?? {};
    trial.replaceRecording();
    await trial.restart().restore();
    await trial.provider.songs.idle();
    // One download from the first run and one after the restart, though nobody pressed Play: the
    // sign-in alone set off the comparison.
    expect(trial.asked(trial.recordings)).toBe(2);
    // Only KaraFun's replacement has other bytes, so only there must the fingerprint change.
    if (trial.kind === 'karafun') expect(mediaOf(id)?.fingerprint).not.toBe(fingerprint);

    // Following the queue again under the same sign-in must not send a single request, whether for
    // a comparison or a download.
    const seen = trial.service.seen.length;
    trial.services.preparation.followQueue();
    await trial.provider.songs.idle();
    expect(trial.service.seen).toHaveLength(seen);
  });

  test.each<[string, Trouble]>([
    ['is cut', { answer: 'cut' }],
    ['hangs', { answer: 'never' }],
  ])('while the line %s no song of the service can start, and when it is back they tell', async (_, trouble) => {
    await trial.provider.signInWithFile();
    const song = await trial.queue('17');
    const other = await trial.queue('18');
    const { preparation } = trial.services;
    expect(preparation.hindrance(other.id)).toBeNull();
    trial.service.trouble('/', trouble);
    // The limit of 300 ms matters for the line that hangs, where no error would ever come from the
    // service.
    await expect(trial.provider.songs.authorise(song, AbortSignal.timeout(300))).rejects.toThrow(
      /could not be reached/,
    );
    // Only song 17 was tried, yet 18 is held up too, because the line is the same for both. It is
    // missing for now and not lost, which would be left for the host to settle.
    expect(preparation.hindrance(other.id)).toMatch(/could not be reached/);
    await expect.poll(() => preparation.missingSongs).toEqual(new Set([song.id, other.id]));
    expect(preparation.isLost(other.id)).toBe(false);
    // Somebody asks for a song.
    preparation.followQueue();
    trial.service.trouble('/', null);
    const seen = trial.service.seen.length;
    // As the queue does every now and then.
    trial.provider.songs.prepare(song);
    // An answer for song 17 is enough to free 18 as well.
    await expect.poll(() => preparation.hindrance(other.id)).toBeNull();
    await trial.provider.songs.idle();
    // Song 18: the digits may also stand in a port or a time.
    expect(trial.service.seen.slice(seen).filter(({ path, search }) => /\b18\b/.test(`${path}?${search}`))).toEqual([]);
    await expect.poll(() => preparation.missingSongs).toEqual(new Set());
  });

  test('after a start without a line the songs wait for the saved sign-in, and not for the host', async () => {
    await trial.provider.signInWithFile();
    const song = await trial.queue('17');
    trial.service.trouble('/', { answer: 'cut' });
    await trial.restart().restore();
    const { preparation } = trial.services;
    // An obstacle is something the host has to clear, such as signing in. Here he can do nothing,
    // so the song has a hindrance instead, which goes once the saved sign-in gets through.
    expect(preparation.obstacle(song)).toBeNull();
    expect(preparation.hindrance(song.id)).toMatch(/could not be reached/);
    await expect.poll(() => preparation.missingSongs).toEqual(new Set([song.id]));
    trial.service.trouble('/', null);
    await expect.poll(() => preparation.hindrance(song.id)).toBeNull();
  });

  test('a service that has trouble of its own keeps no recording from its start', async () => {
    await trial.provider.signInWithFile();
    const song = await trial.queue('17');
    trial.service.trouble('/', { answer: answer(503, '', '') });
    // An answer of 503 shows that the line itself holds. The error is one that passes, and
    // afterwards neither an obstacle nor a delay is left on the song.
    await expect(trial.provider.songs.authorise(song, never)).rejects.toBeInstanceOf(PassingTrouble);
    expect(trial.provider.songs.obstacle(song, true)).toBeNull();
    expect(trial.provider.songs.delay(song)).toBeNull();
  });

  test('a line that goes dead in mid-download is no failure either', async () => {
    await trial.provider.signInWithFile();
    trial.service.trouble(trial.recordings, { answer: 'half' });
    const { preparation } = trial.services;
    // Half a recording alone would be a failure, as `troubles` says. Here the line is cut as soon
    // as the download reports progress, so the song has to wait for the line instead.
    const progressed = () => {
      if (progress('song-17')?.phase === 'downloading') trial.service.trouble('/', { answer: 'cut' });
    };
    trial.services.preparation = { ...preparation, progressed };
    const { id } = await trial.queue('17');
    expect(progress(id)).toMatchObject({ phase: 'waiting', failure: null });
  });

  test('the song that is sung isn’t brought anew, unless its file is gone', async () => {
    await trial.provider.signInWithFile();
    const song = await trial.queue('17');
    await trial.provider.songs.authorise(song, never);
    // Brings the song onto the stage and leaves it paused. A paused performance still counts as
    // being sung.
    for (const command of [{ type: 'stage' }, { type: 'start', generationId: 'g1' }, { type: 'pause' }] as const) {
      trial.running.perform(command, 'host');
    }
    trial.replaceRecording();
    // Play goes on with the kept file although the service has another one by now, and the count
    // stays at one download.
    await trial.provider.songs.authorise(song, never);
    expect(trial.asked(trial.recordings)).toBe(1);
    expect(() => trial.provider.songs.prepare(song)).toThrow('Stop this performance first');
    // With the folder of the account, as a host does who needs the room.
    rmSync(dirname(mediaOf(song.id)?.path ?? ''), { recursive: true });
    // With the file gone there is nothing left to protect, so the same call that threw above now
    // starts a download, the second.
    expect(trial.provider.songs.prepare(song)).toMatch(/^Preparing/);
    await trial.provider.songs.idle();
    await trial.provider.songs.authorise(song, never);
    expect(trial.asked(trial.recordings)).toBe(2);
  });

  test('without a store for secrets the sign-in and its songs go with this run', async () => {
    // Locked before the sign-in, so nothing can be saved. The account works from memory, and its
    // recordings go to the temporary folder rather than to the kept one.
    trial.secrets.isLocked = true;
    await trial.provider.signInWithFile();
    expect(trial.provider.account.status).toMatchObject({ state: 'connected', persistence: 'memory-only' });
    const { id } = await trial.queue('17');
    const { mediaFolders } = trial.services;
    expect(existsSync(mediaFolders.kept(trial.kind))).toBe(false);
    expect(mediaOf(id)?.path).toContain(mediaFolders.temporary());
    expect(vaults()).toEqual([]);
  });

  test.each(Object.entries(kind.troubles))(
    'what isn’t the recording leaves nothing behind but “%s”',
    async (sentence, given) => {
      await trial.provider.signInWithFile();
      trial.service.trouble(trial.recordings, { answer: given });
      const { id } = await trial.queue('17');
      expect(progress(id)?.failure).toBe(sentence);
      // The one entry is the account's folder. The listing is recursive, so a partial file inside
      // it would make two.
      expect(readdirSync(trial.services.mediaFolders.kept(trial.kind), { recursive: true })).toHaveLength(1);
      expect(mediaOf(id)).toBeNull();
    },
  );
});
