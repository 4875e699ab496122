/*
 * Tries the found songs against a trial show with a real command path: rows are queued, repeated
 * and refused, a local file replaces a video, and a find becomes a favourite. Each test starts
 * from a fresh trial with one singer, and looks at the answers as well as at the state that is
 * left behind.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { CatalogRequestTrack } from '../../domain/library/online-songs.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import { createFoundSongs, type FoundSongs } from './found-songs.ts';

/**
 * The spaces around the title are meant: the first test expects the library to hold it trimmed.
 */
const TRACK: CatalogRequestTrack = {
  youtubeId: 'umbrellas17',
  title: ' Umbrellas ',
  artist: 'The Lanterns',
  brandSlug: 'parlour',
  brandCode: 'PAR-9',
  brandName: 'Parlour',
  dateAdded: '2026-02-28',
};

let trial: RunningTrial;
let songs: FoundSongs;
let karaFunFinds: LibraryVersion | null;

beforeEach(() => {
  trial = runningTrial();
  // Nobody downloads what is queued here.
  trial.services.preparation = { ...trial.services.preparation, followQueue() {} };
  karaFunFinds = null;
  // The KaraFun lookup reads the variable at each call, so a test can change what is found midway.
  // The other two find nothing.
  songs = createFoundSongs(trial.running, trial.services, {
    youtube: () => null,
    karafun: () => karaFunFinds,
    partytyme: () => null,
  });
  trial.running.perform({ type: 'addSinger', singer: { id: 's1', name: 'Ana' } }, 'host');
});
afterEach(() => trial.close());

/**
 * By default each call repeats the same request, r1 for singer s1. The first argument changes the
 * request, the second its row.
 */
const ask = (change: object = {}, track: object = {}) =>
  songs.requestCatalogTrack({ track: { ...TRACK, ...track }, singerId: 's1', requestId: 'r1', ...change });
const inLibrary = () => trial.running.state.versions.map(({ title }) => title);

test('a row of the catalog is queued and kept; asked again it adds nothing', () => {
  const answer = ask();
  expect(answer).toMatchObject({ ok: true });
  const { state, store } = trial.running;
  expect(state.versions).toMatchObject([
    {
      title: 'Umbrellas',
      source: { provider: 'youtube', videoId: 'umbrellas17', brandSlug: 'parlour' },
      djCode: 'PAR-9',
      metadataFields: [
        { name: 'Brand', value: 'Parlour' },
        { name: 'Date Added', value: '2026-02-28' },
      ],
    },
  ]);
  // Repeating r1 must not even make an equal copy: the state stays the same object, in the show
  // and in the store. With another singer or video the same identifier is refused.
  expect(ask()).toEqual(answer);
  expect(trial.running.state).toBe(state);
  expect(store.load()).toBe(state);
  expect(ask({ singerId: null })).toEqual({ ok: false, error: 'That request identifier is already in use.' });
  expect(ask({}, { youtubeId: 'elsewhere17' })).toMatchObject({ ok: false });
});

test.each<[string, change: object, track: object, error: string]>([
  ['another key', { more: 1 }, {}, 'Choose a valid song and optional singer.'],
  ['no such day', {}, { dateAdded: '2026-02-30' }, 'The selected catalog recording is invalid.'],
  ['a brand with a path', {}, { brandName: '../brand' }, 'The selected catalog recording is invalid.'],
  ['no such singer', { singerId: 's9' }, {}, 'Invalid request or singer'],
])('with %s nothing is queued, and nothing comes into the library', (_, change, track, error) => {
  expect(ask(change, track)).toEqual({ ok: false, error });
  expect(inLibrary()).toEqual([]);
});

test('the host’s own recording takes the place of a video', () => {
  const own: LibraryVersion = { id: 'own', title: 'Umbrellas', artist: 'The Lanterns', rating: 'unrated' };
  trial.running.perform({ type: 'addVersion', version: own }, 'host');
  // Can be replaced after the songs were created, because a request reads the service anew each
  // time.
  trial.services.songSources = { ...trial.services.songSources, localRecordingFor: () => 'own' };
  const queued = { ok: true, versionId: 'own' };
  expect(ask()).toEqual({ ...queued, notice: 'Queued the matching local video.' });
  // The repeat changes nothing, so the answer comes without the notice.
  expect(ask()).toEqual(queued);
  expect(trial.running.state.requests).toMatchObject([{ versionId: 'own', catalogRequestVideoId: 'umbrellas17' }]);
  expect(inLibrary()).toEqual(['Umbrellas']);
});

test('a find becomes a favourite once, and only while its search counts', () => {
  const selection = { kind: 'karafun', searchId: 'search', catalog: 'catalog', songId: '7' };
  expect(() => songs.saveKjPick(selection)).toThrow('Search again and choose an available recording.');
  const source = { provider: 'karafun', catalog: 'catalog', songId: '7' } as const;
  karaFunFinds = { id: 'kit', title: 'Fog', artist: '', rating: 'clean', source };
  songs.saveKjPick(selection);
  // The same KaraFun song under a new id: it is recognised by its source, so "kit" stays and
  // "again" never gets in.
  karaFunFinds = { ...karaFunFinds, id: 'again' };
  const { items } = songs.saveKjPick(selection);
  expect(items.map(({ versionId }) => versionId)).toEqual(['kit']);
  const { sourceVisibility } = trial.running.settings;
  trial.running.writeSettings({
    ...trial.running.settings,
    sourceVisibility: { ...sourceVisibility, karafun: false },
  });
  // The song is in the library by now, yet it is refused, since the source's visibility is tested
  // before the library is searched.
  expect(() => songs.resolve(selection)).toThrow('This song is unavailable under the current settings.');
});
