/*
 * Checks that refused commands answer with the right code and message and leave the show
 * untouched. busyShow builds a show with songs and singers in many different states, and CASES
 * pairs commands with the refusal expected in that show. The loop turns each case into a test with
 * a fresh show, so the cases don't depend on one another. A last test covers a show in which
 * nothing is on stage.
 */
import { expect, test } from 'vitest';
import {
  addSinger,
  addSong,
  type DrivenShow,
  drivenShow,
  ENGINE,
  HOST,
  request,
  singerActor,
} from '../../../test/fixtures/driven-show.ts';
import type { CommandActor, ShowCommand } from './commands.ts';

/**
 * A fixed clock lets a case state an exact time: an absence until NOW + HOUR + 1 is a single
 * millisecond more than an hour.
 */
const NOW = 1_000_000;
const HOUR = 3_600_000;
const YOUTUBE = { provider: 'youtube', videoId: 'abcdefghijk' } as const;
/**
 * The cases attach these to songs from YouTube, where even empty host annotations are refused.
 */
const NO_TAGS = { tags: [], notes: '' };

/** Ann sings "playing", Bob is next with "staged", Cat waits with "waiting"; Dan is away, Eve on hold, Fay removed. */
function busyShow(): DrivenShow {
  const show = drivenShow();
  show.nowMs = NOW;
  // With a limit of one, the request that cat already has is enough to make the next one fail with
  // FULL.
  show.settings = { autoApprove: true, maxFutureRequestsPerSinger: 1 };
  // The order of these commands matters. The song banned must be requested before the policy
  // excludes it, or the request itself would be refused. fay and gone are added and then removed,
  // so that the cases can show that their ids remain taken. playing has to start before staged can
  // become the next song.
  show.play(
    ...['ann', 'bob', 'cat', 'dan', 'eve', 'fay', 'gil'].map(addSinger),
    { type: 'removeSinger', singerId: 'fay' },
    { type: 'setSingerAvailability', singerId: 'dan', minutes: 10 },
    { type: 'holdSinger', singerId: 'eve' },
    addSong('solo'),
    addSong('duet', { isDuet: true }),
    addSong('stream', { source: YOUTUBE }),
    addSong('banned'),
    addSong('gone'),
    { type: 'removeLocalVersions', ids: ['gone'] },
    request('playing', 'ann', 'solo'),
    request('staged', 'bob', 'solo'),
    request('waiting', 'cat', 'duet', 'gil'),
    request('away', 'dan', 'solo'),
    request('held', 'eve', 'solo'),
    request('banned', null, 'banned'),
    { type: 'stage', requestId: 'playing' },
    { type: 'start', generationId: 'now' },
    { type: 'stage', requestId: 'staged' },
    { type: 'setPolicy', policy: { ageRestricted: false, includeVersionIds: null, excludeVersionIds: ['banned'] } },
  );
  // Approval is switched off only now, so that the last request stays pending while the earlier
  // ones were accepted at once. The spread keeps the limit of one.
  show.settings = { ...show.settings, autoApprove: false };
  show.play(request('pending', null, 'solo'));
  return show;
}

/**
 * A case without an actor is sent by the host.
 */
type Case = readonly [command: ShowCommand, code: string, message: string, actor?: CommandActor];

/**
 * Answers four different mistakes: an empty selection, an id given twice, a streamed song and a
 * song already removed.
 */
const SELECTION = 'The selected local songs changed. Select them again.';
const ANNOTATIONS = 'Add valid host tags and notes to a Filesystem song.';
/**
 * Covers a singer who has left, a name made only of characters that show nothing, and a name of
 * 101 characters, one too many.
 */
const RENAME = 'Choose a singer in this show and enter a name of up to 100 characters';
/**
 * The cases try 61, just past the range, and 1.5, which isn't whole.
 */
const MINUTES = 'Choose a whole number of minutes from 0 to 60';
const NO_VERSION = 'Version is not available';
/**
 * Stands for several faults: a song that isn't a duet, a singer paired with himself, and a partner
 * without a lead singer.
 */
