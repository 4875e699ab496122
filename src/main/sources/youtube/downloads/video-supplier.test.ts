/*
 * Drives the real supplier, queue and song preparation against a shell script in the place of
 * yt-dlp, with real files in a trial profile. A test adds a video whose id tells the script how to
 * behave, requests it, waits for `supplier.idle()` and then looks at the store, the cache folder,
 * the last job and the failures. `changed` is the supplier's notification, which a test may
 * replace to watch a job or to step in while it runs.
 */
import { createHash, randomUUID } from 'node:crypto';
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { standInYtDlp } from '../../../../../test/fixtures/stand-in-yt-dlp.ts';
import type { Desktop } from '../../../../platform/platform.ts';
import { fingerprintMedia } from '../../../media/fingerprint-media.ts';
import { createSongPreparation } from '../../../preparation/song-preparation.ts';
import { UNCONNECTED } from '../../../preparation/unconnected-songs.fixture.ts';
import { mediaToolsAnswers } from '../../../programs/media-tool-channels.ts';
import { YT_DLP_INSTALLATION } from '../../../programs/yt-dlp-program.ts';
import { type RunningTrial, runningTrial } from '../../../running.fixture.ts';
import { LeftFolders } from './left-folders.ts';
import { VideoSupplier } from './video-supplier.ts';

/** The line to YouTube, which is asked for only when yt-dlp has failed. */
vi.mock(import('node:net'), async (original) => {
  const net = await original();
  // Port 1 of this computer, where normally nothing listens: the line counts as dead on whatever
  // network the tests run.
  return { ...net, connect: (() => net.connect({ host: '127.0.0.1', port: 1 })) as typeof net.connect };
});

/** Does what the first word of the video's id says. */
const YT_DLP = `
video() { printf '\\0\\0\\0\\040ftypisom and a song' > video.mp4; }
echo begun >> "$0.log"
case $id in
  good*) echo "QMR_ID:$id"; echo 'QMR_PROGRESS: 50.0%'; video;;
  loud*) echo "QMR_ID:$id"; yes 'QMR_PROGRESS: 50.0%' | head -n 100000; video;;
  slow*) echo "QMR_ID:$id"; echo 'QMR_PROGRESS: 50.0%'; echo part > video.mp4.part; sleep 60;;
  text*) echo "QMR_ID:$id"; echo 'this is no video at all' > video.mp4;;
  mute*) video;;
  both*) echo "QMR_ID:$id"; echo QMR_ID:another_one; video;;
  vast*) echo "QMR_ID:$id";;
  old*) exit 2;;
esac
`;

let trial: RunningTrial;
let supplier: VideoSupplier;
let left: LeftFolders;
/**
 * The script's path. It appends a line to a log of the same name at each run, which `timesBegun`
 * counts.
 */
let program: string;
let cache: string;
let trash: string;
let changed: () => void;

beforeEach(() => {
  trial = runningTrial();
  const { running, services } = trial;
  program = standInYtDlp(running.profileFolder, YT_DLP);
  // Built from the real path, since saved videos are stored under the path as the drive spells it.
  cache = join(realpathSync(running.profileFolder), 'videos');
  running.writeSettings({ ...running.settings, ytDlpExecutable: program, karaokeNerdsCacheDirectory: cache });
  trash = join(running.profileFolder, 'trash');
  mkdirSync(trash);
  // A random name for each, so that videos of the same name don't replace one another and the
  // entries can be counted. Without the trash folder the rename fails, which is how a test takes
  // the trash away.
  const moveToTrash = async (path: string) => renameSync(path, join(trash, randomUUID()));
  trial.parts.desktop = { programs: { moveToTrash } } as Partial<Desktop> as Desktop;
  changed = () => {};
  left = new LeftFolders(running.profileFolder, () => {});
  const connection = { isThere: true, watch: () => () => {} };
  // `changed` is wrapped in a function, so that one set later by a test is called too. The
  // connection is there throughout and never reports a change.
  supplier = new VideoSupplier(running, services, fingerprintMedia, left, () => changed(), connection);
  // Set after the supplier exists, because the preparation is what carries a request in the show
  // over to it.
  services.preparation = createSongPreparation(running, services, { ...UNCONNECTED, youtube: supplier });
});
afterEach(async () => {
  // Before the trial is closed, so that no download is still at work in its profile.
  await supplier.shutdown();
  trial.close();
});

