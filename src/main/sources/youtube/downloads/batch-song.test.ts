/*
 * Goes through the cases in which a batch song ends without a download: it is already here, or the
 * library, the show policy or the blacklist rules it out. Each case sets up the settings, versions
 * and policy, brings the song once, and expects the library unchanged.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { ShowPolicy } from '../../../../domain/show/state.ts';
import type { LibraryVersion } from '../../../../domain/songs/library-version.ts';
import { type RunningTrial, runningTrial } from '../../../running.fixture.ts';
import { createBatchSong } from './batch-song.ts';
import type { VideoSupplier } from './video-supplier.ts';

let trial: RunningTrial;
beforeEach(() => {
  trial = runningTrial();
});
afterEach(() => trial.close());

const { signal } = new AbortController();
const SONG = { youtubeId: 'umbrellas17', title: 'Umbrellas', artist: 'Lo', brandSlug: '', uploadDate: null };
/**
 * Puts the version straight into the state, past the checks of `perform`, so that the same video
 * can stand there twice.
 */
const addVideo = (id: string) => {
  const source = { provider: 'youtube', videoId: SONG.youtubeId } as const;
  const version: LibraryVersion = { id, title: 'Umbrellas', artist: 'Lo', rating: 'unrated', source };
  trial.running.installShowState({ ...trial.running.state, versions: [...trial.running.state.versions, version] });
};

test.each<[string, versions: readonly string[], policy: Partial<ShowPolicy>, artist: string, outcome: string]>([
  ['is here', ['a'], {}, 'Lo', 'reused'],
  ['stands twice in the library', ['a', 'b'], {}, 'Lo', 'skipped'],
  ['isn’t allowed tonight', ['a'], { excludeVersionIds: ['a'] }, 'Lo', 'skipped'],
  ['is new to a show for children', [], { ageRestricted: true }, 'Lo', 'skipped'],
  ['is new to a show with a list of its own', [], { includeVersionIds: [] }, 'Lo', 'skipped'],
  ['is blacklisted', [], {}, 'Mo', 'skipped'],
])('a batch brings no song that %s', async (_, versions, policy, artist, outcome) => {
  const { running, services } = trial;
  running.writeSettings({ ...running.settings, artistBlacklist: ['Mo'] });
  versions.forEach(addVideo);
  const { state } = running;
  running.installShowState({ ...state, policy: { ...state.policy, ...policy } });
  const path = join(running.profileFolder, 'video.mp4');
  writeFileSync(path, 'video');
  // Only recording `a` has a file. That makes the first case `reused`; the others must be skipped
  // for their own reason.
  running.store.save(running.state, [{ id: 'a', path, fingerprint: 'f'.repeat(64) }], null);

  // The supplier is empty on purpose: a song that got as far as the queue would throw there and
  // come back as `failed`.
  const bring = createBatchSong(running, services, {} as VideoSupplier);
  expect(await bring({ ...SONG, artist }, signal)).toBe(outcome);
  // Compares the list itself, not its content, so even a replaced copy would fail.
  expect(running.state.versions).toBe(state.versions);
});
