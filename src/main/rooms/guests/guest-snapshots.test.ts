/*
 * Checks what a snapshot tells a guest's phone, down to the keys that have to be absent. Each test
 * builds a trial with a small library and three singers, then changes its state, settings,
 * telemetry or clock and asks again through the same `snapshot`, so later expectations in a test
 * rest on the changes made before them. The last test makes up names at random and passes the
 * answer to `readReply`, which has to give it back unchanged.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { readReply } from '../../../../ui/src/remote/singer/room/read-replies.ts';
import type { QueueRequest, ShowState } from '../../../domain/show/state.ts';
import { SINGER_ON_HOLD } from '../../../domain/show/state.ts';
import { GUEST, OTHER, readingTrial, SILENCE, song, video } from './guest-reading.fixture.ts';
import type { GuestStageTelemetry } from './guest-stage.ts';

/**
 * Each song serves a case: `odd` has a control character in its title, `secret` is by the artist
 * whom `trialWith` puts on the blacklist, and `tube` comes from YouTube.
 */
const LIBRARY = [
  song('moon', 'Ida', 'Blue Moon'),
  song('odd', 'Ida', 'Bell\u0007'),
  song('secret', 'Dee', 'Secret'),
  video('tube', 'Cem', 'River'),
];

function request(id: string, singerId: string | null, more: Partial<QueueRequest> = {}): QueueRequest {
  return { id, singerId, versionId: 'version-moon', status: 'accepted', round: 1, order: 1, ...more };
}

/**
 * `change` is spread after the singers, so a test that brings its own singers replaces all three.
 * `snapshot` reads the trial when it is called and so sees what was assigned to it since.
 */
function trialWith(change: Partial<ShowState>) {
  const trial = readingTrial(LIBRARY, { sources: () => ['local', 'youtube'] });
  const singers = [
    { id: GUEST.singerId, name: 'Ana' },
    { id: OTHER.singerId, name: 'Bo' },
    { id: 'singer-odd', name: 'C\u0000', archived: true },
  ];
  trial.state = { ...trial.state, singers, ...change };
  trial.settings = { ...trial.settings, artistBlacklist: ['Dee'] };
  return { trial, snapshot: () => trial.snapshots.snapshot(GUEST.id, '') };
}

test('a phone learns everything in one answer, and nothing is null that may be absent', () => {
  const { snapshot } = trialWith({ requests: [request('mine', GUEST.singerId)] });
  // Sent through JSON first, so that the comparison is with what a phone receives, where undefined
  // keys are gone. The catalog lacks the odd and the secret song, and the three credits are those
  // of a singer without an account.
  expect(JSON.parse(JSON.stringify(snapshot()))).toStrictEqual({
    showId: GUEST.showId,
    hostEpoch: 'epoch-of-the-run',
    revision: 7,
    singerId: GUEST.singerId,
    singerName: 'Ana',
    stage: {
      nowPlaying: null,
      queue: [
        { title: 'Blue Moon', artist: 'Ida', singer: 'Ana', position: 1, status: 'queued', ownRequestId: 'mine' },
      ],
      queueTruncated: false,
    },
    unavailableUntilMs: 0,
    serverNowMs: 1_000_000,
    catalog: [
      { id: 'version-moon', title: 'Blue Moon', artist: 'Ida', source: 'local' },
      { id: 'version-tube', title: 'River', artist: 'Cem', source: 'youtube', recordingId: 'youtube:tube_______' },
    ],
    catalogNextOffset: null,
    sources: ['local', 'youtube'],
    requests: [{ id: 'mine', versionId: 'version-moon', status: 'accepted', title: 'Blue Moon', artist: 'Ida' }],
    requestsTruncated: false,
    photoEnabled: true,
    applauseEnabled: true,
    applauseCredits: 3,
    points: 0,
  });
});

test('the singer’s own standing', () => {
  const account = { singerId: GUEST.singerId, points: 12, credits: 5 };
  const { trial, snapshot } = trialWith({
    singers: [{ id: GUEST.singerId, name: `${'A'.repeat(99)}\n🎤`, unavailableUntilMs: SINGER_ON_HOLD }],
    points: { version: 1, showId: GUEST.showId, accounts: [account], performances: [], receipts: [] },
  });
  // Of the name only the 99 letters are left, without the line break and the emoji after them.
  expect(snapshot()).toMatchObject({
    singerName: 'A'.repeat(99),
    unavailableUntilMs: SINGER_ON_HOLD,
    applauseCredits: 5,
    points: 12,
  });
  trial.settings = { ...trial.settings, pointsEnabled: false, applauseEnabled: false };
  // The credits stay at 5 while applause is off, but `points` disappears as a key instead of
  // becoming 0.
  expect(snapshot()).toMatchObject({ applauseEnabled: false, applauseCredits: 5 });
  expect(snapshot()).not.toHaveProperty('points');
});

/**
 * The id carries status and index, so the first and the last id of an answer show which part of
 * the list was chosen.
 */
const many = (count: number, status: QueueRequest['status']) =>
  Array.from({ length: count }, (_, index) => request(`${status}-${index}`, GUEST.singerId, { status }));

