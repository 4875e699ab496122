/*
 * Runs SharedCatalog against a local service that is started for each test, with a new temporary
 * folder for the saved answers. A test sets what the service replies on a route, asks through
 * `find` or the catalog itself, and then looks at the result, the requests that arrived or the
 * JSON on disk. Saving and late replies may go on after a call has returned, so the tests poll for
 * their effects. Opening a second catalog on the same file plays the next run, as connections and
 * cursor marks live in memory.
 */
import { createHash } from 'node:crypto';
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { json } from '../../../test/service/exchange.ts';
import { type Service, startService } from '../../../test/service/service.ts';
import type { CatalogProfile } from './catalog-profile.ts';
import { type SharedAccess, SharedCatalog } from './shared-catalog.ts';

const SONGS = '/v1/catalog/public/tracks';
/**
 * Has just the members that a song must have. The brand's code and name, the other dates and the
 * catalog number are optional, and tests add them where they matter.
 */
const SONG = { artist: 'Lo', title: 'Moon', brandSlug: 'karafun', youtubeId: 'moon_video1', uploadDate: null };

let folder: string;
let service: Service;
let everybody: CatalogProfile;
let catalog: SharedCatalog;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'shared-catalog-'));
  service = await startService({ names: [], port: 0 });
  // A null token selects the public routes, and the ending ".public" for the file of saved
  // answers.
  everybody = { origin: service.origin, token: null };
  catalog = open();
});
afterEach(async () => {
  // Closing aborts requests that are still running, so it comes before the service and the folder
  // go away.
  catalog.close();
  await service[Symbol.asyncDispose]();
  rmSync(folder, { recursive: true });
});

const file = () => join(folder, 'cache', 'queries.json');
const open = () => new SharedCatalog(file());
/**
 * Defaults are evaluated at each call, so a test that assigns `everybody` anew changes what later
 * calls use.
 */
const find = (query = 'moon', cursor: string | null = null, access: SharedAccess = everybody) =>
  catalog.search(access, query, null, cursor, true);
/**
 * Such a page has no metadata, so its last success is null and it counts as stale even when it has
 * just arrived.
 */
const found = (...items: readonly object[]) => json({ items, nextCursor: null });

test('a page has the songs of the service, and leads to the next one', async () => {
  // One second ago is well within the day that counts as fresh, hence `stale: false` below.
  const lastSuccess = Date.now() - 1000;
  service.answer(SONGS, ({ search }) =>
    json({
      items: [
        { ...SONG, brandCode: 'KFUN', catalogNumber: 'kv-7', publicationDate: '2024-02-29' },
        { ...SONG, catalogNumber: 'SF-7', brandCode: 'KFUN', brandSlug: '' },
      ],
      nextCursor: search.get('cursor') ? null : 'a_b',
      metadata: { revision: '7', lastSuccess, lastAttempt: null },
    }),
  );
  const first = await find(' moon ');
  expect(first).toMatchObject({ status: 'ready', source: 'shared', stale: false, lastSuccess, cachePersisted: true });
  // The first number comes back in capitals. The second song has an empty slug, so its brand falls
  // back to the code "KFUN" and its number isn't read. Upload and publication dates don't reach
  // the tracks.
  expect(first.tracks).toEqual([
    {
      ...{ id: 'moon_video1', youtubeId: 'moon_video1', artist: 'Lo', title: 'Moon' },
      ...{ brand: 'karafun', brandSlug: 'karafun', brandCode: 'KFUN', catalogNumber: 'KV-7' },
    },
    { id: 'moon_video1', youtubeId: 'moon_video1', artist: 'Lo', title: 'Moon', brand: 'KFUN', brandCode: 'KFUN' },
  ]);
  // The cursor given out is the connection's mark, "_" and "a_b". The catalog cuts the beginning
  // off again, so the service sees plain "a_b" in the second request below.
  expect(await find('moon', first.nextCursor)).toMatchObject({ status: 'ready', limited: false, nextCursor: null });
  // With a filter the text "Lo" isn't sent: `q` stays empty and the artist goes in a parameter of
  // its own.
  await catalog.search(everybody, 'Lo', { artist: 'Lo' }, null, true);
  expect(service.seen.map(({ search }) => search)).toEqual([
    'q=moon&limit=50',
    'q=moon&limit=50&cursor=a_b',
    'q=&limit=50&artist=Lo',
  ]);
  // This cursor doesn't begin with the connection's mark, so it is turned down without a request
  // to the service.
  expect((await find('moon', 'other_a_b')).status).toBe('invalid-request');
});

// The sizes lie just past the limits: 51 songs where 50 were asked for, and one byte more than the
// 1,048,576 that a reply may have.
test.each([
  ['an item without its upload date', found({ ...SONG, uploadDate: undefined })],
  ['an impossible day', found({ ...SONG, dateAdded: '2024-02-30' })],
  ['too many items', found(...Array(51).fill(SONG))],
  ['another type', { ...found(SONG), type: 'text/html' }],
  ['more than a page can be', { ...found(SONG), content: ' '.repeat(2 ** 20 + 1) }],
])('a reply with %s is refused', async (_, answer) => {
  service.answer(SONGS, answer);
  expect((await find()).status).toBe('invalid-response');
});

