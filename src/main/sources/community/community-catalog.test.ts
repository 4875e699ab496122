/*
 * Runs the community catalog against a real snapshot file in a temporary folder, with a trial
 * application around it. There is no public service and at first no private profile, so the copy
 * on disk answers. The tests follow which catalog answers as settings and files change, and how
 * searches lead to the host's own files being known as recordings of videos. That knowledge grows
 * in the background after a search, so those tests repeat their checks until it is there.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WrittenSnapshot } from '../../../catalog/community/snapshot.fixture.ts';
import type { Settings } from '../../../domain/settings/settings.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { makeVideo } from '../../library/video.fixture.ts';
import { type RunningTrial, runningTrial } from '../../running.fixture.ts';
import { createGuestSources } from '../guest-sources.ts';
import type { CommunityCatalog } from './community-catalog.ts';
import { snapshotPath } from './snapshot-path.ts';

/** ffmpeg and ffprobe run for each file of the host's: on a busy computer that takes its time. */
const FILES_MS = 60_000;

let folder: string;
let trial: RunningTrial;
let catalog: CommunityCatalog;
let written: WrittenSnapshot;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'community-'));
  vi.stubEnv('XDG_DATA_HOME', folder);
  vi.stubEnv('LOCALAPPDATA', folder);
  trial = runningTrial();
  trial.parts.deployment = { catalogOrigin: null } as RunningTrial['parts']['deployment'];
  catalog = trial.services.communityCatalog;
  const path = snapshotPath(folder);
  mkdirSync(dirname(path), { recursive: true });
  // Stays open during the test, so that a test can change the catalog between two searches.
  written = new WrittenSnapshot(path);
  written.brand('SF', 'Sunfly', 'sunfly');
});
afterEach(() => {
  vi.unstubAllEnvs();
  // The catalog and the writer let go of the snapshot before the folder is removed; Windows
  // refuses to delete open files.
  catalog.shutdown();
  catalog.close();
  written[Symbol.dispose]();
  trial.close();
  rmSync(folder, { recursive: true });
});

const find = (words = 'moon') => catalog.search(words, null, null, 'host');
const change = (settings: Partial<Settings>) => trial.running.writeSettings({ ...trial.running.settings, ...settings });

test('the preferences say which catalog answers, and a change while it does makes the answer void', async () => {
  const { sourceVisibility } = trial.running.settings;
  written.items([
    { Artist: 'Lo', Title: 'Moon' },
    { Artist: 'The Lanterns', Title: 'Moon' },
  ]);
  change({ artistBlacklist: ['the lanterns'] });
  expect(await find()).toMatchObject({ status: 'ready', tracks: [{ artist: 'Lo' }] });

  // Not awaited: the search has noted its basis by the time the setting changes, and finds another
  // one when the answer arrives.
  const late = find();
  change({ sourceVisibility: { ...sourceVisibility, youtube: !sourceVisibility.youtube } });
  expect((await late).status).toBe('unavailable');
  // A profile under this name in the profile folder takes precedence over the local copy, and an
  // empty one can't be used.
  writeFileSync(join(trial.running.profileFolder, 'catalog-connection.json'), '{}');
  expect((await find()).status).toBe('configuration-error');
  // With sharing off the local copy answers again, whatever profile is named; the blacklist still
  // leaves one of its two songs.
  change({ sharedCatalogEnabled: false, sharedCatalogConfigFile: '/nowhere.json' });
  expect((await find()).tracks).toHaveLength(1);
  change({ sharedCatalogEnabled: true });
  expect((await find()).status).toBe('configuration-error');
  change({ sourceVisibility: { ...sourceVisibility, karaokenerds: false } });
  expect(await find()).toMatchObject({ status: 'ready', tracks: [] });
});

test('guests read on from a page only while the catalog is the same one', async () => {
  const songs = (title: string) =>
    Array.from({ length: 60 }, (_, place) => ({ Artist: 'Lo', Title: `${title} ${place}`, Brand: 'SF' }));
  // A page holds 50, so 60 songs make a second page of 10.
  written.items(songs('Moon'));
  const { pageKaraokeNerds } = createGuestSources(trial.running, trial.services);
  const first = await pageKaraokeNerds?.('moon', null);
  const nextCursor = first?.nextCursor ?? '';
  expect(await pageKaraokeNerds?.('moon', nextCursor)).toMatchObject({ tracks: { length: 10 }, nextCursor: null });
  written.items(songs('New Moon'));
  expect(await pageKaraokeNerds?.('moon', nextCursor)).toBe(null);
  expect(await pageKaraokeNerds?.('moon', null)).toMatchObject({ tracks: { length: 50 } });
});