// After the name and the requests come the expected count, first id, last id and whether some were
// left out. In the first row 2 pending requests leave room for 48 of the 60 completed ones, from
// completed-12 to completed-59. In the second, 55 accepted ones fill all 50 places with their
// latest, from accepted-5 on, and no skipped one gets in. In the last, a hidden song and a duet in
// which the guest is just the partner don't count as left out.
test.each<[string, readonly QueueRequest[], number, string | undefined, string | undefined, boolean]>([
  ['the latest', [...many(2, 'pending'), ...many(60, 'completed')], 50, 'pending-0', 'completed-59', true],
  ['those to come', [...many(9, 'skipped'), ...many(55, 'accepted')], 50, 'accepted-5', 'accepted-54', true],
  ['all when they fit', [...many(25, 'accepted'), ...many(25, 'completed')], 50, 'accepted-0', 'completed-24', false],
  [
    'only the singer’s own, of songs that may be sung',
    [
      request('partner', OTHER.singerId, { coSingerId: GUEST.singerId }),
      request('nobody', null),
      request('hidden', GUEST.singerId, { versionId: 'version-secret' }),
      request('mine', GUEST.singerId),
    ],
    1,
    'mine',
    'mine',
    false,
  ],
])('a guest’s requests: %s', (_, requests, count, first, last, isTruncated) => {
  const snapshot = trialWith({ requests }).snapshot();
  expect(snapshot.requests.length).toBe(count);
  expect([snapshot.requests.at(0)?.id, snapshot.requests.at(-1)?.id]).toEqual([first, last]);
  expect(snapshot.requestsTruncated).toBe(isTruncated);
});

test('a request for a song with an odd title keeps its place without it', () => {
  const { snapshot } = trialWith({ requests: [request('mine', GUEST.singerId, { versionId: 'version-odd' })] });
  // The artist goes along with the title, though the title alone is unfit.
  expect(snapshot().requests).toStrictEqual([{ id: 'mine', versionId: 'version-odd', status: 'accepted' }]);
});

test('the queue as the room hears it', () => {
  const { trial, snapshot } = trialWith({
    requests: [
      request('odd', GUEST.singerId, { versionId: 'version-odd' }),
      request('duet', OTHER.singerId, { coSingerId: GUEST.singerId, order: 2, versionId: 'version-tube' }),
      request('named', 'singer-odd', { order: 3 }),
      request('next', null, { order: 4, status: 'staged' }),
    ],
    stagedRequestId: 'next',
  });
  const progress = { phase: 'downloading', received: 1, total: null, failure: null } as const;
  trial.telemetry = { ...SILENCE, comingSongs: { 'version-tube': progress } };
  // The staged request comes first in spite of its order of 4. The one with the odd title is
  // missing and leaves no gap in the positions. The duet has no `ownRequestId`, since the guest is
  // only its second singer, and the singer with the odd name appears as an empty text.
  expect(snapshot().stage?.queue).toStrictEqual([
    { title: 'Blue Moon', artist: 'Ida', singer: '', position: 1, status: 'queued' },
    { title: 'River', artist: 'Cem', singer: 'Bo & Ana', position: 2, status: 'preparing' },
    { title: 'Blue Moon', artist: 'Ida', singer: '', position: 3, status: 'queued' },
  ]);
  // Starts from `SILENCE` at each call, so nothing of the previous telemetry remains. The entry at
  // index 1 is River, behind the staged song.
  const statusWith = (telemetry: Partial<GuestStageTelemetry>) => {
    trial.telemetry = { ...SILENCE, ...telemetry };
    return snapshot().stage?.queue[1]?.status;
  };
  const stuck = { ...progress, phase: 'waiting', isStuck: true } as const;
  const failed = { ...progress, phase: 'failed', failure: 'This video is gone.' } as const;
  expect(statusWith({})).toBe('queued');
  expect(statusWith({ comingSongs: { 'version-tube': stuck } })).toBe('preparing');
  // The room hears the same word for a failed download as for a running one, not the reason.
  expect(statusWith({ comingSongs: { 'version-tube': failed } })).toBe('preparing');
  trial.telemetry = { ...SILENCE, missingSongs: new Set(['version-tube']) };
  expect(snapshot().stage?.queue.map(({ title, status }) => [title, status])).toContainEqual(['River', 'preparing']);
  trial.settings = { ...trial.settings, sourceVisibility: { ...trial.settings.sourceVisibility, youtube: false } };
  // Hiding YouTube takes River out of the three.
  expect(snapshot().stage?.queue.length).toBe(2);
  trial.state = { ...trial.state, requests: many(31, 'accepted') };
  // One request more than the 30 that the queue shows.
  expect(snapshot().stage).toMatchObject({ queue: { length: 30 }, queueTruncated: true });
});

