/*
 * Tries the provider catalogs against a local service that plays both the Sunfly store and
 * Stingray. One service runs for the whole file, while each test gets a new trial and new
 * catalogs, so settings, policy and found pages don't carry over. A test first sets what the
 * service answers, then searches, and checks the songs, the status or whether a page still opens.
 */
import { chmodSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { json } from '../../../test/service/exchange.ts';
import { type Service, startService } from '../../../test/service/service.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import { createProviderCatalogs, type ProviderCatalogs } from './provider-catalogs.ts';

/** So long a search waits for a service. A busy computer may need more to start a thread, so it waits on unless this is tested. */
const PATIENCE_MS = 5000;
/**
 * Hoisted, because `vi.mock` is moved above the ordinary declarations and its factory could not
 * otherwise reach this object.
 */
const patience = vi.hoisted(() => ({ isEndless: true }));
vi.mock(import('node:timers/promises'), async (original) => {
  const timers = await original();
  // Just the wait of exactly 5000 ms is replaced, by a promise that never settles; other waits run
  // as usual. `PATIENCE_MS` is read when a wait begins, by which time it has its value.
  const wait: typeof timers.setTimeout = (ms, ...given) =>
    patience.isEndless && ms === PATIENCE_MS ? new Promise(() => {}) : timers.setTimeout(ms, ...given);
  return { ...timers, setTimeout: wait };
});

/**
 * A product that passes for a karaoke song unless `change` spoils it. With id 1 the SKU becomes
 * `SF0011`, which the detail page in the first test repeats. The name is escaped as HTML on
 * purpose, to show that titles are decoded.
 */
const product = (id: number, change: object = {}) => ({
  id,
  type: 'variable',
  categories: [{ slug: 'songs' }, { slug: 'karaoke' }],
  grouped_products: [],
  parent: 0,
  sku: `SF00${id}1`,
  name: 'Fog &amp; Rain',
  permalink: `${service.origin}/karaoke/songs/fog-${id}/`,
  ...change,
});

let service: Service;
let trial: RunningTrial;
let catalogs: ProviderCatalogs;

beforeAll(async () => {
  service = await startService({ names: [], port: 0 });
});
afterAll(() => service[Symbol.asyncDispose]());

beforeEach(() => {
  patience.isEndless = true;
  trial = runningTrial();
  const { parts, services } = trial;
  const { origin } = service;
  parts.deployment = {
    karaFun: null,
    partyTyme: null,
    partyTymeCatalogOrigin: null,
    sunfly: { storeOrigin: origin, apiOrigin: origin },
    stingrayOrigin: origin,
  } as unknown as typeof parts.deployment;
  catalogs = createProviderCatalogs(trial.running, services);
});
afterEach(async () => {
  await catalogs.shutdown();
  trial.close();
});

/**
 * Expects exactly the two providers that the usual deployment knows, in this order, and hands
 * their results back by name. A test that adds a provider has to call `catalogs.search` itself.
 */
const search = async (query: string) => {
  const results = await catalogs.search(query);
  expect(results.map(({ provider }) => provider)).toEqual(['sunfly', 'stingray']);
  return Object.fromEntries(results.map((result) => [result.provider, result]));
};
const profile = (content: object, mode = 0o600) => {
  const path = join(trial.running.profileFolder, 'stingray.json');
  writeFileSync(path, JSON.stringify(content));
  // The mode is set separately because writing to a file that exists leaves its mode alone, and
  // one test writes this file twice with different modes.
  chmodSync(path, mode);
  const { settings } = trial.running;
  const providerCatalogProfiles = { ...settings.providerCatalogProfiles, stingray: path };
  trial.running.writeSettings({ ...settings, providerCatalogProfiles });
};
const DEVELOPER = { apiKey: 'a-secret', deviceId: 'host', languageCode: 'en', countryCode: 'CA' };

test('the store’s songs come with what their own pages say; its other things don’t', async () => {
  const detail = {
    '@type': ['Product', 'MusicRecording'],
    sku: 'SF0011',
    name: 'Fog &amp; Rain',
    url: `${service.origin}/karaoke/songs/fog-1/`,
    byArtist: [{ name: 'Ana' }, { name: 'Bo' }],
    duration: 'PT3M45S',
    inLanguage: 'English',
  };
  // Products 2 and 3 drop out, one for its type and one for its SKU. Product 4 stays, but no
  // detail page is set up for it, so its artist is null and the message speaks of unverified
  // details. For product 1, `PT3M45S` gives 3 × 60 + 45 = 225 seconds.
  const products = [product(1), product(2, { type: 'simple' }), product(3, { sku: 'XY1' }), product(4)];
  service.answer('/wp-json/wc/store/v1/products', json(products));
  const content = `<script type="application/LD+json">{"@graph": [${JSON.stringify(detail)}]}</script>`;
  service.answer('/karaoke/songs/fog-1/', { status: 200, type: 'text/html', content });
  const { sunfly } = await search('fog');
  expect(sunfly?.message).toMatch(/Some artist details could not be verified\.$/);
  expect(sunfly?.songs).toMatchObject([
    { id: 'store:1', title: 'Fog & Rain', artist: 'Ana & Bo', durationSeconds: 225, language: 'English' },
    { id: 'store:4', artist: null },
  ]);

  expect(catalogs.pageOf('sunfly', 'store:1')).toBe(`${service.origin}/karaoke/songs/fog-1/`);
  // The page is withdrawn without a new search, as the blacklist belongs to the conditions under
  // which the songs were found.
  trial.running.writeSettings({ ...trial.running.settings, artistBlacklist: ['Ana & Bo'] });
  expect(catalogs.pageOf('sunfly', 'store:1')).toBeNull();
  expect((await search('fog')).sunfly?.songs).toMatchObject([{ id: 'store:4' }]);
  // One character is too short, yet even this refused search withdraws the pages of the one
  // before.
  await catalogs.search('x');
  expect(catalogs.pageOf('sunfly', 'store:4')).toBeNull();
});

test('Party Tyme’s list needs no account there, and Sunfly’s store no interface for developers', async () => {
  const { origin } = service;
  Object.assign(trial.running.deployment, {
    partyTymeCatalogOrigin: origin,
    sunfly: { storeOrigin: origin, apiOrigin: null },
  });
  const { settings } = trial.running;
  // Without `apiOrigin` Sunfly takes no profile, so this saved path is passed over and the public
  // store is searched. The path needn't exist.
  const providerCatalogProfiles = { ...settings.providerCatalogProfiles, sunfly: '/home/ana/sunfly.key' };
  trial.running.writeSettings({ ...settings, providerCatalogProfiles });
  service.answer('/wp-json/wc/store/v1/products', json([product(5)]));
  const found = await catalogs.search('fog');
  expect(found.map(({ provider }) => provider)).toEqual(['partytyme', 'sunfly', 'stingray']);
  expect(found[1]?.songs).toMatchObject([{ id: 'store:5' }]);
  expect((await catalogs.status()).map(({ takesProfile }) => takesProfile)).toEqual([false, false, true]);
});

test('Stingray is searched with the host’s own profile, which nobody else may read, and tells nobody its secrets', async () => {
  // Readable by group and others, the profile counts as none; the same content with mode 0600 is
  // accepted.
  profile(DEVELOPER, 0o644);
  expect((await search('fog')).stingray?.status).toBe('not-configured');
  profile(DEVELOPER);
  service.answer('/v1/login-device', json({ token: 'for-now', duration_ms: 1000 }));
  service.answer('/v1/search-songs', json({ songs: [{ id: 's1', title: 'Fog', duration_sec: 200 }] }));
  expect((await search('fog')).stingray?.songs).toMatchObject([{ id: 's1', artist: null, durationSeconds: 200 }]);
  expect(service.seen.at(-1)?.headers).toMatchObject({ 'x-api-key': 'a-secret', authorization: 'Bearer for-now' });
  // A title that repeats the API key spoils the whole answer, so no song of it is shown.
  service.answer('/v1/search-songs', json({ songs: [{ id: 's1', title: 'Fog a-secret' }] }));
  expect((await search('fog')).stingray).toMatchObject({ status: 'invalid-response', songs: [] });
});

test('two that search at once both find their songs, and only the pages of the later search open', async () => {
  service.answer('/wp-json/wc/store/v1/products', json([product(1)]));
  // The second search starts before the first is done. The earlier one still gets its songs, but
  // without addresses, so its list can't offer pages that `pageOf` no longer knows.
  const [earlier, later] = await Promise.all([search('fog'), search('rain')]);
  expect(earlier.sunfly?.songs).toMatchObject([{ id: 'store:1', webUrl: null }]);
  expect(later.sunfly?.songs).toMatchObject([{ id: 'store:1', webUrl: expect.any(String) }]);
  expect(catalogs.pageOf('sunfly', 'store:1')).not.toBeNull();
});

test('a show with songs of its own choice, and a change while it is searched, show nothing', async () => {
  // The delay leaves time to change the policy while the answer is on its way. The search has
  // noted its conditions before `perform` runs, so it finds them changed at the end.
  service.trouble('/wp-json', { lateMs: 200 });
  const overtaken = search('rain');
  trial.running.perform({ type: 'setPolicy', policy: { ...trial.running.state.policy, ageRestricted: true } }, 'host');
  expect((await overtaken).sunfly?.message).toBe('The search or show configuration changed. Search again.');
  service.trouble('/wp-json', null);
  // Now the policy stands before the search begins, so the refusal names the policy instead of a
  // change.
  expect((await search('rain')).sunfly?.message).toMatch(/^Service catalog results are hidden/);
});

test('a service that says nothing holds up the others for five seconds', async () => {
  // Here the five seconds really run, and the silent store ends as timed out while Stingray's song
  // still arrives.
  patience.isEndless = false;
  profile(DEVELOPER);
  service.answer('/v1/login-device', json({ token: 'for-now', duration_ms: 1000 }));
  service.answer('/v1/search-songs', json({ songs: [{ id: 's1', title: 'Snow' }] }));
  service.answer('/wp-json/wc/store/v1/products', json([]));
  service.trouble('/wp-json', { answer: 'never' });
  const { sunfly, stingray } = await search('snow');
  expect(sunfly?.status).toBe('timed-out');
  expect(stingray?.songs).toHaveLength(1);
});