/**
 * Eleven characters for a single digit, the length of a YouTube id.
 */
const videoOf = (number: number) => `moon_video${number}`;
const remoteOf = (number: number, more: Partial<LibraryVersion> = {}): LibraryVersion => ({
  id: `remote-${number}`,
  artist: 'Lo',
  title: `Moon ${number}`,
  rating: 'unrated',
  source: { provider: 'youtube', videoId: videoOf(number) },
  ...more,
});

/** The host's own files of these songs, with the numbers in their tags. */
function ownFiles(songs: readonly { readonly id: string; readonly title: string; readonly tag: string }[]): void {
  const { store, state, installShowState } = trial.running;
  const media = songs.map(({ id, tag }, place) => {
    const path = join(folder, `${id}.mp4`);
    // The last digit of the colour differs between the files of one call; an empty tag writes
    // none.
    makeVideo(path, `#00000${place}`, tag === '' ? {} : { CATALOGNUMBER: tag });
    return { id, path, fingerprint: createHash('sha256').update(readFileSync(path)).digest('hex') };
  });
  const versions = songs.map(({ id, title }): LibraryVersion => ({ id, title, artist: 'Lo', rating: 'unrated' }));
  const next = { ...state, versions: [...state.versions, ...versions] };
  store.save(next, media);
  installShowState(next);
}

test('each of six own files is known as the recording of its video after a few searches', async () => {
  const numbers = [1, 2, 3, 4, 5, 6];
  // The tags say sf 1 where the catalog says SF-1, and the artists differ in case, so the match
  // has to bridge both.
  ownFiles(numbers.map((number) => ({ id: `own-${number}`, title: `Moon ${number}`, tag: `sf ${number}` })));
  written.items(
    numbers.map((number) => ({ Artist: 'LO', Title: `Moon ${number}`, Brand: 'SF', video: videoOf(number) })),
  );
  for (const number of numbers) written.number(videoOf(number), 'sunfly', `SF-${number}`, 'creator-catalog');
  const own = () => numbers.map((number) => catalog.localRecordingFor(remoteOf(number), trial.running.state));
  // Searching again is part of each attempt, because one search needn't get all six files checked.
  const learnAll = () =>
    vi.waitFor(async () => {
      await find();
      await catalog.ownFilesChecked(videoOf(1));
      expect(own()).toEqual(numbers.map((number) => `own-${number}`));
    }, FILES_MS);
  await learnAll();

  expect(catalog.localRecordingFor(remoteOf(1, { title: 'Sun' }), trial.running.state)).toBeNull();
  // Another file of the same song that nobody has looked at, and that may be the same recording.
  ownFiles([{ id: 'again', title: 'Moon 1', tag: 'SF-99' }]);
  // While the newcomer is unchecked, Moon 1 has no certain answer, but Moon 2 keeps its own. Once
  // the tag is read as SF-99 the newcomer is ruled out and own-1 is back.
  expect(own().slice(0, 2)).toEqual([null, 'own-2']);
  await learnAll();
  const { sourceVisibility } = trial.running.settings;
  change({ sourceVisibility: { ...sourceVisibility, youtube: !sourceVisibility.youtube } });
  // Another visibility changes the basis, and what was learnt under the old one no longer counts.
  expect(own()).toEqual(numbers.map(() => null));
});

test('who types on and queues the song at once gets his own file, not the video', async () => {
  const songs = ['Moon 1', 'Moon 2', 'Moon 3', 'Moon 4', 'Moon Sun 5'];
  ownFiles(songs.map((title, place) => ({ id: `own-${place + 1}`, title, tag: `SF-${place + 1}` })));
  written.items(songs.map((Title, place) => ({ Artist: 'LO', Title, Brand: 'SF', video: videoOf(place + 1) })));
  for (const place of songs.keys()) written.number(videoOf(place + 1), 'sunfly', `SF-${place + 1}`, 'creator-catalog');
  // The first search finds all five songs, the second only Moon Sun 5, as when someone types on.
  await find('moon');
  await find('moon sun');
  // No search is repeated here, unlike in learnAll: the two above must be enough to get own-5
  // checked.
  await vi.waitFor(async () => {
    await catalog.ownFilesChecked(videoOf(5));
    expect(catalog.localRecordingFor(remoteOf(5, { title: 'Moon Sun 5' }), trial.running.state)).toBe('own-5');
  }, FILES_MS);
});