test('without a line the saved answer is there after a second, also in the next run', async () => {
  service.answer(SONGS, found(SONG));
  await find();
  // Not kept, so the last line of this test finds nothing saved for "guest".
  await catalog.search(everybody, 'guest', null, null, false);
  // A slow disk keeps nobody waiting.
  await expect.poll(() => existsSync(file().concat('.public'))).toBe(true);
  // The clock was wrong.
  const saved = JSON.parse(readFileSync(file().concat('.public'), 'utf8'));
  // Moves the saved time about eleven and a half days ahead. The page read later must still not
  // claim a time in the future.
  saved.entries[0].fetchedAt += 10 ** 9;
  writeFileSync(file().concat('.public'), JSON.stringify(saved));
  // A new catalog has nothing in memory, so the answer has to come from the file.
  catalog = open();

  service.trouble(SONGS, { answer: 'never' });
  const asked = performance.now();
  const page = await find();
  // The client gives up a silent service after ten seconds. Staying below nine shows that the
  // saved answer didn't wait for that.
  expect(performance.now() - asked).toBeLessThan(9000);
  expect(page).toMatchObject({ status: 'ready', source: 'offline-cache', stale: true, tracks: [{ title: 'Moon' }] });
  expect(page.fetchedAt).toBeLessThanOrEqual(Date.now());
  // A 503 counts as passing trouble, so the saved answer takes its place without the full second
  // of patience.
  service.trouble(SONGS, { answer: json({}, 503) });
  expect(await find()).toMatchObject({ status: 'ready', source: 'offline-cache' });
  expect((await find('guest')).status).toBe('unavailable');
});

// The scopes are spelled out here as text, not built by the code under test, so a change in their
// order or form fails the test. The public one begins with the word "public", a private one with
// the origin.
test.each([
  ['the public catalog', null, '.public', (origin: string) => `["public","${origin}"]`],
  ['a private profile', 'a'.repeat(32), '', (origin: string) => `["${origin}","${'a'.repeat(32)}"]`],
])('other programs can write and read the saved answers of %s', async (_, token, ending, scopeOf) => {
  const hash = (text: string) => createHash('sha256').update(text).digest('hex');
  const access = { origin: service.origin, token };
  const place = file() + ending;
  const age = { revision: '7', lastSuccess: 1, lastAttempt: null };
  const page = { ...age, items: [SONG], nextCursor: null };
  const summary = { ...age, recordCount: 7, searchableCount: 5 };
  const entries = [
    { key: hash('status'), kind: 'status', fetchedAt: 5, value: summary },
    {
      key: hash('{"q":"moon","artist":"","brand":"","cursor":null,"limit":50}'),
      kind: 'search',
      fetchedAt: 6,
      value: page,
    },
  ];
  // One key is no hash and one time is a fraction. The final comparison expects both entries gone
  // and the intact ones still there.
  const damaged = [
    { ...entries[0], key: 'status' },
    { ...entries[0], key: hash('soon'), fetchedAt: 0.5 },
  ];
  const content = { format: 1, scope: hash(scopeOf(service.origin)), entries };
  // The test writes the file before the catalog has saved anything, so it has to make the folder
  // itself.
  mkdirSync(join(folder, 'cache'));
  writeFileSync(place, JSON.stringify({ ...content, entries: [...damaged, ...entries] }));

  const routes = token ? '/v1/catalog' : '/v1/catalog/public';
  for (const route of ['tracks', 'status']) service.answer(`${routes}/${route}`, json({}, 503));
  expect(await find(' moon ', null, access)).toMatchObject({ source: 'offline-cache', fetchedAt: 6, revision: '7' });
  // The status names its source "cache", as the client does; for pages the catalog turns that into
  // "offline-cache".
  expect(await catalog.status(access, true)).toMatchObject({ source: 'cache', fetchedAt: 5, value: summary });

  service.answer(`${routes}/tracks`, json({ items: [SONG], nextCursor: null, metadata: age }));
  const { fetchedAt } = await catalog.search(access, '', { brand: 'karafun' }, null, true);
  const key = hash('{"q":"","artist":"","brand":"karafun","cursor":null,"limit":50}');
  // The age arrives under `metadata` but is saved beside the other members, the form that `page`
  // has.
  const added = { key, kind: 'search', fetchedAt, value: page };
  await expect
    .poll(() => JSON.parse(readFileSync(place, 'utf8')))
    .toEqual({ ...content, entries: [...entries, added] });
});

