/*
 * Takes playlists out of one show and into another through the host's channels, with real files in
 * a temporary folder. `fillLibrary` decides which songs have the same content, `pick` puts songs
 * on the playlist to export, and `host.choose` names the file for both dialogs. An import takes
 * two steps: a preview gives a token, and `applyPlaylist` needs that token while the library still
 * matches the preview. The later tests cover what is refused, as a file or as a playlist.
 */
import { mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { exports, type PlaylistPreview } from '../../bridges/exports.ts';
import { KJ_PICKS_ID } from '../../domain/library/collections.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { exportsAnswers } from './export-channels.ts';
import { type HostTrial, hostTrial } from './exports.fixture.ts';

let folder: string;
let host: HostTrial;
const inFolder = (name: string) => join(folder, name);

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'playlists-'));
  host = computer();
});
afterEach(() => {
  // Done here and not in the test, so that a failure there can't leave the next tests with a false
  // clock.
  vi.useRealTimers();
  host.close();
  rmSync(folder, { recursive: true });
});

/**
 * A show with its own library. One test needs a second one, to import what the first has exported.
 */
function computer(): HostTrial {
  const trial = hostTrial();
  trial.channels.answer('host', exports, exportsAnswers(trial.running, trial.services));
  return trial;
}

const VIDEO = { provider: 'youtube', videoId: 'aaaaaaaaaaa' } as const;
const song = (id: string, more: Partial<LibraryVersion> = {}): LibraryVersion => ({
  id,
  title: `Song ${id}`,
  artist: 'The Lanterns',
  rating: 'clean',
  ...more,
});

/** `contents`: one hexadecimal digit stands for the content of each song's file. */
function fillLibrary({ running }: HostTrial, versions: readonly LibraryVersion[], contents: string): void {
  // Versions are added to those already there, but the singers are replaced, so a second call
  // doesn't double them.
  const state = {
    ...running.state,
    versions: [...running.state.versions, ...versions],
    singers: [
      { id: 'ann', name: 'Ann' },
      { id: 'gone', name: 'Gone', archived: true },
    ],
  };
  // The digit at an index belongs to the version at that index. With `abcd` and five songs, the
  // fifth has no file; `a` becomes 64 times `a`, as long as a SHA-256 in hexadecimal.
  const media = [...contents].map((digit, index) => {
    const id = versions[index]?.id ?? '';
    return { id, path: `/songs/${id}.mp4`, fingerprint: digit.repeat(64) };
  });
  // Store and running show must get the same state, since the exports read from both.
  running.store.save(state, media);
  running.installShowState(state);
}

/**
 * Adds to what is already picked, so two calls can build one long playlist.
 */
function pick({ running }: HostTrial, versionIds: readonly string[]): void {
  running.store.importPlaylist({ kind: 'kj' }, versionIds, [], running.state.versions);
}

const tokenOf = (preview: PlaylistPreview) => (preview.status === 'ready' ? preview.token : '');
/**
 * The spaces around the name are there to be trimmed.
 */
const FOR_ANN = { kind: 'singer', singerId: 'ann', name: ' Ann’s best ' };

test('a playlist finds the same recordings on another computer, whatever they are called there', async () => {
  fillLibrary(
    host,
    [song('a'), song('b'), song('c', { rating: 'explicit' }), song('d'), song('e', { source: VIDEO })],
    'abcd',
  );
  pick(host, ['a', 'b', 'c', 'd', 'e']);
  // Only now does the policy forbid `c`, the explicit song, which is already on the playlist: 4 of
  // 5 are saved and 1 is omitted.
  host.running.installShowState({
    ...host.running.state,
    policy: { ...host.running.state.policy, ageRestricted: true },
  });
  host.choose = () => inFolder('mine.json');
  expect(await host.ask(exports.exportPlaylist, KJ_PICKS_ID)).toEqual({ status: 'saved', count: 4, omitted: 1 });
  expect(await host.ask(exports.exportPlaylist, KJ_PICKS_ID)).toEqual({ status: 'already-exists' });
  expect(readdirSync(folder)).toEqual(['mine.json']);

  const other = computer();
  try {
    // `x` has the content of `a`. `y1` and `y2` both have that of `b`, which makes it ambiguous.
    // Nothing has that of `d`, and `z` is found by its video, without a file.
    fillLibrary(other, [song('x'), song('y1'), song('y2'), song('z', { source: VIDEO })], 'abb');
    other.choose = () => inFolder('mine.json');
    const preview = await other.ask(exports.previewPlaylist);
    expect(preview).toMatchObject({
      name: 'KJ Picks',
      songs: [
        { title: 'Song a', artist: 'The Lanterns', status: 'matched' },
        { status: 'ambiguous' },
        { status: 'unavailable' },
        { title: 'Song e', status: 'matched' },
      ],
    });
    const token = tokenOf(preview);
    const forGone = { ...FOR_ANN, singerId: '' };
    // A refused destination doesn't use up the token: the next call succeeds with it.
    expect(await other.ask(exports.applyPlaylist, token, forGone)).toEqual({ status: 'invalid' });
    expect(await other.ask(exports.applyPlaylist, token, FOR_ANN)).toMatchObject({
      status: 'imported',
      added: 2,
      skipped: 2,
    });
    // The import did use it up, so the same playlist can't be added twice by accident.
    expect(await other.ask(exports.applyPlaylist, token, FOR_ANN)).toEqual({ status: 'stale' });
    const { playlists, items } = other.running.store.collections.snapshot();
    expect(playlists[1]).toMatchObject({ name: 'Ann’s best', singerId: 'ann' });
    // Only the clear matches, in the order of the file.
    expect(items.map(({ versionId }) => versionId)).toEqual(['x', 'z']);
  } finally {
    other.close();
  }
});