const NO_DUET = 'Choose another singer and mark this song as a duet';
/**
 * The playing song has the generation now, so a command for old must not end it.
 */
const STALE = 'Playback generation is no longer active';
/**
 * eve has one request and is also at the general limit of one, so this case shows that the hold
 * decides the message.
 */
const HELD =
  'A held singer may have at most one upcoming request. The host can return the singer, or an existing request can be removed.';
/**
 * The same holds for dan: the absence is reported, not the general limit.
 */
const AWAY =
  'An unavailable singer may have at most one upcoming request. Existing requests are retained; return or remove requests before adding another.';
/**
 * The text is built from the limit, here 1 and in the singular.
 */
const FULL = 'This singer already has 1 upcoming request. Please wait for a turn or remove a request.';

/**
 * Leaves the key out when no partner is given, because editRequest treats a missing partner as
 * "keep" and null as "remove". So cat's edit to solo fails over the partner gil who is kept, while
 * the same edit that names gil fails with NO_DUET.
 */
function edit(requestId: string, singerId: string | null, versionId: string, coSingerId?: string | null): ShowCommand {
  return { type: 'editRequest', requestId, singerId, versionId, ...(coSingerId !== undefined && { coSingerId }) };
}

function away(singerId: string, minutes: number): ShowCommand {
  return { type: 'setSingerAvailability', singerId, minutes };
}

/**
 * Cases go from the library through singers and requests to queue and playback. Many commands
 * break just one rule; where several are broken, the expected message pins down which check comes
 * first. For example, a new request that reuses the id away is a DUPLICATE, although gil could
 * otherwise ask for solo. A singer as actor can get another answer than the host: the host is told
 * to return eve first, eve to ask the host.
 */
