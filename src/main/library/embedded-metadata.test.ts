/*
 * Runs the tag reader against real small videos in a temporary drive folder and a trial library.
 * Each test puts a video into the library together with its fingerprint, reads it, and then
 * changes the file, the link or the window to see which status comes back. The fake setTimeout
 * never moves on, so a time limit built on it can't end a read.
 */
import { appendFileSync, copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AppWindow } from '../../platform/platform.ts';
import { createSignal } from '../../platform/signal.ts';
import { fingerprintMedia } from '../media/fingerprint-media.ts';
import { EmbeddedMetadata } from './embedded-metadata.ts';
import { type LibraryTrial, libraryTrial } from './library-running.fixture.ts';
import { makeVideo } from './video.fixture.ts';

// A busy computer takes longer for ffprobe than the host waits.
vi.useFakeTimers({ toFake: ['setTimeout'] });

let trial: LibraryTrial;
let tags: EmbeddedMetadata;
let drive = '';
const windowClosed = createSignal<void>(() => {});
beforeEach(() => {
  trial = libraryTrial();
  drive = mkdtempSync(join(tmpdir(), 'drive-'));
  const hostWindow = { closed: windowClosed } as Partial<AppWindow> as AppWindow;
  // The trial's own object is the prototype: only the window is replaced, and a state that a test
  // sets later is still seen through it.
  tags = new EmbeddedMetadata(Object.create(trial.running, { hostWindow: { value: hostWindow } }), fingerprintMedia);
});
afterEach(() => {
  trial.close();
  rmSync(drive, { recursive: true });
});

/** A video with these tags, in the library under its own name. */
async function song(path: string, title: string, artist: string): Promise<string> {
  makeVideo(path, 'red', { title, artist });
  const { fingerprint } = await fingerprintMedia(path, null);
  // The library's title differs from the tag in the file, so an answer of 'Track 07' would show
  // that the wrong source was read.
  const version = { id: path, title: 'Track 07', artist: '', rating: 'clean' as const };
  trial.state = { ...trial.state, versions: [...trial.state.versions, version] };
  trial.running.store.save(trial.state, [{ id: path, path, fingerprint }]);
  return path;
}

test('title and artist come from the very file that was imported, and from no file of our own', async () => {
  // Blanks around a title are cut off, and a tag of nothing but a tab counts as none.
  const fog = await song(join(drive, 'Fog.MP4'), ' Туман ', '\t');
  expect(await tags.read(fog, 'a')).toEqual({ status: 'ready', title: 'Туман', artist: null });
  const long = await song(join(drive, 'Long.mp4'), 'x'.repeat(501), 'Ida Pell');
  expect(await tags.read(long, 'a')).toEqual({ status: 'ready', title: null, artist: 'Ida Pell' });

  // This one lies in the trial's own folder instead of the drive.
  const made = await song(join(trial.folder, 'track.mp4'), 'Fog', 'Ida Pell');
  expect(await tags.read(made, 'a')).toEqual({ status: 'unsupported' });
  // One more byte is enough for the file to differ from the stored fingerprint.
  appendFileSync(fog, ' ');
  expect(await tags.read(fog, 'a')).toEqual({ status: 'changed' });
  rmSync(fog);
  expect(await tags.read(fog, 'a')).toEqual({ status: 'unavailable' });
});

test('one file at a time; only its own id, the end of the window and quitting end it', async () => {
  const fog = await song(join(drive, 'Fog.mp4'), 'Fog', 'Ida Pell');
  const first = tags.read(fog, 'first');
  expect(await tags.read(fog, 'second')).toEqual({ status: 'busy' });
  // A song that can't be read is told so even while another read runs, because that is looked at
  // before 'busy'.
  expect(await tags.read('nowhere', 'second')).toEqual({ status: 'unsupported' });
  tags.cancel('second');
  expect(await first).toMatchObject({ status: 'ready' });
  // The same id serves three times: each read must have given up its place before the next begins.
  for (const end of [() => tags.cancel('one'), () => windowClosed.emit(), () => tags.shutdown()]) {
    const reading = tags.read(fog, 'one');
    // This comes before the read is awaited. It still works, because the read notes its id and its
    // cancellation before it first waits.
    end();
    expect(await reading).toEqual({ status: 'cancelled' });
  }
});

test('a song that was linked to another file meanwhile has changed', async () => {
  const fog = await song(join(drive, 'Fog.mp4'), 'Fog', 'Ida Pell');
  const reading = tags.read(fog, 'one');
  // The copy has the same content, so only the path can tell that the link changed.
  copyFileSync(fog, join(drive, 'Copy.mp4'));
  trial.running.store.relinkMedia(trial.running.store.media(fog) ?? expect.fail(), join(drive, 'Copy.mp4'));
  expect(await reading).toEqual({ status: 'changed' });
});