test('an answer that comes too late is kept for the next time', async () => {
  service.answer(SONGS, found(SONG));
  await find();
  service.answer(SONGS, found({ ...SONG, title: 'New Moon' }));
  // 1200 ms is more than the second that the client waits when it has a saved answer, so the old
  // title is shown first. The late reply is still saved, and serves once the connection is cut.
  service.trouble(SONGS, { lateMs: 1200, times: 1 });
  expect((await find()).tracks[0]?.title).toBe('Moon');
  await expect.poll(() => readFileSync(file().concat('.public'), 'utf8')).toContain('New Moon');
  service.trouble(SONGS, { answer: 'cut' });
  expect((await find()).tracks[0]?.title).toBe('New Moon');
});

test('a refusal empties what was saved, and ends what was still being asked', async () => {
  const held = Promise.withResolvers<void>();
  service.answer(SONGS, async ({ search }) => {
    if (search.get('q') === 'refused') return json({}, 403);
    if (search.get('q') === 'slow') await held.promise;
    return found(SONG);
  });
  await find();
  const slow = find('slow');
  // Two requests seen means that "slow" has reached the service before the refusal. Otherwise it
  // might begin afterwards and count as a new attempt.
  await expect.poll(() => service.seen.length).toBe(2);
  expect((await find('refused')).status).toBe('forbidden');
  held.resolve();
  // The service did answer this one with a song, but the client counted a refusal since it was
  // asked, and that outweighs the reply.
  expect((await slow).status).toBe('forbidden');
  service.trouble(SONGS, { answer: json({}, 503) });
  // The refusal cleared the saved answers, so nothing can stand in for the 503.
  expect((await find()).status).toBe('unavailable');
  service.trouble(SONGS, null);
  expect((await find()).status).toBe('ready');
});

/**
 * Port 443 usually needs root on Unix. Where `getuid` doesn't exist, as on Windows, this is false
 * and the test is skipped.
 */
const canServeUsualPort = process.getuid?.() === 0;

test.skipIf(!canServeUsualPort)(
  'a private profile is read anew each time, and only when it is the host’s alone',
  async () => {
    // Profiles name no port.
    await service[Symbol.asyncDispose]();
    service = await startService({ names: [], port: 443 });
    service.answer('/v1/catalog/tracks', ({ bearer }) => json({ items: [SONG], nextCursor: bearer?.slice(0, 1) }));
    const profile = join(folder, 'profile.json');
    const write = (change: object) =>
      writeFileSync(profile, JSON.stringify({ baseUrl: `${service.origin}/`, token: 'a'.repeat(32), ...change }));
    const status = async (cursor: string | null = null) => (await find('moon', cursor, profile)).status;

    expect(await status()).toBe('configuration-error');
    write({});
    expect(await status()).toBe('configuration-error');
    // The file as first written is refused until its mode is 0600. Later writes keep that mode,
    // because the file exists already.
    chmodSync(profile, 0o600);
    const { nextCursor = null } = await find('moon', null, profile);
    expect(await status(nextCursor)).toBe('ready');
    write({ token: 'b'.repeat(32) });
    // Another token makes another connection with a new mark, so the cursor from before no longer
    // fits.
    expect(await status(nextCursor)).toBe('invalid-request');

    const held = Promise.withResolvers<void>();
    service.answer('/v1/catalog/tracks', () => held.promise.then(() => found(SONG)));
    const before = status();
    // The third request is the held one: two pages were fetched above, and the refused cursor sent
    // nothing.
    await expect.poll(() => service.seen.length).toBe(3);
    service.answer(SONGS, found(SONG));
    everybody = { origin: service.origin, token: null };
    expect((await find()).status).toBe('ready');
    held.resolve();
    // The public catalog was connected meanwhile, so the reply for the earlier profile is dropped
    // although it arrived whole.
    expect(await before).toBe('unavailable');
    for (const change of [
      { more: 1 },
      { token: 'short' },
      { baseUrl: `${service.origin}:8443` },
      { baseUrl: 'http://a' },
    ]) {
      write(change);
      expect(await status()).toBe('configuration-error');
    }
  },
);

test('the status of a profile that is only tried leaves the one in use alone', async () => {
  const summary = { revision: null, lastSuccess: null, lastAttempt: 1, recordCount: 7, searchableCount: 5 };
  service.answer('/v1/catalog/public/status', json(summary));
  service.answer(SONGS, json({ items: [SONG], nextCursor: 'next' }));
  const { nextCursor = null } = await find();
  // `false` asks through a client of its own, with a separate ".status" file. The current
  // connection and its mark stay, which is why the cursor still works below. With no last success,
  // the answer is stale.
  expect(await catalog.status(everybody, false)).toMatchObject({ status: 'ready', stale: true, value: summary });
  expect(await catalog.status(join(folder, 'none.json'), false)).toEqual({ status: 'configuration-error' });
  expect((await find('moon', nextCursor)).status).toBe('ready');
  await expect.poll(() => existsSync(file().concat('.public.status'))).toBe(true);
});