test('the song that plays, its time, and who applauds', () => {
  const id = crypto.randomUUID();
  const playing = (versionId: string) => ({
    requests: [request('now', OTHER.singerId, { status: 'playing', versionId })],
    playback: { requestId: 'now', generationId: 'generation-1', status: 'playing' as const },
  });
  const { trial, snapshot } = trialWith(playing('version-tube'));
  const timeline = { generation: 'generation-1', position: 3, duration: 200, seekable: true, seeking: false };
  // One millisecond below the age at which applause is no longer shown: at 6,499 ms it is in the
  // answer, and the next step makes it 6,500.
  const applause = { id, atMs: trial.now - 6_499, generation: 'generation-1' };
  trial.telemetry = { ...SILENCE, timeline, applause };
  const river = { title: 'River', artist: 'Cem', singer: 'Bo', versionId: 'version-tube', status: 'playing' };
  const source = { source: 'youtube', recordingId: 'youtube:tube_______' };
  expect(snapshot().stage).toStrictEqual({
    nowPlaying: { ...river, ...source, timing: { position: 3, duration: 200 } },
    queue: [],
    queueTruncated: false,
    applause: { id, atMs: applause.atMs },
  });

  trial.now += 1;
  trial.telemetry = { ...trial.telemetry, timeline: { ...timeline, seeking: true } };
  // Applause is gone by its age, and the timing is left out while the player seeks.
  expect(snapshot().stage).toStrictEqual({ nowPlaying: { ...river, ...source }, queue: [], queueTruncated: false });

  trial.telemetry = { ...SILENCE, timeline: { ...timeline, position: 201 } };
  // A position of 201 s in a song of 200 s costs the whole stage, while the rest of the answer
  // still comes.
  expect(snapshot()).not.toHaveProperty('stage');

  trial.state = { ...trial.state, ...playing('version-moon') };
  // The timeline belongs to another generation than the playback, so the song is shown without its
  // time.
  trial.telemetry = { ...SILENCE, timeline: { ...timeline, generation: 'generation-0' } };
  const moon = { title: 'Blue Moon', artist: 'Ida', singer: 'Bo', versionId: 'version-moon', status: 'playing' };
  expect(snapshot().stage?.nowPlaying).toStrictEqual({ ...moon, source: 'local' });
});

test('songs that the guest has missed and the host now has', () => {
  const { trial, snapshot } = trialWith({});
  // A wish is spread over three tables: the request itself, the host's review with its status, and
  // the guest who owns it.
  const add = (id: string, guestId: string, title: string, status: string, updatedAt: string) => {
    const { db } = trial;
    db.prepare('INSERT INTO missing_song_requests (id, singer, title, artist, created_at) VALUES (?, ?, ?, ?, ?)').run(
      id,
      'Ana',
      title,
      '',
      '',
    );
    db.prepare('INSERT INTO missing_song_request_reviews (request_id, status, updated_at) VALUES (?, ?, ?)').run(
      id,
      status,
      updatedAt,
    );
    const owner = [id, guestId, GUEST.singerId, GUEST.showId];
    db.prepare(
      'INSERT INTO remote_missing_song_owners (request_id, guest_id, singer_id, show_id) VALUES (?, ?, ?, ?)',
    ).run(...owner);
  };
  add('one', GUEST.id, 'Early', 'fulfilled', '2026-01-01');
  add('two', GUEST.id, 'Late', 'fulfilled', '2026-01-02');
  add('three', GUEST.id, 'Tab\t', 'fulfilled', '2026-01-03');
  add('four', GUEST.id, 'Not yet', 'reviewing', '2026-01-04');
  add('five', OTHER.id, 'Another’s', 'fulfilled', '2026-01-05');
  // The latest update comes first. `three` has a tab in its title, `four` is still under review
  // and `five` belongs to another guest.
  expect(snapshot().stage?.fulfilledSuggestions).toEqual([
    { id: 'two', title: 'Late' },
    { id: 'one', title: 'Early' },
  ]);
});

test('whatever songs and singers are called, phones accept the whole answer', () => {
  // The pieces include control characters, half of a surrogate pair and a run of 120 letters, so a
  // text may be blank, malformed or up to 720 characters long.
  const odd = fc.string({
    unit: fc.constantFrom('a', ' ', '\t', '\u007f', '\ufffd', '\ud800', '🎤', 'b'.repeat(120)),
    maxLength: 6,
  });
  // Fit ids are mixed with odd ones, so that rows which stay and rows which are dropped both
  // occur.
  const id = fc.oneof(fc.uuid(), odd);
  const names = fc.record({ versionId: id, title: odd, artist: odd, singer: odd });
  // Versions are looked up by id, so no two records may share one.
  return fc.assert(
    fc.property(fc.uniqueArray(names, { selector: ({ versionId }) => versionId, maxLength: 5 }), (records) => {
      const { trial, snapshot } = trialWith({
        singers: [{ id: GUEST.singerId, name: records[0]?.singer ?? '' }],
        requests: records.map(({ versionId }, index) => request(`request-${index}`, GUEST.singerId, { versionId })),
      });
      const versions = records.map(({ versionId, title, artist }) => ({ ...song('', artist, title), id: versionId }));
      trial.state = { ...trial.state, versions };
      const reply = JSON.parse(JSON.stringify(snapshot()));
      // Equality shows that the reader neither refused the answer nor altered a field.
      expect(readReply('snapshot', reply, {})).toEqual(reply);
    }),
  );
});
