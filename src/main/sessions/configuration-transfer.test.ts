/*
 * Plays whole transfers between trial hosts and checks what arrives, what is refused and what
 * stays on the disk. The hosts of a test share one folder, and their file dialogs answer with the
 * same path, so what one exports is what the next imports. A restart is only recorded; startAnew
 * then plays the next start by merging the pending file. Message boxes collect in one list, which
 * is emptied before each test along with the recorded restart.
 */
import { existsSync, mkdtempDisposableSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../domain/settings/default-settings.ts';
import { DEFAULT_SHORTCUTS, type ShortcutMap } from '../../domain/settings/shortcuts.ts';
import type { ShowState } from '../../domain/show/state.ts';
import { validState } from '../../domain/show/valid-state.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import type { MessageBox } from '../../platform/dialogs.ts';
import type { Restart } from '../restart.ts';
import {
  type ConfigurationFile,
  configurationText,
  type LocalRecording,
  makeConfiguration,
} from './configuration-file.ts';
import { type HostTrial, hostTrial } from './exports.fixture.ts';

let folder: ReturnType<typeof mkdtempDisposableSync>;
let restart: Restart | null;
let boxes: MessageBox[];
const open: HostTrial[] = [];
beforeEach(() => {
  folder = mkdtempDisposableSync(join(tmpdir(), 'configuration-'));
  restart = null;
  boxes = [];
});
afterEach(() => {
  // The hosts are closed before the folder goes. splice empties the list as well, so the next test
  // does not close them again.
  for (const host of open.splice(0)) host.close();
  folder.remove();
});

const file = () => join(folder.path, 'set-up.json');
const pendingOf = ({ running }: HostTrial) => join(running.profileFolder, 'configuration-import.pending.json');
/**
 * The letter a gives 64 times a, which the fingerprint rule accepts. The letter x gives no
 * hexadecimal digits, which does not matter for a song that is never exported.
 */
const contentOf = (letter: string) => letter.repeat(64);

/**
 * Songs with the same content letter get the same fingerprint, whatever their ids are.
 */
interface Song extends Partial<LibraryVersion> {
  readonly id: string;
  readonly content: string;
}

/** A computer with these songs. */
function computer(songs: readonly Song[], show: Partial<ShowState> = {}): HostTrial {
  const host = hostTrial();
  open.push(host);
  const versions = songs.map(({ content, ...song }): LibraryVersion => {
    // The song comes last, so its own title, artist or rating wins over these defaults.
    return { title: `Song ${song.id}`, artist: '', rating: 'clean', ...song };
  });
  const media = songs.map(({ id, content }) => ({ id, path: `/songs/${id}.mp4`, fingerprint: contentOf(content) }));
  const state = { ...host.running.state, versions, ...show };
  // The store and the running state get the same show, as the export is given the path of the show
  // file while other code reads the state in memory.
  host.running.store.save(state, media);
  host.running.installShowState(state);
  host.parts.restart = (next) => {
    restart = next;
  };
  // The title of the dialog is ignored: saving and opening both get set-up.json.
  host.choose = file;
  // Presses the last button: Import and Restart in the question, OK in a note.
  host.answer = (box) => {
    boxes.push(box);
    return box.buttons.length - 1;
  };
  // The import hands these facts to restartArguments when it asks for the restart.
  const facts = { arguments: [], workingFolder: folder.path };
  Object.assign(host.running.application, { facts });
  return host;
}

/**
 * start returns nothing to wait for, so shutdown serves as the wait. It closes nothing for good,
 * and the same host can transfer again.
 */
async function transfer({ services }: HostTrial, direction: 'import' | 'export'): Promise<void> {
  services.configurationTransfer.start(direction);
  await services.configurationTransfer.shutdown();
}

async function startAnew({ services, parts }: HostTrial): Promise<void> {
  if (parts.shortcuts) await services.configurationTransfer.mergePending(parts.shortcuts);
}

test('a set-up moves to another computer, whose songs are known by their content', async () => {
  // Three songs, of which two travel: c is streamed and has no place in the file. The tab in the
  // artist must arrive as a space.
  const here = computer([
    { id: 'a', content: 'a', title: 'Corrected', rating: 'explicit', artist: 'The\tLanterns' },
    { id: 'b', content: 'b', hostAnnotations: { tags: ['slow'], notes: '' } },
    { id: 'c', content: 'c', source: { provider: 'youtube', videoId: 'aaaaaaaaaaa' } },
  ]);
  const { settings } = here.running;
  // Programs, devices and files of this computer, set to tell apart later what was carried over
  // and what was not.
  here.running.writeSettings({
    ...settings,
    ...{ hostHandle: 'ida', audioOutputId: 'old', ytDlpExecutable: '/old/yt-dlp' },
    ...{ lyricBackdrop: 'custom', lyricBackdropFile: '/old/sea.mp4', sharedCatalogConfigFile: '/old/catalog.json' },
    karaokeNerdsCacheDirectory: folder.path,
    providerCatalogProfiles: { ...settings.providerCatalogProfiles, sunfly: '/old/sunfly.json' },
  });
  // backupShow takes over the keys of search, and search gives them up so that they do not serve
  // two commands.
  const keys: ShortcutMap = { ...DEFAULT_SHORTCUTS, backupShow: DEFAULT_SHORTCUTS.search, search: [] };
  here.parts.shortcuts?.write(keys);
  await transfer(here, 'export');
  expect(boxes.map(({ message }) => message)).toEqual(['Configuration exported']);

  const notes = { tags: [], notes: 'Too low for Ann' };
  // Ids mislead here on purpose: the b of this computer has other content than the imported b,
  // while mine has the content of the imported a.
  const there = computer(
    [
      { id: 'b', content: 'x' },
      { id: 'mine', content: 'a', hostAnnotations: notes },
    ],
    {
      policy: { ageRestricted: true, includeVersionIds: null, excludeVersionIds: [] },
      requests: [{ id: 'r', singerId: null, versionId: 'mine', status: 'accepted', round: 1, order: 1 }],
      promotedRequestId: 'r',
    },
  );
  const ownProfile = { audioOutputId: 'new', sharedCatalogConfigFile: '/new/catalog.json' };
  there.running.writeSettings({ ...there.running.settings, ...ownProfile });
  await transfer(there, 'import');
  // Counts the recordings in the file, not the songs that will be new: a is merged into mine, and
  // only b is added.
  expect(boxes.at(-1)?.detail).toContain('merges 2 local library entries');
  expect(restart).toMatchObject({ arguments: ['--after-show-restore'], installsUpdate: false, restoredShow: null });
  await startAnew(there);

  const { state, store } = there.running;
  // Own songs keep their places and the addition follows. The imported b becomes a third entry,
  // although its id was already in use here.
  const [ownB, mine, added] = state.versions;
  expect(ownB).toMatchObject({ id: 'b', title: 'Song b' });
  const details = { title: 'Corrected', artist: 'The Lanterns', rating: 'explicit' };
  // Title, artist and rating come from the file, but the notes that this host wrote himself stay.
  expect(mine).toMatchObject({ id: 'mine', ...details, hostAnnotations: notes });
  expect(added).toMatchObject({ title: 'Song b', hostAnnotations: { tags: ['slow'] } });
  // The known song keeps the path of this computer; the added one can only have the path from the
  // file.
  expect(store.media('mine')?.path).toBe('/songs/mine.mp4');
  expect(store.media(added?.id ?? '')).toMatchObject({ path: '/songs/b.mp4', fingerprint: contentOf('b') });
  // What was saved and what is shown must be the same after the merge.
  expect(store.load()).toEqual(state);
  // The promoted song is explicit now.
  expect(state.promotedRequestId).toBeNull();
  expect(validState(state, true)).toBe(true);
  // The handle and the cache folder arrive, while the sound output and the catalogue file remain
  // those of this computer.
  expect(there.running.settings).toMatchObject({
    ...ownProfile,
    ...{ hostHandle: 'ida', ytDlpExecutable: '', karaokeNerdsCacheDirectory: folder.path },
    ...{ lyricBackdrop: settings.lyricBackdrop, lyricBackdropFile: '' },
    providerCatalogProfiles: settings.providerCatalogProfiles,
  });
  expect(there.running.shortcuts).toEqual(keys);
  expect(existsSync(pendingOf(there))).toBe(false);
  // The pending file is gone, so another start returns at once.
  await startAnew(there);
});

test('nothing is written over, and the host reads why', async () => {
  writeFileSync(file(), 'mine');
  await transfer(computer([]), 'export');
  expect(boxes).toMatchObject([
    { title: 'Configuration transfer stopped', message: 'That destination already exists. Choose a new filename.' },
  ]);
  expect(readFileSync(file(), 'utf8')).toBe('mine');
  // No temporary folder of the refused export may remain beside the file.
  expect(readdirSync(folder.path)).toEqual(['set-up.json']);
});

/**
 * A small valid configuration, made through the real parser. Its Windows path also shows that the
 * check does not depend on the system that runs the tests.
 */
const whole = (): ConfigurationFile =>
  makeConfiguration(
    DEFAULT_SETTINGS,
    DEFAULT_SHORTCUTS,
    [{ id: 'a', title: 'A', artist: '', rating: 'clean' }],
    new Map([['a', { id: 'a', path: 'C:\\songs\\a.mp4', fingerprint: contentOf('a') }]]),
  );
/**
 * Replaces single fields of the valid song after the parser has run, so that faulty values get
 * into the file.
 */
const withSong = (version: object, media: object = {}): object => {
  const [song] = whole().localRecordings;
  return {
    ...whole(),
    localRecordings: [{ version: { ...song?.version, ...version }, media: { ...song?.media, ...media } }],
  };
};

const UNSUPPORTED = 'Choose a supported Melvane configuration file.';
const BAD_SONG = 'Invalid local recording in configuration.';
// Text is written as it stands, anything else as JSON. The 50,001 zeros are no recordings either,
// so their sentence proves that the count is checked first. In the same way the empty title beside
// the impossible day proves that dates come before the other fields.
test.each<readonly [sentence: string, content: () => unknown]>([
  ['Choose a regular configuration file under 32 MB.', () => ''],
  ['Choose a readable configuration file or a writable destination.', () => 'no { JSON'],
  [UNSUPPORTED, () => ({ ...whole(), format: 'melvane-configuration-v2' })],
  [UNSUPPORTED, () => ({ ...whole(), localRecordings: Array.from({ length: 50_001 }, () => 0) })],
  [BAD_SONG, () => withSong({ source: { provider: 'youtube', videoId: 'aaaaaaaaaaa' } })],
  [BAD_SONG, () => withSong({}, { id: 'b' })],
  [BAD_SONG, () => withSong({}, { path: 'songs/a.mp4' })],
  [BAD_SONG, () => withSong({}, { path: '\\\\.\\PhysicalDrive0' })],
  [BAD_SONG, () => withSong({ title: 'A\nB' })],
  ['Invalid local recording dates.', () => withSong({ title: '', releaseDate: '2025-02-30' })],
  [
    'The file contains duplicate recording IDs.',
    () => ({ ...whole(), localRecordings: [...whole().localRecordings, ...whole().localRecordings] }),
  ],
  ['Settings must be a JSON object.', () => ({ ...whole(), preferences: [] })],
])('"%s"', async (sentence, content) => {
  const given = content();
  writeFileSync(file(), typeof given === 'string' ? given : JSON.stringify(given));
  const host = computer([]);
  await transfer(host, 'import');
  expect(boxes.map(({ message }) => message)).toEqual([sentence]);
  // A refused file must not be left waiting for the next start.
  expect(existsSync(pendingOf(host))).toBe(false);

  // Once it waits, it must not keep the host from his show more than once.
  writeFileSync(pendingOf(host), readFileSync(file()));
  // The first start lays the file aside under a new name and says so; the second finds nothing
  // pending and goes through.
  await expect(startAnew(host)).rejects.toThrow('configuration-import.pending.json.unreadable');
  await startAnew(host);
});

// The file asks for the track waltz and no built-in music. If this computer has waltz, both wishes
// hold; if not, both values stay as they were here, as taking only the second would leave nothing
// to play.
test.each([
  { own: [{ id: 'waltz', name: 'Waltz', path: '/waltz.mp3' }], music: ['waltz', false] },
  { own: [], music: ['builtin-zen', true] },
])('with $own of its own music, the music between songs is $music', async ({ own, music }) => {
  const host = computer([]);
  writeFileSync(join(host.running.profileFolder, 'bumper-tracks.json'), JSON.stringify(own));
  const preferences = { ...DEFAULT_SETTINGS, autoBumperTrackId: 'waltz', includeBuiltInBumpers: false };
  writeFileSync(pendingOf(host), JSON.stringify({ ...whole(), preferences }));
  await startAnew(host);
  const { autoBumperTrackId, includeBuiltInBumpers } = host.running.settings;
  expect([autoBumperTrackId, includeBuiltInBumpers]).toEqual(music);
});

test('whoever starts a song while he is asked keeps it', async () => {
  writeFileSync(file(), JSON.stringify(whole()));
  const host = computer([]);
  // Begins a playback transition while the question is open, after the first check has already
  // passed. The check that follows the answer must catch it.
  host.answer = (box) => {
    boxes.push(box);
    host.services.underWay.begin('playbackTransition');
    return box.buttons.length - 1;
  };
  await transfer(host, 'import');
  expect(boxes.at(-1)?.message).toBe('Finish the current activity before importing.');
  // The transition was never ended, so this time the check before the question refuses.
  await transfer(host, 'import');
  expect(boxes.at(-1)?.message).toContain('Finish playback, internet rooms and imports');
  expect(restart).toBeNull();
});

test('a library that only its indentation makes too large travels without it', () => {
  const metadataFields = ['Series', 'Brand', 'Disc'].map((name) => ({ name, value: `${name} of the Lanterns` }));
  const [song] = makeConfiguration(
    DEFAULT_SETTINGS,
    DEFAULT_SHORTCUTS,
    [
      {
        id: 'a'.repeat(36),
        title: 'Paper Hearts in the Rain',
        artist: 'The Lanterns',
        rating: 'clean',
        metadataFields,
      },
    ],
    new Map([['a'.repeat(36), { id: 'a'.repeat(36), path: '/home/ida/Karaoke/1.mp4', fingerprint: contentOf('a') }]]),
  ).localRecordings;
  // The list is put together past the parser, which would refuse the same id 44,000 times.
  const localRecordings = Array.from({ length: 44_000 }, () => song as LocalRecording);
  expect(configurationText({ ...whole(), localRecordings }).length).toBeLessThan(32 * 1024 * 1024);
  // One text as long as the whole limit: leaving out the indentation cannot help, so the refusal
  // is certain.
  const tooLong = { ...whole(), format: 'x'.repeat(32 * 1024 * 1024) } as unknown as ConfigurationFile;
  expect(() => configurationText(tooLong)).toThrow('The configuration is too large to save as one file.');
});