/**
 * Ids are filled up to 11 characters: "good" becomes "good_______". Title and artist are chosen to
 * be impossible as file names: "AC/DC?" turns into "AC_DC_", and "Con", a device name on Windows,
 * into "_Con".
 */
const addVideo = (id: string, videoId = id.padEnd(11, '_')) => {
  const version = { id, title: 'AC/DC?', artist: 'Con', rating: 'clean', source: { provider: 'youtube', videoId } };
  trial.running.perform({ type: 'addVersion', version: version as never }, 'host');
};
const request = (versionId: string) =>
  trial.running.perform({ type: 'request', requestId: `r-${versionId}`, singerId: null, versionId }, 'host');
const phase = (wanted: string) =>
  new Promise<void>((resolve) => {
    // Replaces the test's `changed` and asks once by itself, in case the phase is already reached.
    changed = () => supplier.job?.phase === wanted && resolve();
    changed();
  });
const files = () => (existsSync(cache) ? readdirSync(cache, { recursive: true, withFileTypes: true }) : []);
const fileNames = () =>
  files()
    .filter((entry) => entry.isFile())
    .map(({ name }) => name)
    .sort();
const timesBegun = () =>
  existsSync(`${program}.log`) ? readFileSync(`${program}.log`, 'utf8').split('\n').length - 1 : 0;

test('the video of a requested song is saved beside its marker, and anybody else takes it from there', async () => {
  addVideo('good');
  request('good');
  await supplier.idle();
  const media = trial.running.store.media('good');
  expect(media?.path).toBe(join(cache, 'youtube/_Con/_Con - AC_DC_.mp4'));
  const fingerprint = createHash('sha256')
    .update(readFileSync(String(media?.path)))
    .digest('hex');
  expect(media?.fingerprint).toBe(fingerprint);
  // The marker is compared to the letter, with its order of fields and the line break at the end.
  expect(readFileSync(`${media?.path}.qmr.json`, 'utf8')).toBe(
    `{"format":1,"provider":"youtube","videoId":"good_______","fingerprint":"${fingerprint}"}\n`,
  );
  expect(fileNames()).toHaveLength(2);

  addVideo('same', 'good_______');
  // Another version with the same video id: it gets the file that is there, without a run of
  // yt-dlp.
  supplier.queue.wish('same');
  await supplier.idle();
  expect(trial.running.store.media('same')?.path).toBe(media?.path);
  addVideo('good-2');
  supplier.queue.wish('good-2');
  await supplier.idle();
  // Artist and title are the same as before, so the plain name is taken and the one with the video
  // id is used.
  expect(trial.running.store.media('good-2')?.path).toBe(join(cache, 'youtube/_Con/_Con - AC_DC_ [good-2_____].mp4'));
  // One run for "good" and one for "good-2"; "same" needed none.
  expect(timesBegun()).toBe(2);
});

test.each([
  ['text', 'Invalid downloaded video.'],
  ['mute', 'The download did not confirm the selected YouTube recording.'],
  ['both', 'The download did not confirm the selected YouTube recording.'],
  ['vast', 'This video is larger than 2 GB. Choose another recording of the song.'],
  [
    'old',
    `This yt-dlp is too old. Install the newest with ${YT_DLP_INSTALLATION} or choose a newer one in Preferences.`,
  ],
])('"%s" is no video, and leaves nothing', async (id, sentence) => {
  addVideo(id);
  request(id);
  await supplier.idle();
  expect(supplier.queue.failureOf(id)).toBe(sentence);
  expect(supplier.job).toMatchObject({ phase: 'failed', message: sentence });
  // Neither a link in the store nor a file in the cache, not even a marker.
  expect([trial.running.store.media(id), fileNames()]).toEqual([null, []]);
});