const CASES: readonly Case[] = [
  [addSong('new', { title: ' ' }), 'INVALID', 'Invalid version'],
  [addSong('new', { source: YOUTUBE, localAddedDate: '2025-01-01' }), 'INVALID', 'Invalid version'],
  [addSong('new', { releaseDate: '2025-02-30' }), 'INVALID', 'Invalid version'],
  [addSong('new', { discoveryOrigin: 'karaokenerds' }), 'INVALID', 'Invalid version'],
  [addSong('new', { removedFromLibrary: true }), 'INVALID', 'Invalid version'],
  [addSong('new', { source: YOUTUBE, hostAnnotations: NO_TAGS }), 'INVALID', 'Invalid version'],
  [addSong('new', { metadataFields: [{ name: 'Key', value: ' ' }] }), 'INVALID', 'Invalid version'],
  [addSong('gone'), 'DUPLICATE', 'Version already exists'],
  [{ type: 'editVersion', id: 'gone', title: 'New', artist: '' }, 'INVALID', 'Invalid song metadata'],
  [{ type: 'editVersion', id: 'solo', title: 'x'.repeat(501), artist: '' }, 'INVALID', 'Invalid song metadata'],
  [{ type: 'editVersion', id: 'stream', title: 'New', artist: '', hostAnnotations: NO_TAGS }, 'INVALID', ANNOTATIONS],
  [{ type: 'removeLocalVersions', ids: [] }, 'INVALID', SELECTION],
  [{ type: 'removeLocalVersions', ids: ['duet', 'duet'] }, 'INVALID', SELECTION],
  [{ type: 'removeLocalVersions', ids: ['stream'] }, 'INVALID', SELECTION],
  [{ type: 'removeLocalVersions', ids: ['gone'] }, 'INVALID', SELECTION],
  [
    { type: 'removeLocalVersions', ids: ['solo'] },
    'INVALID_STATE',
    'At least one selected song is queued or playing. Remove or finish those requests before removing their files from the library.',
  ],

  [{ type: 'addSinger', singer: { id: 'new', name: ' ' } }, 'INVALID', 'Invalid singer'],
  [{ type: 'addSinger', singer: { id: 'new', name: '\u200b\u3164' } }, 'INVALID', 'Invalid singer'],
  [
    { type: 'addSinger', singer: { id: 'new', name: 'New', unavailableUntilMs: NOW + HOUR + 1 } },
    'INVALID',
    'Invalid singer',
  ],
  [addSinger('fay'), 'DUPLICATE', 'Singer already exists'],
  [{ type: 'renameSinger', singerId: 'fay', name: 'Fay' }, 'INVALID', RENAME],
  [{ type: 'renameSinger', singerId: 'ann', name: '\u0007\u2060' }, 'INVALID', RENAME],
  [{ type: 'renameSinger', singerId: 'ann', name: 'x'.repeat(101) }, 'INVALID', RENAME],
  [{ type: 'removeSinger', singerId: 'fay' }, 'INVALID', 'Singer is not in this show'],
  [
    { type: 'removeSinger', singerId: 'gil' },
    'LOCKED',
    'Remove or reassign this singer’s active and queued songs first',
  ],
  [{ type: 'holdSinger', singerId: 'nobody' }, 'INVALID', 'Singer is not in this show'],
  [away('ann', 61), 'INVALID', MINUTES],
  [away('ann', 1.5), 'INVALID', MINUTES],
  [away('eve', 5), 'LOCKED', 'Return the singer before setting a timed absence.'],
  [away('eve', 0), 'LOCKED', 'Ask the host to return you to the rotation.', singerActor('eve')],
  [away('ann', 5), 'LOCKED', 'Ask the host while your performance is active', singerActor('ann')],

  [request(' ', 'gil', 'solo'), 'INVALID', 'Invalid request or singer'],
  [request('new', 'fay', 'solo'), 'INVALID', 'Invalid request or singer'],
  [request('away', 'gil', 'solo'), 'DUPLICATE', 'Request already exists'],
  [request('new', 'gil', 'gone'), 'NOT_AVAILABLE', NO_VERSION],
  [request('new', 'gil', 'solo', 'ann'), 'INVALID', NO_DUET],
  [request('new', 'gil', 'duet', 'gil'), 'INVALID', NO_DUET],
  [request('new', null, 'duet', 'gil'), 'INVALID', NO_DUET],
  [request('new', 'cat', 'solo'), 'LIMIT', FULL],
  [request('new', 'dan', 'solo'), 'LIMIT', AWAY],
  [request('new', 'eve', 'solo'), 'LIMIT', HELD],
  [{ type: 'accept', requestId: 'waiting' }, 'INVALID_STATE', 'Request is not pending'],
  [{ type: 'rejectRequest', requestId: 'waiting' }, 'INVALID_STATE', 'Only a pending request can be rejected'],
  [{ type: 'withdrawRequest', requestId: 'waiting' }, 'FORBIDDEN', 'Request is not available', singerActor('gil')],
  [
    { type: 'withdrawRequest', requestId: 'playing' },
    'INVALID_STATE',
    'Only a pending or queued request can be withdrawn',
    singerActor('ann'),
  ],
  [{ type: 'removeRequest', requestId: 'playing' }, 'INVALID_STATE', 'Only a pending or queued request can be removed'],
  [edit('playing', 'ann', 'solo'), 'LOCKED', 'Stop the active performance before editing'],
  [edit('waiting', 'fay', 'duet'), 'INVALID', 'Choose a singer in this show or leave it unassigned'],
  [edit('waiting', 'cat', 'banned'), 'NOT_AVAILABLE', NO_VERSION],
  [edit('waiting', 'cat', 'solo', 'gil'), 'INVALID', NO_DUET],
  [edit('waiting', 'cat', 'solo'), 'INVALID', 'Remove or change the duet singer first'],
  [edit('waiting', 'gil', 'duet'), 'INVALID', 'Remove or change the duet singer first'],
  [edit('waiting', 'bob', 'duet'), 'LIMIT', FULL],

  [
    { type: 'promoteRequest', requestId: 'staged' },
    'INVALID_STATE',
    'Only an accepted waiting request can be promoted',
  ],
  [{ type: 'promoteRequest', requestId: 'banned' }, 'NOT_AVAILABLE', NO_VERSION],
  [
    { type: 'moveRequest', requestId: 'waiting', beforeRequestId: 'playing' },
    'INVALID_STATE',
    'Only queued requests may be reordered',
  ],
  [{ type: 'moveRequest', requestId: 'waiting', beforeRequestId: 'waiting' }, 'INVALID', 'Choose a different position'],
  [{ type: 'stage' }, 'LOCKED', 'A song is already next in the queue'],
  [{ type: 'start', generationId: 'new' }, 'INVALID_STATE', 'A track is already active'],
  [{ type: 'playNow', requestId: 'new', versionId: 'banned', generationId: 'new' }, 'NOT_AVAILABLE', NO_VERSION],
  [
    { type: 'playNow', requestId: 'away', versionId: 'solo', generationId: 'new' },
    'INVALID',
    'Playback request must be new',
  ],
  [
    { type: 'playNow', requestId: 'new', versionId: 'solo', generationId: 'now' },
    'INVALID',
    'Playback generation must be new',
  ],
  [{ type: 'resume' }, 'INVALID_STATE', 'No paused track'],
  [{ type: 'complete', generationId: 'old' }, 'STALE_GENERATION', STALE, ENGINE],
  [{ type: 'skip', generationId: 'old', confirmed: true }, 'STALE_GENERATION', STALE],
  [{ type: 'skip', generationId: 'now', confirmed: false }, 'CONFIRMATION_REQUIRED', 'Skip must be confirmed'],
  [{ type: 'applause' }, 'FORBIDDEN', 'Singer is unavailable', singerActor('fay')],
  [{ type: 'applause' }, 'POINTS', 'You cannot applaud your own performance.', singerActor('ann')],
  [{ type: 'photo', photoHash: 'A'.repeat(64) }, 'INVALID', 'Invalid photo identity', singerActor('ann')],
  [
    {
      type: 'setPolicy',
      policy: { ageRestricted: false, includeVersionIds: [' '], excludeVersionIds: [] },
    },
    'INVALID',
    'Invalid policy',
  ],
];

