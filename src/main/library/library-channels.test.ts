/*
 * Sends requests to the library's handlers as the host and checks the answers, the show's state
 * and what the store remembers. Each test gets a fresh trial and fresh services. It scripts the
 * host by setting `trial.choose` for the paths picked in a file dialog and `trial.press` for the
 * index of the button pressed in a message box. Most tests first fill the library with
 * `importSongs` and then act on the show through `perform`. Several leave a request unawaited on
 * purpose, to see what a second one gets meanwhile.
 */
import { mkdirSync, renameSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { canMakeDriveHang, hangingDrive } from '../../../test/fixtures/hanging-drive.ts';
import { type ImportJobProgress, library } from '../../bridges/library.ts';
import type { RequestMember } from '../../bridges/members.ts';
import { applyCommand } from '../../domain/show/apply-command.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import { validState } from '../../domain/show/valid-state.ts';
import type { MessageBox } from '../../platform/dialogs.ts';
import { fingerprintMedia } from '../media/fingerprint-media.ts';
import { MediaChecks } from '../media/media-checks.ts';
import { UnderWay } from '../under-way.ts';
import { type AnsweredQuestions, answeredQuestions } from '../window-channels.fixture.ts';
import { EmbeddedMetadata } from './embedded-metadata.ts';
import { createMediaReview } from './files/media-review.ts';
import { createLibraryImports } from './import/library-imports.ts';
import { type LibraryServices, libraryAnswers } from './library-channels.ts';
import { type LibraryTrial, libraryTrial } from './library-running.fixture.ts';
import { LyricPairImport } from './lyric-pairs/lyric-pair-import.ts';

let trial: LibraryTrial;
let services: LibraryServices;
let ask: AnsweredQuestions['ask'];

beforeEach(() => {
  trial = libraryTrial();
  // One instance for all services, so that a mark set by an import is seen by the handlers and by
  // `importEnded`.
  const underWay = new UnderWay();
  const { conversion } = new LyricPairImport(trial.running, underWay);
  services = {
    underWay,
    mediaChecks: new MediaChecks(),
    libraryImports: createLibraryImports(trial.running, underWay, conversion),
    mediaReview: createMediaReview(trial.running),
    embeddedMetadata: new EmbeddedMetadata(trial.running, fingerprintMedia),
  };
  const questions = answeredQuestions();
  ask = questions.ask;
  questions.channels.answer('host', library, libraryAnswers(trial.running, services));
});
afterEach(async () => {
  // A running import still uses the trial, so it has to end before the trial is closed.
  await services.libraryImports.shutdown();
  trial.close();
});

/**
 * Writes a file below the trial's folder, making the folders on the way. An existing file is
 * overwritten, which tests use to change a song's content after its import.
 */
function file(content: string, ...names: readonly string[]): string {
  const path = join(trial.folder, ...names);
  mkdirSync(join(path, '..'), { recursive: true });
  writeFileSync(path, content);
  return path;
}

/**
 * Applies a command as the host and saves the result, as a shortcut past the window. The envelope
 * is built from the current state, so its revision is never stale, and the number of receipts
 * gives the command its id: with three receipts it is `c3`. A refused command throws, so no test
 * goes on from a setup that failed.
 */
function perform(command: ShowCommand): void {
  const { showId, hostEpoch, revision, receipts } = trial.state;
  const actor = { role: 'host' as const, id: 'host' };
  const envelope = { commandId: `c${receipts.length}`, showId, hostEpoch, expectedRevision: revision, actor, command };
  const { state, outcome } = applyCommand(trial.state, envelope, trial.settings);
  if (!outcome.ok) throw new Error(outcome.message);
  trial.running.store.save(state);
  trial.state = state;
}

/**
 * Polls the `import` mark, which goes only after the job's promise has settled. The job's final
 * state can be read from then on.
 */
function importEnded(): Promise<void> {
  return vi.waitFor(() => expect(services.underWay.has('import')).toBe(false), { timeout: 10_000, interval: 5 });
}

/**
 * Every path has to come in as a new song, or the count at the end doesn't match. A file that is
 * skipped or fails therefore fails the test here.
 */
async function importSongs(...paths: readonly string[]): Promise<void> {
  trial.choose = () => paths;
  expect(await ask(library.importFiles)).toMatchObject({ phase: 'scanning' });
  await importEnded();
  expect(await ask(library.imports.status)).toMatchObject({ phase: 'completed', imported: paths.length });
}

/**
 * Finds the first version with this title, so a title should be used once per test while its id is
 * needed.
 */
function idOf(title: string): string {
  const version = trial.state.versions.find((candidate) => candidate.title === title);
  if (version === undefined) throw new Error(`There is no song "${title}".`);
  return version.id;
}

/**
 * The id is made from the title, so that tests can later promote or remove `request One` by name.
 */
function requestSong(title: string): void {
  perform({ type: 'request', requestId: `request ${title}`, singerId: null, versionId: idOf(title) });
}

test('the host chooses what to import, and the window hears how it goes', async () => {
  file('one', 'Folder', 'One.mp4');
  let question: MessageBox | null = null;
  trial.press = (box) => {
    question = box;
    // The index of “Choose Folder…”, so the folder dialog comes next.
    return 1;
  };
  trial.choose = () => [join(trial.folder, 'Folder')];
  // Not awaited, so the next request arrives while the first is still busy with its dialogs.
  const started = ask(library.importFiles, 'choose');
  await expect(ask(library.importFiles)).rejects.toThrow('An import is already in progress.');
  const jobId = (await started)?.jobId;
  expect(question).toMatchObject({ message: 'Import Songs', buttons: ['Choose Files…', 'Choose Folder…', 'Cancel'] });
  // Refused again, now because the import that was started still holds the mark.
  await expect(ask(library.importFiles)).rejects.toThrow('An import is already in progress.');
  await importEnded();
  // Longer than the 200 ms pause between progress messages. Without it the last one, which tells
  // of completion, could still be held back.
  await delay(250);
  const pushed = trial.pushed.map(({ values }) => values[0] as ImportJobProgress);
  expect(pushed.at(0)?.phase).toBe('scanning');
  expect(pushed.at(-1)).toMatchObject({ jobId, phase: 'completed', imported: 1 });
  expect(await ask(library.imports.results, jobId, 0, 25)).toMatchObject({ total: 1, nextOffset: null });

  // Giving up in the question and giving up in the folder dialog both have to end in null. The
  // second request also shows that the first took its mark off.
  trial.press = (box) => box.cancel;
  expect(await ask(library.importFiles, 'choose')).toBeNull();
  trial.choose = () => null;
  expect(await ask(library.importFiles, 'folder')).toBeNull();
});

// Each row holds a member, the values sent with it and the sentence of the refusal. The row with
// `'job', 0, 25` is well formed, but no import has run, so no job has that id.
test.each([
  [library.importFiles, ['/a/path'], 'Invalid import type.'],
  [library.imports.cancel, ['x'.repeat(129)], 'Invalid import.'],
  [library.imports.results, ['job', '0', 25], 'Invalid import results request.'],
  [library.imports.results, ['job', 0, 25], 'Invalid import results request.'],
  [library.getLibraryMetadata, [Array(33).fill('id')], 'Invalid library metadata request.'],
  [library.getLibraryMetadata, [['id'], 'yes'], 'Invalid library metadata request.'],
  [library.revealMedia, ['nothing'], 'Song unavailable.'],
])('%j refuses %j', async (member, values, sentence) => {
  // The members take different values, so the cast gives them one common shape that lets wrong
  // values through the type check.
  await expect(ask(member as RequestMember<readonly [], unknown>, ...values)).rejects.toThrow(sentence);
});

test('a video that was never downloaded has no file to show, and none to relink', async () => {
  // A version with an online source has no media file in the store. It must not be counted as
  // missing, since there was never a file to lose.
  const source = { provider: 'youtube', videoId: 'umbrellas17' } as const;
  perform({
    type: 'addVersion',
    version: { id: 'video', title: 'Umbrellas', artist: 'Lo', rating: 'unrated', source },
  });
  await expect(ask(library.revealMedia, 'video')).rejects.toThrow('This video isn’t on this computer yet.');
  expect(await ask(library.getMissingLocalMedia)).toEqual([]);
});

test('preferences that change during an import don’t change how its names are read', async () => {
  const paths = Array.from({ length: 5 }, (_, index) => file(`song ${index}`, `Artist ${index} - Title.mp4`));
  trial.choose = () => paths;
  await ask(library.importFiles);
  // Replaces the settings after the job was handed the earlier ones. Were they read again for each
  // file, `Artist 0 - Title.mp4` would turn up with the title `Artist 0`.
  trial.settings = { ...trial.settings, metadataFormat: 'title-artist' };
  await importEnded();
  expect(trial.state.versions.map(({ title }) => title)).toEqual(Array(5).fill('Title'));
});

test('a moved song is missing, can not be queued, and comes back with its requests', async () => {
  const path = file('one', 'One.mp4');
  await importSongs(path, file('two', 'Two.mp4'));
  const id = idOf('One');
  requestSong('One');
  expect(await ask(library.getMissingLocalMedia)).toEqual([]);
  const moved = join(trial.folder, 'Moved.mp4');
  // The file's content stays the same, which is why relinking further down needs no question and
  // leaves the song as it was.
  renameSync(path, moved);

  const missing = await ask(library.getMissingLocalMedia);
  expect(missing).toEqual([id]);
  // The very same list, so the window isn't sent it again.
  expect(await ask(library.getMissingLocalMedia)).toBe(missing);
  // Both songs are checked, but only the moved one is an issue.
  expect(await ask(library.reviewMedia, crypto.randomUUID())).toEqual({
    status: 'completed',
    checked: 2,
    issues: [{ versionId: id, filename: 'One.mp4', reason: 'missing' }],
  });
  expect(await services.mediaReview.refusalToQueue(id)).toMatch(/^The source file is unavailable\./);
  await expect(ask(library.revealMedia, id)).rejects.toThrow('The source file is unavailable.');

  // Taken before relinking and compared at the end: linking the same content again changes nothing
  // in the show, so the revision and the accepted request stay.
  const { revision } = trial.state;
  trial.choose = () => [moved];
  expect(await ask(library.relinkMedia, id)).toEqual({ ok: true, notice: 'Song file relinked.' });
  expect(await ask(library.getMissingLocalMedia)).toEqual([]);
  expect(await services.mediaReview.refusalToQueue(id)).toBeNull();
  await ask(library.revealMedia, id);
  expect(trial.revealed).toEqual([moved]);
  expect(trial.state).toMatchObject({ revision, requests: [{ versionId: id, status: 'accepted' }] });
});

test.skipIf(!canMakeDriveHang)('a song on a drive that hangs can be queued, and keeps nobody waiting', async () => {
  // `using` disposes of the drive when the test is left, also when an expectation fails.
  using drive = await hangingDrive();
  await importSongs(file('one', 'One.mp4'));
  const id = idOf('One');
  const path = join(drive.path, 'One.mp4');
  // Points the imported song at a path on the hanging drive by writing to the store directly. A
  // real import could not read a file there.
  trial.running.store.save(trial.state, [{ id, path, fingerprint: 'f'.repeat(64) }]);
  const answer = services.mediaReview.refusalToQueue(id);
  // Null means that nothing speaks against queuing. Should the check wait for the drive, the delay
  // wins after 3 seconds and its text fails the comparison.
  expect(await Promise.race([answer, delay(3000, 'nothing came')])).toBeNull();
});

test('a drive that vanishes is noted as a whole, also while the host has hidden the songs on it', async () => {
  const titles = ['One', 'Two', 'Three'];
  await importSongs(...titles.map((title) => file(title, 'drive', `${title}.mp4`)), file('here', 'Here.mp4'));
  // Hides local songs from the answers. The missing ones still have to be noted inside
  // `mediaReview`, which is looked at directly below.
  trial.settings = { ...trial.settings, sourceVisibility: { ...trial.settings.sourceVisibility, local: false } };
  expect(await ask(library.getMissingLocalMedia)).toEqual([]);
  renameSync(join(trial.folder, 'drive'), join(trial.folder, 'elsewhere'));
  // Copied as a number before the request, so that three songs going missing can be shown to cause
  // one broadcast, not three.
  const { broadcasts } = trial;
  await ask(library.getMissingLocalMedia);
  expect(services.mediaReview.missingSongs).toEqual(new Set(titles.map(idOf)));
  expect(trial.broadcasts).toBe(broadcasts + 1);
  // A review passes over hidden songs, so it checks none of the four.
  expect(await ask(library.reviewMedia, crypto.randomUUID())).toMatchObject({ checked: 0, issues: [] });
});

test('a replacement with other content is asked about, loses its rating and its promotion', async () => {
  await importSongs(file('one', 'One.mp4'), file('two', 'Two.mp4'));
  const id = idOf('One');
  // Both songs are rated clean up front, so that they are still allowed once the policy below
  // restricts the show. The replacement then loses the rating, and with it the right to be
  // promoted.
  trial.state = {
    ...trial.state,
    versions: trial.state.versions.map((version) => ({ ...version, rating: 'clean' as const })),
  };
  requestSong('One');
  requestSong('Two');
  perform({ type: 'promoteRequest', requestId: 'request One' });
  perform({ type: 'setPolicy', policy: { ageRestricted: true, includeVersionIds: null, excludeVersionIds: [] } });
  expect(trial.state.promotedRequestId).toBe('request One');

  // The content of `Two.mp4` belongs to another song already, so it is refused without replacing
  // anything.
  trial.choose = () => [join(trial.folder, 'Two.mp4')];
  expect(await ask(library.relinkMedia, id)).toMatchObject({ ok: false, error: /already in the library/ });
  const replacement = file('one, remastered', 'New.mp4');
  trial.choose = () => [replacement];
  // No button press has been set up in this test yet, and the relink comes back as cancelled, not
  // as failed.
  expect(await ask(library.relinkMedia, id)).toEqual({ ok: true, cancelled: true });
  // Writes the file while the question about it is open. What the host agrees to is then no longer
  // what was read, so the relink has to fail.
  trial.press = () => {
    writeFileSync(replacement, 'written again');
    return 0;
  };
  expect(await ask(library.relinkMedia, id)).toMatchObject({ ok: false, error: /changed while relinking/ });
  // This time the file is left alone during the question, so the same replacement goes through.
  trial.press = () => 0;
  expect(await ask(library.relinkMedia, id)).toMatchObject({ ok: true, notice: /^Replacement linked\./ });

  // Starts again from what was saved, which shows that the new path, the lost rating and the lost
  // promotion were all stored.
  trial.restart();
  expect(trial.running.store.media(id)?.path).toBe(replacement);
  expect(trial.state.versions.find((version) => version.id === id)?.rating).toBe('unrated');
  expect(trial.state.promotedRequestId).toBeNull();
  expect(validState(trial.state, true)).toBe(true);
});

test('a song that plays is not relinked, and a check ends with whatever stops playback', async () => {
  const path = file('one', 'One.mp4');
  await importSongs(path);
  requestSong('One');
  trial.choose = () => {
    // Grows the file to 64 MiB, so that reading it takes long enough to be interrupted.
    truncateSync(path, 64 * 1024 * 1024);
    // Runs after this callback has returned its path, when the check of the file can be under way.
    setImmediate(() => services.mediaChecks.cancelAll());
    return [path];
  };
  expect(await ask(library.relinkMedia, idOf('One'))).toMatchObject({ ok: false, error: /could not read this file/ });
  // Staging and starting the requested song makes it the active performance, which alone is reason
  // to refuse.
  perform({ type: 'stage' });
  perform({ type: 'start', generationId: 'generation' });
  expect(await ask(library.relinkMedia, idOf('One'))).toEqual({
    ok: false,
    error: 'Stop the active performance before relinking this song.',
  });
});

test('songs are removed one by one or by folder, and their files stay', async () => {
  // One song lies directly in the folder and one deeper down; both belong to it. `Songs too`
  // merely begins with the same letters, so a plain comparison of path beginnings would wrongly
  // take `Three.mp4` along.
  const inFolder = [file('one', 'Songs', 'One.mp4'), file('two', 'Songs', 'deep', 'Two.mp4')];
  const beside = file('three', 'Songs too', 'Three.mp4');
  await importSongs(...inFolder, beside, file('four', 'Four.mp4'));
  const boxes: string[] = [];
  trial.press = (box) => {
    boxes.push(box.message);
    return 0;
  };
  requestSong('Two');
  // Names the folder through a song in it: the one that holds `One.mp4`.
  const folder = { kind: 'parent', id: idOf('One') };
  // One queued song stops the removal of the whole folder. The empty list of boxes below shows
  // that the host wasn't even asked.
  expect(await ask(library.removeLocalMedia, folder)).toMatchObject({ ok: false, error: /queued or playing/ });
  perform({ type: 'removeRequest', requestId: 'request Two' });
  expect(boxes).toEqual([]);

  expect(await ask(library.removeLocalMedia, folder)).toEqual({
    ok: true,
    notice: '2 songs removed from the library. Files were kept.',
  });
  expect(await ask(library.removeLocalMedia, { kind: 'file', id: idOf('Four') })).toMatchObject({ ok: true });
  expect(boxes).toEqual(['Remove 2 songs from Songs?', 'Remove “Four” from the library?']);
  const entries = [{ id: idOf('Three'), filename: 'Three.mp4', folder: join(trial.folder, 'Songs too') }];
  expect(await ask(library.getLibraryMediaEntries)).toEqual(entries);
  expect(await ask(library.getLibraryFilenames)).toEqual({ [idOf('Three')]: 'Three.mp4' });

  trial.choose = () => [trial.folder];
  // Renames and relinks the remaining song while the question is open. The entry the host agreed
  // to remove is then out of date, so the removal fails and the entry stays.
  trial.press = () => {
    renameSync(beside, `${beside}.mp4`);
    trial.running.store.relinkMedia(trial.running.store.media(idOf('Three')) ?? expect.fail(), `${beside}.mp4`);
    return 0;
  };
  expect(await ask(library.removeLocalMedia, { kind: 'folder' })).toMatchObject({
    ok: false,
    error: /^Could not remove the selected library entries\./,
  });
  expect(await ask(library.getLibraryMediaEntries)).toHaveLength(1);
  await importSongs(...inFolder);
  trial.restart();
  // Removing songs takes away their files' entries but keeps their versions in the show: the 4
  // from the first import plus 2 new ones for the files imported again make 6.
  expect(trial.state.versions).toHaveLength(6);
});

test('nothing is changed when the show became another one while the host was asked', async () => {
  await importSongs(file('one', 'One.mp4'));
  trial.press = () => {
    // Another `hostEpoch` stands for another show, so an answer given for the earlier one must not
    // be carried out.
    trial.state = { ...trial.state, hostEpoch: 'restored' };
    return 0;
  };
  // Left unawaited, so that the relink below meets a library change still in progress and is
  // turned away.
  const removal = ask(library.removeLocalMedia, { kind: 'file', id: idOf('One') });
  expect(await ask(library.relinkMedia, idOf('One'))).toMatchObject({ ok: false, error: /^Finish the current/ });
  expect(await removal).toEqual({ ok: false, error: 'The show changed. Choose the files again.' });
  // The mark has to go after a failed change as well, or no later change could begin.
  expect(services.underWay.has('libraryChange')).toBe(false);
});

test('a review tells why a file can not be used, and can be cancelled', async () => {
  const names = ['Gone', 'Empty', 'Link', 'Good'];
  await importSongs(...names.map((name) => file(name, `${name}.mp4`)));
  rmSync(join(trial.folder, 'Gone.mp4'));
  file('', 'Empty.mp4');
  rmSync(join(trial.folder, 'Link.mp4'));
  // The link leads to a perfectly good file and is still reported as invalid: a link doesn't count
  // as the song's file.
  symlinkSync(join(trial.folder, 'Good.mp4'), join(trial.folder, 'Link.mp4'));

  const id = crypto.randomUUID();
  const review = ask(library.reviewMedia, id);
  expect(await ask(library.reviewMedia, crypto.randomUUID())).toEqual({ status: 'busy' });
  // Carries another id than the running review, so it must not stop it; the result below is
  // complete.
  await ask(library.cancelMediaReview, crypto.randomUUID());
  const result = await review;
  // If the review didn't complete, this is `false` and fails the comparison. `Good` is absent
  // because it has no issue.
  expect(result.status === 'completed' && result.issues.map(({ filename, reason }) => [filename, reason])).toEqual([
    ['Gone.mp4', 'missing'],
    ['Empty.mp4', 'invalid'],
    ['Link.mp4', 'invalid'],
  ]);

  const cancelled = ask(library.reviewMedia, id);
  await ask(library.cancelMediaReview, id);
  expect(await cancelled).toEqual({ status: 'cancelled' });
  // An id that isn't well formed gets the answer of a cancelled review, not an error.
  expect(await ask(library.reviewMedia, 'short')).toEqual({ status: 'cancelled' });
  trial.settings = { ...trial.settings, sourceVisibility: { ...trial.settings.sourceVisibility, local: false } };
  expect(await ask(library.reviewMedia, id)).toEqual({ status: 'completed', checked: 0, issues: [] });
});