test('without a yt-dlp that does, the host reads how to get one here', async () => {
  const { running, services, parts } = trial;
  // With another home and an empty search path, a yt-dlp installed on the computer that runs the
  // tests isn't found.
  vi.stubEnv('HOME', running.profileFolder);
  vi.stubEnv('PATH', '');
  onTestFinished(() => void vi.unstubAllEnvs());
  // Each call takes an id of its own, so the answer can't be a failure left from an earlier one.
  const failureWith = async (ytDlpExecutable: string, id: string) => {
    running.writeSettings({ ...running.settings, ytDlpExecutable });
    addVideo(id);
    request(id);
    await supplier.idle();
    return supplier.queue.failureOf(id);
  };
  const { mediaToolStatus } = mediaToolsAnswers(running, services);
  expect(await mediaToolStatus('stable')).toMatchObject({ ytDlpVersion: null, installYtDlpWith: YT_DLP_INSTALLATION });
  expect(await failureWith('', 'good-1')).toBe(`yt-dlp was not found. Install it with ${YT_DLP_INSTALLATION}.`);
  expect(await failureWith('/gone', 'good-2')).toBe(
    'yt-dlp was not found. Correct your custom executable in Preferences.',
  );
  // Where pipx puts it.
  mkdirSync(join(running.profileFolder, '.local/bin'), { recursive: true });
  symlinkSync(program, join(running.profileFolder, '.local/bin/yt-dlp'));
  expect(await failureWith('', 'good-3')).toBeNull();
  expect(await mediaToolStatus('stable')).toMatchObject({ ytDlpVersion: null, installYtDlpWith: null });

  const builds = { 'stable-2026.11.23-yt-dlp_linux': { bytes: 1, sha256: '0'.repeat(64) } };
  // With a build on offer for download, the advice changes from the install command to preparing
  // that build.
  parts.deployment = { ...running.deployment, ytDlp: { origin: 'https://releases.example', assetOrigins: [], builds } };
  // The yt-dlp in the home folder is still there, but a custom path that leads nowhere isn't
  // replaced by it.
  expect(await failureWith('/gone', 'good-4')).toBe(
    'yt-dlp was not found. Prepare a managed build or correct your custom executable in Preferences.',
  );
  expect(await failureWith(program, 'old')).toBe(
    'This yt-dlp is too old. Prepare a managed build or choose a newer one in Preferences.',
  );
});

test('however much yt-dlp prints, the host’s windows hear of it a few times a second', async () => {
  addVideo('loud');
  let times = 0;
  // Counts the notifications: the script prints 100000 lines of progress, and fewer than 100 may
  // come through.
  changed = () => {
    times += 1;
  };
  request('loud');
  await supplier.idle();
  expect(supplier.job?.phase).toBe('completed');
  expect(times).toBeLessThan(100);
});

test('only a video that outlives the night is told to be saved permanently', async () => {
  const { running } = trial;
  for (const [id, retainRemoteMedia, message] of [
    ['good-1', true, 'Video saved permanently on the host drive.'],
    ['good-2', false, 'Video saved until you quit.'],
  ] as const) {
    running.writeSettings({ ...running.settings, retainRemoteMedia });
    addVideo(id);
    request(id);
    await supplier.idle();
    expect(supplier.job).toMatchObject({ phase: 'completed', message });
    // Kept videos lie in the cache folder, the others outside it.
    expect(running.store.media(id)?.path.startsWith(cache)).toBe(retainRemoteMedia);
  }
});

const videoOf = (id: string) => trial.running.store.media(id);

