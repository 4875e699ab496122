/*
 * Holds readReply to both sides of its contract: replies in the exact form come back equal, and
 * anything else throws. A few valid replies are built once, and the refused ones are mostly made
 * from them by changing a single thing, so that a row fails for one reason. Between the two tables
 * stand the exceptions, where a field may be missing or is dropped without a complaint.
 */
import { expect, test } from 'vitest';
import type { GuestOperation } from '../../../../../src/remote/guest-operations.ts';
import type { GuestCatalogItem, GuestSnapshot } from '../../../../../src/remote/guest-records.ts';
import { readReply } from './read-replies.ts';

const song = (index: number): GuestCatalogItem => ({ id: `version-${index}`, title: `Song ${index}`, artist: '' });
const songs = (count: number) => Array.from({ length: count }, (_, index) => song(index));
/**
 * A recording id counts only together with its source. The refused twin of this item has the same
 * id and an undefined source.
 */
const video = { ...song(1), source: 'karaokenerds', recordingId: 'youtube:abcdefghijk' };
/**
 * What the phone asked for decides what may follow: from offset 50 with limit 50, the next offset
 * is 100 or null.
 */
const nextPage = { offset: 50, limit: 50 };

/**
 * The three fields taken out here are those with a default in the reader. What remains in SNAPSHOT
 * is still accepted, and the tests add to it.
 */
const {
  unavailableUntilMs: _,
  serverNowMs: __,
  requestsTruncated: ___,
  ...SNAPSHOT
}: GuestSnapshot = {
  showId: 'the-show',
  hostEpoch: 'the-epoch',
  revision: 4,
  singerId: 'singer-mo',
  singerName: '',
  unavailableUntilMs: 0,
  serverNowMs: 0,
  catalog: songs(50),
  catalogNextOffset: 50,
  requests: [
    { id: 'a', versionId: 'version-1', status: 'playing' },
    { id: 'b', versionId: 'version-1', status: 'rejected', title: 'Fog', artist: '' },
  ],
  requestsTruncated: false,
};
const stage = { nowPlaying: null, queue: [], queueTruncated: false };
const refusal = { ok: false, code: 'NOT_AVAILABLE', message: 'Not now.', revision: 4 };

// Null is an answer only to "outcome"; the table of refusals has the same null for "request".
test.each<[GuestOperation, unknown, object]>([
  ['outcome', null, {}],
  ['request', { ok: true, revision: 4 }, {}],
  ['withdraw', refusal, {}],
  ['catalog', { revision: 4, items: songs(50), nextOffset: 100 }, nextPage],
  ['catalog', { revision: 4, items: [video, song(2)], nextOffset: null }, nextPage],
  ['snapshot', { ...SNAPSHOT, unavailableUntilMs: 1, serverNowMs: 2, requestsTruncated: true, stage }, {}],
])('%s takes what it should be: %j', (operation, reply, asked) => {
  expect(readReply(operation, reply, { ...asked })).toEqual(reply);
});

test('hosts of earlier releases tell less', () => {
  const before = Date.now();
  const read = readReply('snapshot', SNAPSHOT, {});
  expect(read).toMatchObject({ ...SNAPSHOT, unavailableUntilMs: 0, requestsTruncated: false });
  // Without a time from the host, the phone's own clock at the moment of reading is used.
  expect(read.serverNowMs).toBeGreaterThanOrEqual(before);
});

test('a stage keeps only what it may show', () => {
  const applause = { id: 'NO', atMs: 1 };
  // Inside the stage, unknown fields are dropped, while an unknown field of the snapshot itself
  // refuses the whole reply.
  expect(readReply('snapshot', { ...SNAPSHOT, stage: { ...stage, applause, more: 1 } }, {}).stage).toEqual(stage);
});

// The catalog rows go round the edges of paging: 50 songs can't lead to offset 50 again, 49 songs
// can't have a next page, and 51 are too many even for a last page.
test.each<[GuestOperation, unknown, object]>([
  ['admission', { showId: 'the-show', hostEpoch: 'the-epoch', revision: -1 }, {}],
  ['join', { session: 'short', singerId: 'singer-mo' }, {}],
  ['request', null, {}],
  ['request', { ok: true, revision: 4, more: 1 }, {}],
  ['request', { ...refusal, code: 'no code' }, {}],
  ['request', { ...refusal, message: ' ' }, {}],
  ['catalog', { revision: 4, items: songs(50), nextOffset: 50 }, nextPage],
  ['catalog', { revision: 4, items: songs(49), nextOffset: 100 }, nextPage],
  ['catalog', { revision: 4, items: songs(51), nextOffset: null }, nextPage],
  ['catalog', { revision: 4, items: [song(1), song(1)], nextOffset: null }, nextPage],
  ['catalog', { revision: 4, items: [{ ...video, source: undefined }], nextOffset: null }, nextPage],
  ['catalog', { revision: 4, items: [{ ...song(1), title: 'Damaged \ufffd' }], nextOffset: null }, nextPage],
  ['snapshot', { ...SNAPSHOT, unknown: 1 }, {}],
  ['snapshot', { ...SNAPSHOT, catalog: songs(49) }, {}],
  ['snapshot', { ...SNAPSHOT, applauseCredits: 6 }, {}],
  ['snapshot', { ...SNAPSHOT, sources: ['local', 'local'] }, {}],
  ['snapshot', { ...SNAPSHOT, requests: [{ ...SNAPSHOT.requests[1], artist: undefined }] }, {}],
  ['snapshot', { ...SNAPSHOT, stage: { queue: [], queueTruncated: false } }, {}],
])('%s refuses what is not: %j', (operation, reply, asked) => {
  expect(() => readReply(operation, reply, { ...asked })).toThrow();
});