test('what the host was shown no longer holds when the library has changed, or after ten minutes', async () => {
  fillLibrary(host, [song('a')], 'a');
  pick(host, ['a']);
  host.choose = () => inFolder('mine.json');
  await host.ask(exports.exportPlaylist, KJ_PICKS_ID);
  const first = tokenOf(await host.ask(exports.previewPlaylist));
  // Now two songs have the content `a`, so what was shown as matched has become ambiguous.
  fillLibrary(host, [song('again')], 'a');
  expect(await host.ask(exports.applyPlaylist, first, FOR_ANN)).toEqual({ status: 'stale' });

  const second = tokenOf(await host.ask(exports.previewPlaylist));
  // This preview already showed the song as ambiguous, so nothing has changed since, but there is
  // no song to add either. The preview stays, and the next call can test its age.
  expect(await host.ask(exports.applyPlaylist, second, FOR_ANN)).toEqual({ status: 'no-matches' });
  // Only `Date` is faked; timers and file access go on as usual.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 600_000 });
  expect(await host.ask(exports.applyPlaylist, second, FOR_ANN)).toEqual({ status: 'stale' });
  expect(host.running.store.collections.snapshot().playlists).toHaveLength(1);
});

test('an archived singer gets no playlist, and an empty one is only for a singer', async () => {
  // Capitals in the extension, a byte order mark and spaces around the name are all accepted.
  writeFileSync(inFolder('empty.JSON'), '\ufeff{"format":"qmr-playlist","version":1,"name":" New ","songs":[]}');
  fillLibrary(host, [], '');
  host.choose = () => inFolder('empty.JSON');
  const preview = await host.ask(exports.previewPlaylist);
  expect(preview).toMatchObject({ name: 'New', songs: [] });
  // Nothing to add to the host's own list. The token stays good, and for a singer the same file
  // makes a new, empty playlist.
  expect(await host.ask(exports.applyPlaylist, tokenOf(preview), { kind: 'kj' })).toEqual({ status: 'no-matches' });
  expect(await host.ask(exports.applyPlaylist, tokenOf(preview), FOR_ANN)).toMatchObject({ added: 0, skipped: 0 });
  const next = tokenOf(await host.ask(exports.previewPlaylist));
  const forGone = { ...FOR_ANN, singerId: 'gone' };
  // Ann's import used up the first preview, hence the second. The destination has a valid form,
  // and it fails only when the import looks for the singer.
  expect(await host.ask(exports.applyPlaylist, next, forGone)).toEqual({ status: 'failed' });
  expect(host.running.store.collections.snapshot().playlists).toHaveLength(2);
});

test('more than a thousand songs are refused before the host chooses a name', async () => {
  const many = Array.from({ length: 1001 }, (_, index) => song(`v${index}`));
  fillLibrary(host, many, '');
  const ids = many.map(({ id }) => id);
  // 1000 and then 1 more, together one above the limit.
  pick(host, ids.slice(0, 1000));
  pick(host, ids.slice(1000));
  // Throws if the dialog is opened after all.
  host.choose = () => expect.unreachable();
  expect(await host.ask(exports.exportPlaylist, KJ_PICKS_ID)).toEqual({ status: 'too-large' });
  expect(await host.ask(exports.exportPlaylist, 'nobody’s')).toEqual({ status: 'invalid' });
});

/**
 * Valid as it stands, also with `recording: null`; each case below changes one thing, so only that
 * can be the reason for the refusal.
 */
const file = { format: 'qmr-playlist', version: 1, name: 'Mine', songs: [{ title: 'A', artist: '', recording: null }] };
test.each([
  ['another version', { ...file, version: 2 }],
  ['an unknown key', { ...file, more: 1 }],
  ['an unknown key in a song', { ...file, songs: [{ ...file.songs[0], more: 1 }] }],
  ['a song without a title', { ...file, songs: [{ ...file.songs[0], title: ' ' }] }],
  ['an invented recording', { ...file, songs: [{ ...file.songs[0], recording: 'sha256:1' }] }],
])('a file with %s is no playlist', async (_, content) => {
  writeFileSync(inFolder('other.json'), JSON.stringify(content));
  host.choose = () => inFolder('other.json');
  expect(await host.ask(exports.previewPlaylist)).toEqual({ status: 'invalid' });
});

test('only a whole file that is no link, no larger than 1 MiB and in UTF-8 is read', async () => {
  const text = JSON.stringify(file);
  // Spaces after the JSON don't change its meaning, and the text is ASCII, so its length is its
  // size in bytes: exactly 1 MiB here, one byte more in the next file.
  writeFileSync(inFolder('good.json'), text.padEnd(1024 * 1024));
  writeFileSync(inFolder('large.json'), text.padEnd(1024 * 1024 + 1));
  // In Latin-1, the é is a single byte that is no valid UTF-8 before a quote.
  writeFileSync(inFolder('latin.json'), Buffer.from(text.replace('Mine', 'Café'), 'latin1'));
  writeFileSync(inFolder('name.txt'), text);
  symlinkSync(inFolder('good.json'), inFolder('link.json'));
  const statusOf = async (name: string) => {
    host.choose = () => inFolder(name);
    return (await host.ask(exports.previewPlaylist)).status;
  };
  expect(await statusOf('good.json')).toBe('ready');
  for (const name of ['large.json', 'latin.json', 'name.txt', 'link.json'])
    expect(await statusOf(name)).toBe('invalid');
  // A file that can't be opened is a failure, unlike one whose content is refused.
  expect(await statusOf('missing.json')).toBe('failed');
});