test('only a saved video that has changed is fetched again, and goes to the trash for the new one', async () => {
  // The first of them has the name without an id.
  for (const id of ['good-1', 'good']) {
    addVideo(id);
    request(id);
  }
  await supplier.idle();
  const saved = ['good-1', 'good'].map(videoOf);
  // An untouched video is refused, so retrying can't cost a sound file.
  expect(await supplier.retry('good')).toBe(false);
  for (const times of [1, 2, 3]) {
    for (const media of saved) {
      // One more character changes the fingerprint, and with it the video counts as damaged.
      appendFileSync(String(media?.path), '!');
      expect(await supplier.retry(String(media?.id))).toBe(true);
    }
    await supplier.idle();
    // Path and fingerprint are as at first: the new video takes over the old name instead of
    // moving to the other one each time.
    expect(['good-1', 'good'].map(videoOf)).toEqual(saved);
    expect([await supplier.retry('good-1'), await supplier.retry('good')]).toEqual([false, false]);
    // Two videos and two markers stay in the cache, while the trash gains one entry for each
    // damaged video: 2, 4, then 6.
    expect([fileNames().length, readdirSync(trash).length]).toEqual([4, 2 * times]);
  }
});

test('a damaged video stays where it is when the download fails, when it isn’t ours alone, and without a trash', async () => {
  addVideo('good');
  request('good');
  await supplier.idle();
  const path = String(videoOf('good')?.path);
  appendFileSync(path, '!');
  const damaged = readFileSync(path);
  const { running } = trial;

  running.writeSettings({ ...running.settings, ytDlpExecutable: standInYtDlp(trash, 'exit 1') });
  await supplier.retry('good');
  await supplier.idle();
  // The old file may leave its place only once a new one has arrived.
  expect(readFileSync(path)).toEqual(damaged);
  running.writeSettings({ ...running.settings, ytDlpExecutable: program });

  // The host has imported the edited video as a song of his own.
  running.store.moveMedia([{ id: 'own', path, fingerprint: createHash('sha256').update(damaged).digest('hex') }]);
  await supplier.retry('good');
  await supplier.idle();
  const second = String(videoOf('good')?.path);
  expect(second).not.toBe(path);
  expect(readFileSync(path)).toEqual(damaged);

  rmSync(trash, { recursive: true });
  appendFileSync(second, '!');
  await supplier.retry('good');
  await supplier.idle();
  // The first name is held by the host's own song, the second by the damaged video that can't be
  // moved.
  expect(supplier.queue.failureOf('good')).toMatch(/^Both cache filenames are occupied/);
  expect(readFileSync(second, 'utf8')).toMatch(/!$/);

  // The host follows that advice, and doesn't know of the markers.
  for (const name of fileNames().filter((name) => name.endsWith('.mp4'))) rmSync(join(dirname(path), name));
  await supplier.retry('good');
  await supplier.idle();
  // Markers without their videos don't block a name: the first one is used again.
  expect(videoOf('good')?.path).toBe(path);
  expect(await supplier.retry('good')).toBe(false);
});

test('a damaged video that a dead line keeps from coming anew comes with the connection', async () => {
  const { running } = trial;
  addVideo('good');
  addVideo('good-1');
  request('good');
  await supplier.idle();
  appendFileSync(String(videoOf('good')?.path), '!');
  running.writeSettings({ ...running.settings, ytDlpExecutable: standInYtDlp(trash, 'exit 1') });
  await supplier.retry('good');
  await supplier.idle();
  // The program fails and the line is dead, so the failure is put down to the connection and the
  // song stays due.
  expect(supplier.queue.failureOf('good')).toMatch(/The download goes on by itself.$/);
  running.writeSettings({ ...running.settings, ytDlpExecutable: program });
  // Whoever asks for a song tries the line.
  await supplier.retry('good-1');
  await supplier.idle();
  expect(await supplier.retry('good')).toBe(false);
});

test('a lost video comes again by itself', async () => {
  addVideo('good');
  request('good');
  await supplier.idle();
  rmSync(cache, { recursive: true });
  // Stands for a check that has found the file missing. The broadcast makes the supplier look at
  // it; nobody requests or retries the song.
  trial.services.mediaReview = { ...trial.services.mediaReview, goneFiles: new Set(['good']) };
  trial.running.broadcast();
  await supplier.idle();
  expect(existsSync(String(trial.running.store.media('good')?.path))).toBe(true);
});

