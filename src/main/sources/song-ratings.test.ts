/*
 * Tries ratings on two songs: a file of the host's own, rated in the local store, and a video,
 * rated through a local stand-by service. The service records what it is asked, which shows when
 * nothing should have been sent.
 */
import { chmodSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { json } from '../../../test/service/exchange.ts';
import { type Service, startService } from '../../../test/service/service.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import type { SongRatings } from './song-ratings.ts';

const TOKEN = 'nettlewick'.repeat(4);
const RATING = { recordingKey: 'youtube:umbrellas17', average: 7.5, count: 2, ownVote: null };

let trial: RunningTrial;
let service: Service;
let ratings: SongRatings;
beforeEach(async () => {
  trial = runningTrial();
  service = await startService({ names: [], port: 443 });
  trial.parts.deployment = { catalogOrigin: service.origin } as RunningTrial['parts']['deployment'];
  ratings = trial.services.songRatings;
  // Without a `source` this version is known by the fingerprint saved below, which makes it a
  // local recording; the video is known by its id.
  const own: LibraryVersion = { id: 'own', title: 'Fog', artist: '', rating: 'clean' };
  const video: LibraryVersion = { ...own, id: 'video', source: { provider: 'youtube', videoId: 'umbrellas17' } };
  const state = { ...trial.running.state, versions: [own, video] };
  // Both are needed: the version is found in the show state, its fingerprint in the store.
  trial.running.store.save(state, [{ id: 'own', path: '/fog.mp4', fingerprint: 'a'.repeat(64) }], null);
  trial.running.installShowState(state);
  service.answer('/v1/ratings/lookup', json({ items: [RATING] }));
});
afterEach(async () => {
  trial.close();
  await service[Symbol.asyncDispose]();
});

test('a file of the host’s own is rated on this computer, and nobody hears of it', async () => {
  expect(await ratings.rate('own', 7)).toMatchObject({ status: 'ready', rating: { average: 7, count: 1, ownVote: 7 } });
  await ratings.rate('own', null);
  expect(await ratings.rating('own')).toMatchObject({ rating: { average: null, count: 0 }, canVote: true });
  await expect(ratings.rate('own', 11)).rejects.toThrow('1–10 stars');
  expect(service.seen).toEqual([]);
});

test('everybody’s rating of a video is read by all, and only a private profile votes', async () => {
  expect(await ratings.rating('video')).toMatchObject({ status: 'ready', rating: RATING, canVote: false });
  expect(await ratings.rate('video', 9)).toEqual({ status: 'configuration-required' });
  const profile = join(trial.running.profileFolder, 'rating-connection.json');
  writeFileSync(profile, JSON.stringify({ baseUrl: `${service.origin}/`, token: TOKEN }), { mode: 0o600 });
  // A vote of 9 on top of two that average 7.5 gives (15 + 9) / 3 = 8.
  const rating = { ...RATING, average: 8, count: 3, ownVote: 9 };
  service.answer('/v1/ratings/vote', json(rating));
  expect(await ratings.rate('video', 9)).toEqual({ status: 'ready', rating, canVote: true });
  // Two requests, not three: the lookup went without a token, the refused vote was never sent, and
  // the last one carries the token.
  expect(service.seen.map(({ headers }) => headers.authorization)).toEqual([undefined, `Bearer ${TOKEN}`]);
  // Readable by the group, the file is refused. The profile is read anew for each question, so
  // this counts at once.
  chmodSync(profile, 0o640);
  expect(await ratings.rate('video', 9)).toEqual({ status: 'configuration-error' });
});

// The service answers in proper form, but not to the question: one known recording was asked for,
// without a token and so without a vote of one's own.
test.each([
  ['of another recording', { items: [{ ...RATING, recordingKey: 'youtube:another_one' }] }],
  ['with a vote of somebody who has none', { items: [{ ...RATING, ownVote: 3 }] }],
  ['with one too many', { items: [RATING, RATING] }],
])('an answer %s is none', async (_, answer) => {
  service.answer('/v1/ratings/lookup', json(answer));
  expect(await ratings.rating('video')).toEqual({ status: 'invalid-response' });
});