for (const [command, code, message, actor = HOST] of CASES) {
  // The title is cut because some commands carry very long text, such as a title of 501
  // characters.
  test(`${actor.id} may not send ${JSON.stringify(command).slice(0, 150)}`, () => {
    const show = busyShow();
    // Receipts are set apart, as they are the one part of the state that a refusal may change.
    const { receipts, ...before } = show.state;
    // toEqual allows no further defined fields in the answer, and the revision has to be the one
    // from before the command.
    expect(show.send(command, actor)).toEqual({ ok: false, code, message, revision: before.revision });
    const { receipts: after, ...unchanged } = show.state;
    // This comparison includes the revision, the requests and the playback, so a half-applied
    // command would show up here.
    expect(unchanged).toEqual(before);
    // The refusal itself leaves exactly one receipt.
    expect(after).toHaveLength(receipts.length + 1);
  });
}

test('refuses what an empty stage cannot do', () => {
  const show = drivenShow();
  // One show serves all of these, which works because a refused command leaves nothing behind that
  // the next could trip over.
  const cases: readonly (readonly [ShowCommand, string, string])[] = [
    [{ type: 'stage' }, 'NOT_AVAILABLE', 'No eligible accepted request'],
    [{ type: 'release' }, 'INVALID_STATE', 'No queued next song'],
    [{ type: 'start', generationId: 'g' }, 'INVALID_STATE', 'No queued next song'],
    [{ type: 'pause' }, 'INVALID_STATE', 'No playing track'],
    [{ type: 'stop' }, 'INVALID_STATE', 'No active track'],
  ];
  for (const [command, code, message] of cases) expect(show.send(command)).toMatchObject({ code, message });
  // Set after the loop, so the commands above ran with the settings the show started with. No song
  // plays here, and still the answer is that applause is off: the setting is looked at first.
  show.settings = { applauseEnabled: false };
  expect(show.send({ type: 'applause' })).toMatchObject({ code: 'DISABLED', message: 'Applause is turned off' });
});
