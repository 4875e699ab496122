/*
 * Asks the song server as a player would, with a file on disk, and checks the answers together
 * with what they leave behind in the shared song state. Each test starts from a fresh trial in
 * which g1 has just begun and holds no certificate yet. The server and the tests use the same
 * parts, so the outcome of a check can be read from the song.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { MediaResponse, ServeMedia } from '../../platform/platform.ts';
import { fingerprintMedia } from '../media/fingerprint-media.ts';
import type { ActiveSong } from './active-song.ts';
import { createPlaybackParts } from './playback-parts.ts';
import { createSongServer } from './serve-song.ts';
import { SONG_CONTENT, type SongTrial, songTrial } from './song.fixture.ts';

let trial: SongTrial;
let song: ActiveSong;
let serve: ServeMedia;

beforeEach(() => {
  trial = songTrial();
  const parts = createPlaybackParts(trial.running, trial.services.underWay, fingerprintMedia);
  song = parts.song;
  serve = createSongServer(trial.running, trial.services, parts);
  trial.perform({ type: 'start', generationId: 'g1' });
});
afterEach(() => trial.close());

const ask = (generation: string, range: string | null = null) =>
  serve({
    path: generation,
    headers: range === null ? {} : { range },
    signal: new AbortController().signal,
  });

const bodyOf = ({ body }: MediaResponse) => (body === null || body instanceof Uint8Array ? null : text(body));

test('the video of the active song, whole or in parts, after one check for all who ask', async () => {
  // Both ask before a certificate exists, so the second joins the check of the first. Of the six
  // bytes, "bytes=2-" leaves 2 to 5, which is four.
  const [whole, part] = await Promise.all([ask('g1'), ask('g1', 'bytes=2-')]);
  expect(whole.status).toBe(200);
  expect(await bodyOf(whole)).toBe(SONG_CONTENT);
  expect(part).toMatchObject({ status: 206, headers: { 'Content-Range': 'bytes 2-5/6', 'Content-Length': '4' } });
  expect(await bodyOf(part)).toBe('song');
  expect(await ask('g1', 'bytes=9-')).toMatchObject({ status: 416, headers: { 'Content-Range': 'bytes */6' } });
  expect(song.certificate?.generation).toBe('g1');
});

test('nothing but the active song', async () => {
  expect(await ask('g0')).toMatchObject({ status: 404 });
  // Not awaited on purpose: the server has already accepted g1 and waits for its check when the
  // song stops. The 404 thus comes from asking again after the wait, and it must neither warn nor
  // leave a certificate.
  const asked = ask('g1');
  trial.perform({ type: 'stop' });
  expect(await asked).toMatchObject({ status: 404 });
  expect({ warnings: trial.warnings, certificate: song.certificate }).toEqual({ warnings: [], certificate: null });
});

test.each([
  ['replaced', () => writeFileSync(trial.file, 'another')],
  ['taken away', () => rmSync(trial.file)],
])('a file that is %s while it plays pauses the song, with one warning', async (_, change) => {
  // This first answer leaves a certificate, so the next request goes straight to opening the file,
  // and the change is noticed there.
  await bodyOf(await ask('g1'));
  change();
  expect(await ask('g1')).toMatchObject({ status: 409, body: null });
  expect(trial.running.state.playback?.status).toBe('paused');
  // The failure dropped the certificate, so this one checks the file anew and fails again, but g1
  // has had its warning.
  expect(await ask('g1')).toMatchObject({ status: 409 });
  await expect.poll(() => trial.warnings).toEqual(['Song source changed or became unavailable']);
});
