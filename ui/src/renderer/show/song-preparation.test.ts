/*
 * Checks the label and the flags that `describeProgress` gives for a song that can't be played
 * yet. Each test builds a library version and a progress record by hand and passes both straight
 * to the function, with no host involved. Between them the cases reach a refused song that is
 * here, a missing sign-in, a failed or cancelled preparation, a service that gives no leave, and
 * the plain phases.
 */
import { expect, test } from 'vitest';
import type { SongProgress } from '../../../../src/bridges/preparation.ts';
import type { StreamingSource } from '../../../../src/domain/songs/library-version.ts';
import { describeProgress } from './song-preparation.ts';

const YOUTUBE: StreamingSource = { provider: 'youtube', videoId: 'umbrellas17' };
const KARAFUN: StreamingSource = { provider: 'karafun', catalog: 'catalog', songId: '88214' };

test('what the host has cancelled has not failed, and can be tried again', () => {
  const version = { id: 'song', title: 'Fog', artist: '', rating: 'clean', source: YOUTUBE } as const;
  // Without `isHere` the text in `failure` isn't shown: the label is put together from the
  // provider and `isCancelled`.
  const progress = { phase: 'failed', isCancelled: true, received: 0, total: null, failure: 'Cancelled.' } as const;
  expect(describeProgress(version, progress)).toEqual({
    failed: false,
    canRetry: true,
    label: 'Download cancelled · retry from the queue menu',
  });
});

// The third row would read "Checking account…" if the phase were looked at before `isStuck`. The
// last would offer a retry if the failed phase were looked at before `isSignedOut`. YouTube is
// exempt from the stuck branch and reads by its phase.
test.each<[StreamingSource, Partial<SongProgress>, string]>([
  [YOUTUBE, { isStuck: true }, 'Waiting for download…'],
  [KARAFUN, { isStuck: true }, 'Waiting for KaraFun…'],
  [KARAFUN, { isStuck: true, phase: 'authorizing' }, 'Waiting for KaraFun…'],
  [KARAFUN, { isStuck: true, phase: 'failed', isSignedOut: true }, 'Sign in to KaraFun in Sources'],
])('a song of %j that is here, and whose service gives no leave, isn’t being prepared: %j', (source, change, label) => {
  const version = { id: 'song', title: 'Fog', artist: '', rating: 'clean', source } as const;
  // `change` is spread last, so that its phase can replace "waiting".
  const progress = { phase: 'waiting', received: 0, total: null, failure: null, ...change } as const;
  expect(describeProgress(version, progress)).toMatchObject({ canRetry: false, label });
});

test('a song that is here says why it can’t start, and not to press Play: that would start another one', () => {
  // It has no `source`: the refusal of a song that is here must be told before the source is asked
  // for, or the result would be null.
  const version = { id: 'song', title: 'Fog', artist: '', rating: 'clean' } as const;
  const failure = 'The song could not be read. Check the drive, then press Play to retry.';
  const progress = { phase: 'failed', isHere: true, isStuck: true, received: 0, total: null, failure } as const;
  expect(describeProgress(version, progress)?.label).toBe('The song could not be read. Check the drive.');
});

// A null phase means no progress record at all, which gives null with or without a source.
test.each<[StreamingSource | undefined, SongProgress['phase'] | null, string | null]>([
  [undefined, null, null],
  [YOUTUBE, null, null],
  [YOUTUBE, 'waiting', 'Waiting for download…'],
  [YOUTUBE, 'authorizing', 'Downloading song…'],
  [YOUTUBE, 'downloading', 'Downloading song…'],
  [YOUTUBE, 'failed', '! Download failed · retry from the queue menu'],
  [KARAFUN, 'waiting', 'Preparing song…'],
  [KARAFUN, 'authorizing', 'Checking account…'],
  [KARAFUN, 'checking', 'Preparing song…'],
  [KARAFUN, 'failed', '! Preparation failed · retry from the queue menu'],
])('a song of %j at "%s" reads %s', (source, phase, expected) => {
  const version = { id: 'song', title: 'Fog', artist: '', rating: 'clean', ...(source && { source }) } as const;
  const progress = phase ? { phase, received: 0, total: null, failure: null } : undefined;
  const found = describeProgress(version, progress);
  // The "! " folds the `failed` flag into the compared text. A null result passes through `&&`
  // unchanged and so matches the null rows.
  expect(found && `${found.failed ? '! ' : ''}${found.label}`).toBe(expected);
});
