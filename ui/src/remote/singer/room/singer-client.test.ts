/*
 * Plays whole evenings of a guest against a SingerClient whose room is a small fake in memory. The
 * fake keeps a revision, a song list and a log of what was sent; a test changes these directly to
 * play the host, or queues special answers for single operations. Time is faked, so pauses and
 * repeats pass at once and can still be measured. The tests look at two things: what the guest
 * sees in the view, and what reached the room, in which order and with which ids.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SINGER_ON_HOLD } from '../../../../../src/domain/show/state.ts';
import type { GuestOperation } from '../../../../../src/remote/guest-operations.ts';
import type {
  GuestCatalogItem,
  GuestCatalogPage,
  GuestOutcome,
  GuestSnapshot,
} from '../../../../../src/remote/guest-records.ts';
import { GuestJoinConflict, GuestRefused, type GuestTransport } from './guest-transport.ts';
import { SingerClient } from './singer-client.ts';
import { requestOf, waitingRequests } from './waiting-requests.ts';

type Body = Readonly<Record<string, unknown>>;
type Answer = (body: Body) => unknown;

/**
 * A plain error, unlike GuestRefused: the client can't tell whether the room has carried out the
 * command.
 */
const LOST: Answer = () => {
  throw new Error('The answer was lost.');
};
/**
 * The room did answer, and said no. The client may conclude that access has ended, which it must
 * not do after a lost answer.
 */
const REFUSED: Answer = () => {
  throw new GuestRefused();
};
/**
 * Reads the revision when it is called, not when it is defined, so it reports whatever the test
 * has set by then. It carries out nothing and leaves the revision as it is.
 */
const TOO_LATE: Answer = () => ({ ok: false, code: 'REVISION_CONFLICT', message: 'Show state has changed', revision });

/**
 * The state of the room. beforeEach sets all of it anew, and tests write to it in the middle of a
 * run to play what happens at the host's side.
 */
let revision = 0;
let songs: readonly GuestCatalogItem[] = [];
let extras: Partial<GuestSnapshot> = {};
/**
 * Every question in the order in which it left, also those whose answer was lost or refused.
 */
let sent: [operation: GuestOperation, body: Body][] = [];
/** Come before what the room would answer otherwise. */
let answers: Partial<Record<GuestOperation, Answer[]>> = {};
let client: SingerClient;

/**
 * A command that was carried out moves the show on by one revision and reports the new one, so a
 * phone that doesn't load the show again is out of date.
 */
const done = (): GuestOutcome => {
  revision += 1;
  return { ok: true, revision };
};

/**
 * What a healthy room answers. Tests that need something else queue it in answers and fall back to
 * this when the queue is empty.
 */
const room: { readonly [O in GuestOperation]: Answer } = {
  admission: () => ({ showId: 'the-show', hostEpoch: 'the-epoch', revision }),
  join: () => ({ session: 'session-1', singerId: 'singer-mo' }),
  resume: () => ({ session: 'session-2', singerId: 'singer-mo' }),
  // The extras are spread last, so a test can add fields as well as replace those above, such as
  // the requests.
  snapshot: () => ({
    showId: 'the-show',
    hostEpoch: 'the-epoch',
    revision,
    singerId: 'singer-mo',
    singerName: 'Mo',
    unavailableUntilMs: 0,
    serverNowMs: 0,
    catalog: songs.slice(0, 50),
    catalogNextOffset: songs.length > 50 ? 50 : null,
    requests: [{ id: 'own-request', versionId: 'version-1', status: 'accepted' }],
    requestsTruncated: false,
    ...extras,
  }),
  // Pages of 50 over the songs whose title contains the query. With all 130 songs, offset 50 ends
  // at 100 and names 100 as next; offset 100 ends at 150, gives 30 songs and null.
  catalog({ offset, query = '' }) {
    const found = songs.filter(({ title }) => title.includes(String(query)));
    const end = Number(offset) + 50;
    return { revision, items: found.slice(Number(offset), end), nextOffset: found.length > end ? end : null };
  },
  // Null says that the room knows no such command, which is what allows the client to send it
  // again.
  outcome: () => null,
  request: done,
  withdraw: done,
  availability: done,
  applause: done,
  photo: done,
  'missing-request': done,
};