test('a video that has failed for one singer is fetched anew for the next, and not before he asks', async () => {
  const { policy } = trial.running.state;
  addVideo('text');
  request('text');
  await supplier.idle();
  // Forbidding the song and allowing it again changes the show twice, and neither change may bring
  // the failed download back.
  for (const excludeVersionIds of [['text'], []]) {
    trial.running.perform({ type: 'setPolicy', policy: { ...policy, excludeVersionIds } }, 'host');
  }
  addVideo('good');
  request('good');
  await supplier.idle();
  // One run for "text" and one for "good"; the new request below makes it three.
  expect(timesBegun()).toBe(2);
  trial.running.perform({ type: 'request', requestId: 'later', singerId: null, versionId: 'text' }, 'host');
  await supplier.idle();
  expect(timesBegun()).toBe(3);
});

test('a song that gets another file meanwhile keeps that one', async () => {
  addVideo('good');
  const own = { id: 'good', path: join(trial.running.profileFolder, 'own.mp4'), fingerprint: 'f'.repeat(64) };
  changed = () => {
    // Steps in between the download and its saving. The supplier has to notice that the song's
    // link has changed and leave the new one in place.
    if (supplier.job?.phase === 'verifying') trial.running.store.moveMedia([own]);
  };
  request('good');
  await supplier.idle();
  expect(trial.running.store.media('good')).toEqual(own);
  expect(supplier.queue.failureOf('good')).toMatch(/^The saved video link or source changed/);
});

test('a download ends when the host cancels it, and when the show no longer allows its song', async () => {
  addVideo('slow');
  request('slow');
  // Waits until the script really runs, which would then sleep for a minute.
  await phase('downloading');
  expect(supplier.cancel(String(supplier.job?.id))).toBe(true);
  await supplier.idle();
  expect(supplier.job?.phase).toBe('cancelled');
  // A cancelled download isn't listed as a failure, and its partial file is gone.
  expect([supplier.queue.failures, fileNames()]).toEqual([[], []]);
  // The job has ended, so there is nothing left to cancel.
  expect(supplier.cancel(String(supplier.job?.id))).toBe(false);

  supplier.queue.wish('slow');
  await phase('downloading');
  const { policy } = trial.running.state;
  trial.running.perform({ type: 'setPolicy', policy: { ...policy, excludeVersionIds: ['slow'] } }, 'host');
  await supplier.idle();
  // Ended by the show's rules, which is no failure either.
  expect([supplier.queue.failureOf('slow'), fileNames()]).toEqual([null, []]);
});

test('of a killed run goes what this profile has noted; what isn’t ours stays, and the host is told until it is gone', async () => {
  // Looks like a download folder but was never noted by `begin`, so it has to stay.
  const foreign = join(cache, '.qmr-youtube-CCCCCC');
  mkdirSync(foreign, { recursive: true });
  const { path: killed } = await left.begin(cache);
  const { path: odd } = await left.begin(cache);
  const folders = [killed, odd, foreign];
  for (const folder of folders) writeFileSync(join(folder, 'video.f137.mp4.part'), 'part');
  // A file that no download writes, which keeps the whole folder from being removed.
  writeFileSync(join(odd, 'diary.txt'), '');
  // A new object on the same profile plays the next start: it knows the folders from the notes
  // alone.
  const next = new LeftFolders(trial.running.profileFolder, () => {});
  await next.open();
  expect(folders.map((folder) => existsSync(folder))).toEqual([false, true, true]);
  expect(readdirSync(foreign)).toHaveLength(1);
  expect(next.notice?.message).toMatch(/^This download’s temporary folder changed/);

  // One more start still finds the note of the odd folder and tells of it again.
  const last = new LeftFolders(trial.running.profileFolder, () => {});
  await last.open();
  const opened: string[] = [];
  const open = async (path: string) => void opened.push(path);
  await last.view(last.notice?.id, open);
  rmSync(odd, { recursive: true });
  await last.view(last.notice?.id, open);
  // While the folder exists it is opened itself; once it is gone, the folder that held it.
  expect(opened).toEqual([odd, cache]);
  // The notice may go a moment after `view` has returned.
  await expect.poll(() => last.notice).toBeNull();
});
