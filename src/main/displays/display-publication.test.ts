/*
 * Runs the real publication on a song trial and reads what would reach the singer display's page.
 * Before each test, parts that the publication reads are replaced by small doubles, among them a
 * window that collects the states sent to it in `shown`. The tests change the show by commands,
 * call `publishDisplay` and look at the last state collected, so earlier publications don't
 * matter.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { DisplayState } from '../../bridges/display-state.ts';
import { DEFAULT_SHORTCUTS } from '../../domain/settings/shortcuts.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import type { StreamingSource } from '../../domain/songs/library-version.ts';
import type { AppWindow, Desktop } from '../../platform/platform.ts';
import { type SongTrial, songTrial } from '../playback/song.fixture.ts';
import type { KeyboardShortcuts } from '../preferences/keyboard-shortcuts.ts';
import { createDisplayPublication } from './display-publication.ts';
import type { SingerDisplay } from './singer-display.ts';

let trial: SongTrial;
let shown: DisplayState[];

beforeEach(() => {
  trial = songTrial();
  const { running, services, parts } = trial;
  shown = [];
  // The casts hide what the doubles lack: a field that the publication newly reads is undefined
  // here, without a type error.
  const window = {
    sendRecord: (_, state) => void shown.push(state as DisplayState),
  } as Partial<AppWindow> as AppWindow;
  parts.display = { window, ready: true } as Partial<SingerDisplay> as SingerDisplay;
  parts.desktop = { colourScheme: { prefersDark: false } } as Partial<Desktop> as Desktop;
  parts.shortcuts = { current: DEFAULT_SHORTCUTS } as Partial<KeyboardShortcuts> as KeyboardShortcuts;
  parts.logo = { current: null } as typeof parts.logo;
  parts.publishDisplay = createDisplayPublication(running, services);
});
afterEach(() => trial.close());

const addSong = (id: string, source: StreamingSource | null): ShowCommand => ({
  type: 'addVersion',
  version: { id, title: id, artist: '', rating: 'clean', ...(source && { source }) },
});

test('the song with its singers, and whose turn comes next', () => {
  trial.running.writeSettings({ ...trial.running.settings, showNextSingers: true });
  for (const name of ['Bo', 'Cem', 'Dee', 'Eva', 'Finn']) {
    trial.perform(
      { type: 'addSinger', singer: { id: name, name } },
      { type: 'request', requestId: name, singerId: name, versionId: 'v1' },
    );
  }
  // Bo is first in line but on hold, so the expected names begin with Cem. With a limit of three
  // they end with Eva, and Finn is left out.
  trial.perform(
    { type: 'request', requestId: 'nobody', singerId: null, versionId: 'v1' },
    { type: 'holdSinger', singerId: 'Bo' },
    { type: 'start', generationId: 'g1' },
  );
  // The published position is read from the store by generation, which is why 12.5 comes back
  // below.
  trial.running.store.checkpoint('g1', 12.5);
  trial.running.publishDisplay();
  expect(shown.at(-1)).toMatchObject({
    playback: { generation: 'g1', status: 'playing', src: 'qmr-media://play/g1', position: 12.5, singer: 'Ana' },
    next: ['Cem', 'Dee', 'Eva'],
    roomQrUrl: null,
  });
});

test('nobody is named whose song file is gone, but who waits for a download is', () => {
  const { running, services } = trial;
  running.writeSettings({ ...running.settings, showNextSingers: true });
  trial.perform(addSong('gone', null), addSong('on its way', { provider: 'youtube', videoId: 'video000000' }));
  for (const [name, versionId] of [
    ['Bo', 'gone'],
    ['Cem', 'on its way'],
  ] as const) {
    trial.perform(
      { type: 'addSinger', singer: { id: name, name } },
      { type: 'request', requestId: name, singerId: name, versionId },
    );
  }
  services.mediaReview = { ...services.mediaReview, missingSongs: new Set(['gone']) };
  trial.perform({ type: 'start', generationId: 'g1' });
  running.publishDisplay();
  expect(shown.at(-1)?.next).toEqual(['Cem']);
});

test('a recording that only its provider may play is not shown', () => {
  const { running } = trial;
  trial.perform(addSong('theirs', { provider: 'karafun', catalog: 'catalog', songId: '7' }), {
    type: 'playNow',
    requestId: 'now',
    versionId: 'theirs',
    generationId: 'g1',
  });
  // Gives the version a media file. Without one the playback would be null for that reason alone,
  // and the test would say nothing about the provider.
  running.store.save(running.state, [{ id: 'theirs', path: trial.file, fingerprint: '0'.repeat(64) }]);
  running.publishDisplay();
  // The show itself goes on playing: null on the display comes from the check of the song, not
  // from an idle show.
  expect(running.state.playback).not.toBeNull();
  expect(shown.at(-1)?.playback).toBeNull();
});