/**
 * Logs first and answers afterwards. Each queued answer serves one call, in order. Because the
 * function is async, an answer that throws becomes a rejected promise, as with a real line.
 */
const transport = (async (operation: GuestOperation, body: Body) => {
  sent.push([operation, body]);
  return (answers[operation]?.shift() ?? room[operation])(body);
}) as GuestTransport;

/** The answer as it is now, so much later. */
const after = async (ms: number, answer: unknown) => {
  await new Promise((resolve) => setTimeout(resolve, ms));
  return answer;
};
const view = () => client.view.current;
const sentTo = (asked: GuestOperation) => sent.filter(([operation]) => operation === asked).map(([, body]) => body);
const commandsTo = (asked: GuestOperation) => sentTo(asked).map(({ command }) => command as Body);

/** Waits of the client pass at once. */
async function settle(work: Promise<unknown>): Promise<void> {
  // The clock moves in steps of 50 ms until the work has ended, however long its pauses are. Work
  // that is started without this helper stands still at its first timer until a test moves the
  // clock itself.
  let isOver = false;
  void work.finally(() => {
    isOver = true;
  });
  while (!isOver) await vi.advanceTimersByTimeAsync(50);
}

beforeEach(async () => {
  // The fake clock must be in place before the client is made, so that no timer of it runs in real
  // time.
  vi.useFakeTimers();
  revision = 7;
  // 130 songs make two full pages and one of 30, enough for a first, a middle and a last page.
  songs = Array.from({ length: 130 }, (_, index) => ({ id: `version-${index}`, title: `Song ${index}`, artist: '' }));
  extras = { photoEnabled: true };
  answers = {};
  sent = [];
  client = new SingerClient(transport, 'the-invitation');
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * The log is emptied at the end, so tests count only what follows the join. Whatever the first
 * snapshot should contain has to be set before this is called.
 */
async function joined(): Promise<void> {
  await settle(client.join(' Mo '));
  expect(view()).toMatchObject({ joined: true, busy: false, message: '' });
  sent = [];
}

test('a join whose answer was lost is asked for again, under the same name only', async () => {
  answers.join = [LOST];
  await settle(client.join('Mo'));
  expect(view()).toMatchObject({
    joinUncertain: true,
    message: 'Could not confirm joining. Retry with the same name.',
  });
  await settle(client.join('Another'));
  expect(view().message).toBe('Retry with the same name to recover your earlier join attempt.');
  await settle(client.join('Mo'));
  expect(view()).toMatchObject({ joined: true, joinUncertain: false, snapshot: { singerName: 'Mo' } });
  const [first, second, ...more] = sentTo('join');
  // The repeat is equal in every field, its joinId included. Were it a new join, the guest might
  // be in the room twice.
  expect(second).toEqual(first);
  expect(more).toEqual([]);
});

test('a name that no room takes is not even sent', async () => {
  // One name for each reason: only blanks, one character over the limit of 100, the sign that
  // stands for damaged text, and characters that can't be seen.
  for (const name of [' ', 'a'.repeat(101), 'Damaged \ufffd', '\u200b\u3164']) {
    await settle(client.join(name));
    expect(view().message).toBe('Enter a name of up to 100 characters.');
  }
  expect(sent).toEqual([]);
});

test('a join that the show overtook begins anew by itself, ten times', async () => {
  const overtaken: Answer = () => {
    revision += 1;
    throw new GuestJoinConflict();
  };
  // Eleven conflicts use up the first attempt and all ten repeats. With ten, further below, the
  // last repeat gets through.
  answers.join = Array(11).fill(overtaken);
  await settle(client.join('Mo'));
  expect(view()).toMatchObject({
    joined: false,
    joinUncertain: false,
    message: 'The show changed while you joined. Please try again.',
  });
  // Each attempt has an id of its own, because the room has definitely refused the one before.
  expect(new Set(sentTo('join').map(({ joinId }) => joinId)).size).toBe(11);

  answers.join = Array(10).fill(overtaken);
  await settle(client.join('Mo'));
  expect(view()).toMatchObject({ joined: true, message: '' });
  expect(sentTo('join').at(-1)).toMatchObject({ name: 'Mo', expectedRevision: revision });
});

test('a photo that is ready while a song is being asked for goes after it', async () => {
  await joined();
  const request = client.request('version-3');
  const photo = client.sendPhoto('data:image/jpeg;base64,AAAA');
  await settle(Promise.all([request, photo]));
  // The photo waits not only for the request but also for the snapshot after it, and so carries
  // the revision that the request has brought about.
  expect(sent.map(([operation]) => operation)).toEqual(['request', 'snapshot', 'photo', 'snapshot']);
  expect(view().message).toBe('Photo sent to the host.');
});

test('the guest is in although the show could not be loaded', async () => {
  // Only the snapshot is lost, not the join. The session is kept, and a refresh alone brings the
  // show without joining again.
  answers.snapshot = [LOST];
  await settle(client.join('Mo'));
  expect(view()).toMatchObject({
    joined: true,
    snapshot: null,
    message: 'Joined, but the show could not be loaded. Refresh to reconnect.',
  });
  await settle(client.refresh());
  expect(view()).toMatchObject({ snapshot: { singerName: 'Mo' }, message: '' });
});

test.each<[string, () => Promise<void>, GuestOperation, Body, string]>([
  ['a song', () => client.request('version-3'), 'request', { versionId: 'version-3' }, 'Request received.'],
  [
    'a withdrawal',
    () => client.withdraw('own-request'),
    'withdraw',
    { requestId: 'own-request' },
    'Request withdrawn.',
  ],
  ['an absence', () => client.setAvailability(5), 'availability', { minutes: 5 }, 'Availability updated.'],
  ['applause', () => client.applaud(), 'applause', {}, 'Applause sent.'],
  ['a photo', () => client.sendPhoto('data:…'), 'photo', { dataUrl: 'data:…' }, 'Photo sent to the host.'],
])('%s that the show overtook is sent again with an id of its own', async (_, act, operation, content, text) => {
  await joined();
  // The show moves on without the phone's knowledge. Its first command therefore still expects 7;
  // after the refusal it loads the show and expects 20, twice, and the success makes it 21.
  revision = 20;
  answers[operation] = [TOO_LATE, TOO_LATE];
  await settle(act());
  expect(view()).toMatchObject({ message: text, uncertain: false, snapshot: { revision: 21 } });
  const commands = commandsTo(operation);
  expect(commands.map(({ expectedRevision }) => expectedRevision)).toEqual([7, 20, 20]);
  // A refused command is settled. Its repeat is a new command with the new revision, and under the
  // old id it would be a different command with a known name.
  expect(new Set(commands.map(({ commandId }) => commandId)).size).toBe(3);
  expect(commands.at(-1)).toMatchObject({ showId: 'the-show', hostEpoch: 'the-epoch', ...content });
});

test('after ten repeats the guest reads why', async () => {
  await joined();
  // More refusals than can be used up, so a repeat too many would show in the count: one attempt
  // and ten repeats make 11.
  answers.request = Array(20).fill(TOO_LATE);
  await settle(client.request('version-3'));
  expect(sentTo('request')).toHaveLength(11);
  expect(view().message).toBe('Show state has changed. Review the refreshed list before trying again.');
});

test.each([
  ['one lost answer doesn’t end', [LOST], 2, 'Request received.'],
  ['two in a row end', [LOST, LOST], 1, 'Show state has changed. Refresh when connected.'],
])('while the phone looks at the new show, %s the wish', async (_, looks, times, message) => {
  await joined();
  answers = { request: [TOO_LATE], snapshot: looks };
  await settle(client.request('version-3'));
  // After one lost look the phone looks again and then repeats the wish, which makes two requests.
  // After two it gives up with one. The guest isn't left uncertain, as the room had refused that
  // one for sure.
  expect(sentTo('request')).toHaveLength(times);
  expect(view()).toMatchObject({ message, uncertain: false });
});

test('a refusal is final, and the room says why', async () => {
  await joined();
  // Only a revision conflict is repeated by itself. Any other code goes straight to the guest with
  // the room's own words.
  answers.request = [() => ({ ok: false, code: 'LIMIT', message: 'Please wait for a turn.', revision })];
  await settle(client.request('version-3'));
  expect(view()).toMatchObject({
    uncertain: false,
    message: 'Please wait for a turn. Review the refreshed list before trying again.',
  });
  expect(sentTo('request')).toHaveLength(1);
});

test('a command whose answer was lost holds up all others until its outcome is known', async () => {
  await joined();
  answers.request = [LOST];
  await settle(client.request('version-3'));
  expect(view()).toMatchObject({
    uncertain: true,
    message: 'The request may have been received. Check its outcome before making another request.',
  });
  await settle(client.applaud());
  // Neither another command nor a repeat of the same one may leave while nobody knows whether the
  // first was carried out.
  await settle(client.retryPending());
  expect(sentTo('applause')).toEqual([]);
  expect(sentTo('request')).toHaveLength(1);

  answers.outcome = [LOST];
  await settle(client.checkOutcome());
  expect(view()).toMatchObject({
    uncertain: true,
    message: 'Could not check the request. Reconnect and try again.',
  });
  // Reconnecting changes the session but not the pending command, whose outcome can then be asked
  // for. The room answers null, and only now does a repeat become available.
  await settle(client.reconnect());
  await settle(client.checkOutcome());
  expect(view()).toMatchObject({ uncertain: true, retryAvailable: true });
  // The show has moved on, yet the repeat keeps its old revision and id. It has to be the same
  // command, so that the room can recognise it should the first one turn up after all.
  revision = 9;
  await settle(client.retryPending());
  const [first, second] = sentTo('request');
  expect(second).toEqual(first);
  expect(view()).toMatchObject({ uncertain: false, retryAvailable: false, message: 'Request received.' });
});

test('what was done although its answer was lost is not done again', async () => {
  await joined();
  answers.applause = [LOST];
  // The outcome takes the place of the lost answer, including the message that the guest would
  // have read at once.
  answers.outcome = [() => ({ ok: true, revision })];
  await settle(client.applaud());
  await settle(client.checkOutcome());
  expect(view()).toMatchObject({ uncertain: false, message: 'Applause sent.' });
  expect(sentTo('applause')).toHaveLength(1);
});

test('songs keep their places: what is new stands last, and what has gone leaves no gap', async () => {
  await joined();
  await settle(client.more());
  const [first, second, ...rest] = songs.slice(0, 100);
  const news = { id: 'a-new-song', title: 'A New Song', artist: '' };
  const [last] = songs.slice(100);
  // The new song stands first at the host and pushes all others back by one. Song 99 thereby slips
  // to the third page, which the guest hasn't read, but it must stay in sight.
  songs = [news, ...songs];
  await settle(client.refresh());
  expect(view()).toMatchObject({ songs: [first, second, ...rest, news] });
  songs = songs.filter((song) => song !== second);
  await settle(client.refresh());
  expect(view().songs).toEqual([first, ...rest, news]);
  await settle(client.more());
  // Reading on adds Song 100 behind the new song: 99 old ones, the new one and this one make 101.
  expect(view().songs.slice(0, 101)).toEqual([first, ...rest, news, last]);
  expect(new Set(view().songs)).toEqual(new Set(songs));
  expect(view().nextOffset).toBe(null);
});

test('a list that has nothing in common with the old one takes its place', async () => {
  await joined();
  await settle(client.more());
  // Every id is new, so nothing on the first page matches what is shown. The client starts over
  // with 50 songs instead of hanging them below 100 that no longer exist.
  songs = songs.map((song) => ({ ...song, id: `other-${song.id}` }));
  await settle(client.refresh());
  expect(view()).toMatchObject({ songs: songs.slice(0, 50), nextOffset: 50 });
});

test('who has read a search to its end sees there what is found later', async () => {
  await joined();
  await settle(client.search('Song'));
  while (view().nextOffset !== null) await settle(client.more());
  const all = view().songs;
  expect(all).toEqual(songs);
  await settle(client.refresh());
  // The very same array, not just an equal one: a look that finds nothing new leaves the list
  // untouched.
  expect(view().songs).toBe(all);
  songs = [...songs, { id: 'found', title: 'Song that was found', artist: '' }];
  await settle(client.refresh());
  expect(view()).toMatchObject({ songs, nextOffset: null });
});

test('who reads on while the host removes songs misses none, and sees none that have gone', async () => {
  await joined();
  await settle(client.more());
  // Five songs vanish from the second page after it was read. Songs 100 to 104 move up to the
  // offsets 95 to 99, so going on at offset 100 would skip them until the next look reads the
  // pages again.
  const removed = songs.slice(60, 65);
  songs = songs.filter((song) => !removed.includes(song));
  revision += 1;
  await settle(client.more());
  await settle(client.refresh());
  // A refresh ends with the snapshot and doesn't wait for the look at further pages. This lets
  // that look finish before the list is compared.
  await vi.advanceTimersByTimeAsync(0);
  expect(new Set(view().songs)).toEqual(new Set(songs));
  expect(view().songs.slice(0, 95)).toEqual(songs.slice(0, 95));

  // Now he does it between two pages of a look.
  const before = view().songs;
  // The page is taken before the song is removed, so it belongs to the old revision and the next
  // page of the same look to the new one.
  const removing: Answer = (body) => {
    const page = room.catalog(body);
    songs = songs.slice(1);
    revision += 1;
    return page;
  };
  answers.catalog = [removing];
  await settle(client.refresh());
  await vi.advanceTimersByTimeAsync(0);
  // From pages of two revisions the client can't tell a removed song from one that changed its
  // page, so it removes nothing. The next look sees a single revision and drops the song.
  expect(view().songs).toBe(before);
  await settle(client.refresh());
  await vi.advanceTimersByTimeAsync(0);
  expect(view().songs).toEqual(before.slice(1));
});

test('songs that the room has forgotten can be asked for again after the next look, and keep their places', async () => {
  // A room with a memory: it answers only at offsets that it has itself named as next. The name
  // goes into the ids, so each search hands out different ones for the same songs.
  let [name, known] = ['first', [0]];
  const remembering: Answer = (body) => {
    if (!known.includes(Number(body.offset))) return REFUSED(body);
    const page = room.catalog(body) as GuestCatalogPage;
    // What the catalogs have besides comes with the second look.
    const nextOffset = known.length === 1 && !isLookedAt ? null : page.nextOffset;
    isLookedAt = true;
    if (nextOffset !== null) known.push(nextOffset);
    // The recordingId stays the same across searches and is the only thing by which a song can be
    // recognised under its new id.
    const items = page.items.map((song) => ({ ...song, id: `${name}-${song.id}`, recordingId: song.id }));
    return { ...page, items, nextOffset };
  };
  let isLookedAt = false;
  await joined();
  answers.catalog = Array(50).fill(remembering);
  await settle(client.search('Song'));
  while (view().nextOffset !== null) await settle(client.more());
  expect(view().songs.map(({ id }) => id)).toEqual(songs.map(({ id }) => `first-${id}`));

  // Now the room has forgotten everything: only offset 0 is known, the ids change, and the first
  // look again pretends that there is just one page.
  [name, known, isLookedAt] = ['second', [0], false];
  await settle(client.refresh());
  await vi.advanceTimersByTimeAsync(0);
  // All 130 songs are still in their places but carry the new ids, the ones that the room would
  // accept in a request.
  expect(view().songs.map(({ id }) => id)).toEqual(songs.map(({ id }) => `second-${id}`));
});

test('a short search that the room has forgotten, and answers in part at first, loses no song', async () => {
  songs = songs.slice(0, 5);
  await joined();
  await settle(client.search('Song'));
  const before = view().songs;
  expect(before).toHaveLength(5);
  // A single short answer. Since 2 songs are fewer than the 5 in sight and no page follows, the
  // client asks for the first page once more and gets the whole list.
  answers.catalog = [() => ({ revision, items: songs.slice(0, 2), nextOffset: null })];
  await settle(client.refresh());
  await vi.advanceTimersByTimeAsync(0);
  expect(view().songs).toEqual(before);
});

/** As rooms of earlier releases search: only in their order, and anew at each first page. */
function searchInOrder(): void {
  let next: number | null = 0;
  const inOrder: Answer = (body) => {
    // Offset 0 is open at any time and begins a new search. Any other offset must be exactly the
    // one that the last page has named.
    if (body.offset !== 0 && body.offset !== next) return REFUSED(body);
    const page = room.catalog(body) as GuestCatalogPage;
    next = page.nextOffset;
    // The number of the search ends up in the ids: Song 3 is "version-3-1" in the first search and
    // "version-3-2" in the second.
    searches += body.offset === 0 ? 1 : 0;
    return {
      ...page,
      items: page.items.map((song) => ({ ...song, id: `${song.id}-${searches}`, recordingId: song.id })),
    };
  };
  let searches = 0;
  answers.catalog = Array(50).fill(inOrder);
}

test('an older room that reads a search only in its order is asked in that', async () => {
  await joined();
  searchInOrder();
  await settle(client.search('Song'));
  await settle(client.more());
  await settle(client.refresh());
  await settle(client.more());
  expect(view()).toMatchObject({ nextOffset: null, message: '' });
  // The ids depend on how often the client began anew, so the songs are compared by what stays the
  // same.
  expect(view().songs.map(({ recordingId }) => recordingId)).toEqual(songs.map(({ id }) => id));
});

test('a search that an older room breaks off, as the show changes, empties no list', async () => {
  await joined();
  // Empty, but at a revision that the phone's snapshot doesn't have. That is no proof that nothing
  // was found.
  const brokenOff: Answer = () => {
    revision += 1;
    return { revision, items: [], nextOffset: null };
  };
  // Four looks and two repeats come back empty, and the third repeat finds the songs.
  answers.catalog = Array(6).fill(brokenOff);
  await settle(client.search('Song 12'));
  const found = songs.filter(({ title }) => title.includes('Song 12'));
  expect(view()).toMatchObject({ songs: found, searching: false });
  // With songs in sight one empty page is doubted at once: the client asks again within the same
  // look, and the list stays.
  answers.catalog = [brokenOff];
  await settle(client.refresh());
  expect(view()).toMatchObject({ songs: found, message: '' });
});

test('of a burst of letters only the last is searched for, and looked at until the services have had their time', async () => {
  await joined();
  const begun = Date.now();
  const looks: number[] = [];
  const nothingYet: Answer = () => {
    // Rounded down to 10 ms, so that a stray millisecond of the clock doesn't matter.
    looks.push(Math.floor((Date.now() - begun) / 10) * 10);
    expect(view()).toMatchObject({ searching: true });
    // The revision is the one of the phone's snapshot, so this empty page is believed and no
    // repeats follow the four looks.
    return { revision, items: [], nextOffset: null };
  };
  answers.catalog = Array(4).fill(nothingYet);
  // Tab and closing blank are tidied away before the query is sent, as the log below shows.
  await settle(Promise.all(['S', 'So', 'Song\t12 '].map((text) => client.search(text))));
  expect(sentTo('catalog')).toEqual(Array(4).fill({ offset: 0, limit: 50, query: 'Song 12' }));
  // The pause for typing takes 250 ms, and the looks come 0, 1000, 3000 and 6000 ms after it.
  expect(looks).toEqual([250, 1250, 3250, 6250]);
  expect(view()).toMatchObject({ songs: [], listed: true, searching: false });
  await settle(client.refresh());
  // Song 12 and Songs 120 to 129 contain the text, which makes 11.
  expect(view().songs).toHaveLength(11);
});

test.each([
  ['no service is asked', 'Nothing', ['local']],
  ['the text is too short for them', '?', ['local', 'youtube']],
] as const)('nothing is nothing at once when %s', async (_, text, sources) => {
  extras = { sources };
  await joined();
  await settle(client.search(text));
  expect(view()).toMatchObject({ songs: [], listed: true, searching: false });
  // One look is enough where no online service takes part. "?" has one character, and two are
  // needed to reach them.
  expect(sentTo('catalog')).toHaveLength(1);
});

test('a new search waits for no older one, whose answer comes too late', async () => {
  await joined();
  answers.catalog = [(body) => after(5000, room.catalog(body))];
  const older = client.search('Song 11');
  // Longer than the pause for typing, so the older search has really reached the room before the
  // next one begins.
  await vi.advanceTimersByTimeAsync(300);
  const newer = client.search('Song 12');
  await vi.advanceTimersByTimeAsync(300);
  const found = songs.filter(({ title }) => title.includes('Song 12'));
  expect(view()).toMatchObject({ songs: found, searching: false });
  await settle(Promise.all([older, newer]));
  // The answer that comes after 5 seconds belongs to a list that has been replaced, and changes
  // nothing.
  expect(view().songs).toEqual(found);
});

test('on a line that takes longer than the looks are apart, each answer is shown', async () => {
  await joined();
  const slow: Answer = (body) => after(4000, room.catalog(body));
  answers.catalog = Array(4).fill(slow);
  const search = client.search('Song 12');
  // 250 ms of typing pause and 4000 ms for the answer, with a little to spare.
  await vi.advanceTimersByTimeAsync(4300);
  expect(view().songs).toHaveLength(11);
  await settle(search);
  // After the first answer 4000 ms have passed. The look due at 1000 is skipped, as the one due at
  // 3000 is late as well; that one and the one due at 6000 still take place, which makes three.
  expect(sentTo('catalog')).toHaveLength(3);
});

test.each([
  ['fails', LOST],
  ['is refused', REFUSED],
])('a search that %s says so, and speaks neither of songs nor of access', async (_, answer) => {
  await joined();
  await settle(client.invite('another-invitation'));
  // Four looks of the search and the one of the first refresh fail. The second refresh finds a
  // room that answers again.
  answers.catalog = Array(5).fill(answer);
  await settle(client.search('Song'));
  const message = 'Could not search songs. Check your connection.';
  expect(view()).toMatchObject({ searching: false, listed: false, message });
  await settle(client.refresh());
  expect(view()).toMatchObject({ joined: true, message: 'Could not search songs. Refresh to try again.' });
  // A refusal of a catalog page isn't taken for lost access, although another invitation is at
  // hand. Only then would the client have had reason to try its session.
  expect(sentTo('resume')).toEqual([]);
  await settle(client.refresh());
  expect(view()).toMatchObject({ listed: true, message: '' });
});

test('a press waits for no look, and an older state of the show never takes the place of a newer one', async () => {
  await joined();
  await settle(client.search('Song'));
  // The snapshot is taken at once, with revision 7, and only its arrival is put off by 9 seconds.
  const isLate: Answer = (body) => after(9000, room.snapshot(body));
  answers = { snapshot: [isLate], catalog: [() => after(9000, LOST({}))] };
  const refresh = client.refresh();
  expect(view().busy).toBe(false);
  // Two presses in the same moment: the first goes out, and the second is dropped, not queued.
  const presses = Promise.all([client.request('version-3'), client.request('version-4')]);
  await vi.advanceTimersByTimeAsync(50);
  await presses;
  expect(commandsTo('request')).toMatchObject([{ versionId: 'version-3', expectedRevision: 7 }]);
  expect(view()).toMatchObject({ busy: false, snapshot: { revision: 8 }, message: 'Request received.' });
  await settle(refresh);
  // The late snapshot with revision 7 has arrived by now, but the one loaded after the request was
  // asked for later and stays.
  expect(view()).toMatchObject({ snapshot: { revision: 8 }, message: 'Request received.' });
});

test('a song that waits is asked for once, also when the room has chosen a file of its own', async () => {
  songs = [{ id: 'found-1', title: 'Found', artist: '', source: 'youtube', recordingId: 'youtube:abcdefghijk' }];
  await joined();
  const waits = () => requestOf(view().songs[0] as GuestCatalogItem, waitingRequests(view()))?.status;
  // The first look serves the repeat after the conflict. The second, after the success, is lost,
  // so the phone knows of the waiting song only from its own command.
  answers = { request: [TOO_LATE], snapshot: [room.snapshot, LOST] };
  await settle(client.request('found-1'));
  expect(view().message).toBe('Request received. Refresh when connected for status.');
  expect(waits()).toBe('pending');

  // An older room gives the song another id at each search.
  songs = songs.map((song) => ({ ...song, id: 'found-2' }));
  // The second command is the one that was accepted; the first was refused as too late. The room's
  // id for the request is built from its commandId.
  const requestId = `remote-guest-${commandsTo('request')[1]?.commandId}`;
  for (const [status, word] of [
    ['accepted', 'accepted'],
    ['playing', undefined],
    ['withdrawn', undefined],
  ] as const) {
    // The versionId is that of another file, so the phone can connect the request with the song
    // only through the request's id.
    extras = { requests: [{ id: requestId, versionId: 'own-file', status }] };
    await settle(client.refresh());
    expect(waits()).toBe(word);
    if (word) await settle(client.request('found-2'));
  }
  // While the request was accepted, the further wish was held back, even under the song's new id.
  // Once it is withdrawn, the same wish goes out again.
  expect(sentTo('request')).toHaveLength(2);
  await settle(client.request('found-2'));
  expect(sentTo('request')).toHaveLength(3);
});

test('whom the room no longer knows is told what helps', async () => {
  await joined();
  answers = { request: [LOST], snapshot: [REFUSED], outcome: [REFUSED], resume: [REFUSED] };
  await settle(client.request('version-3'));
  for (const [act, message] of [
    [() => client.refresh(), 'Connection unavailable. Reconnect and refresh to see current status.'],
    [() => client.checkOutcome(), 'Could not check the request. Reconnect and try again.'],
    [() => client.reconnect(), 'Could not reconnect. The show may be offline or access may have expired.'],
  ] as const) {
    await settle(act());
    // Each message is followed by the same advice, as this guest has no second invitation to fall
    // back on.
    expect(view().message).toBe(`${message} Scan the host's code again.`);
  }
});

test('another link counts only once the room refuses the guest, and lets the link in', async () => {
  await joined();
  await settle(client.search('Song 12'));
  await settle(client.invite('another-invitation'));
  expect(view()).toMatchObject({ joined: true, message: '' });

  // A refused snapshot alone proves little: the session can still be resumed, and the guest stays
  // who he is.
  answers = { snapshot: [REFUSED] };
  await settle(client.refresh());
  expect(view()).toMatchObject({ joined: true, message: '' });
  // Snapshot and resume are refused, but so is the admission with the new link. To leave now would
  // put the guest out without a way back in.
  answers = { snapshot: [REFUSED], resume: [REFUSED], admission: [REFUSED] };
  await settle(client.refresh());
  expect(view().joined).toBe(true);
  // This time the new link is admitted, and only now is the old guest given up together with his
  // snapshot.
  answers = { snapshot: [REFUSED], resume: [REFUSED] };
  await settle(client.refresh());
  expect(view()).toMatchObject({ joined: false, snapshot: null, message: '', busy: false });

  await settle(client.join('Ann'));
  expect(sentTo('join').at(-1)).toMatchObject({ invitation: 'another-invitation', name: 'Ann' });
  // The list is that of the library again; the search of the former guest is gone.
  expect(view().songs).toHaveLength(50);
});

test('a session of another guest is refused', async () => {
  await joined();
  answers.resume = [() => ({ session: 'session-3', singerId: 'singer-ann' })];
  await settle(client.reconnect());
  expect(view().message).toBe('Could not reconnect. The show may be offline or access may have expired.');
  // A snapshot with another singerId is thrown away whole, and the last one of Mo stays in sight.
  answers.snapshot = [() => ({ singerId: 'singer-ann', singerName: 'Ann' })];
  await settle(client.refresh());
  expect(view()).toMatchObject({
    snapshot: { singerName: 'Mo' },
    message: 'Connection unavailable. Reconnect and refresh to see current status.',
  });
});

// Mistakes in what was typed are explained. Ids that aren't in the phone's own lists are passed
// over in silence, since no button leads to them.
test.each<[string, () => Promise<void>]>([
  ['Enter a title and keep each field within 200 characters.', () => client.requestMissing(' ', 'Ida Pell')],
  ['Enter a title and keep each field within 200 characters.', () => client.requestMissing('Fog', 'a'.repeat(201))],
  ['Choose a whole number of minutes from 0 to 60.', () => client.setAvailability(61)],
  ['Choose a whole number of minutes from 0 to 60.', () => client.setAvailability(2.5)],
  ['', () => client.request('not-listed')],
  ['', () => client.withdraw('of-another')],
])('"%s" and nothing is sent', async (message, act) => {
  await joined();
  await settle(act());
  expect(view().message).toBe(message);
  // The checks stand before the sending, so the room never hears of these wishes.
  expect(sent).toEqual([]);
});

test('a singer on hold is returned by the host alone', async () => {
  extras = { unavailableUntilMs: SINGER_ON_HOLD };
  await joined();
  await settle(client.setAvailability(0));
  expect(view().message).toBe('Ask the host to return you to the rotation.');
  expect(sent).toEqual([]);
});
