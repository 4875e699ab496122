/*
 * Checks the online searches through the whole host page: paging, browsing, changed settings, a
 * cut line and an ended session. Each test loads the start state, types words and then waits for
 * texts in the status line, where the number of rows shows which searches have contributed. One
 * page serves all tests, one after the other.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenHostPage, openHostPage } from '../../../../../test/host-page/open-host-page.ts';

const START = {
  show: 'small',
  settings: { providerCatalogEnabled: true, showUnavailableSources: true },
  width: 1440,
  height: 900,
} as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
afterAll(() => host?.close());

/**
 * Returns once the words are typed, not once the answers are there: callers must wait with `say`.
 */
async function search(words: string) {
  await host.load(START);
  await host.page.type('input[type=search]', words);
}
/**
 * Passed as text, since `cutLine` exists in the page and not in this module.
 */
const cutLine = (isCut: boolean) => host.page.evaluate(`cutLine(${isCut})`);
/**
 * Waits until the text appears and fails by timeout, so it suits counts that are reached step by
 * step.
 */
const say = (text: string) => host.page.waitForSelector(`main [role=status] ::-p-text(${text})`);
const press = (text: string) => host.page.locator(`main button ::-p-text(${text})`).click();

test('the catalog is searched with the library, page by page, then for an artist and for a brand', async () => {
  const { page } = host;
  await search('umbrella');
  // One of the library, 50 of the catalog and one of each service but KaraFun, which is searched with its account.
  await say('54 results');
  // The first page gave 54 rows, and the next adds 50 of the catalog: 104.
  await press('More Karaoke Nerds Results');
  await say('104 results');
  // What was found is still there for who comes back.
  await page.locator('nav ::-p-text(Singers)').click();
  await page.locator('nav ::-p-text(Library)').click();
  await say('104 results');

  await page.locator('[aria-label="Browse songs by The Unhurried Postmen"]').click();
  await say('Artist · The Unhurried Postmen');
  await say('52 results');
  await page.locator('[aria-label="Browse songs from Sing Parlour"]').click();
  await say('Brand · Sing Parlour');
  await say('12 results');
  await page.type('input[type=search]', 'fog');
  await say('4 results');
  // No service can be asked for a brand: its songs that were found stay.
  await page.locator('[aria-label="Browse songs from Sunfly"]').click();
  await say('1 result');
});

test('songs stay while the same is asked anew; those that may not be sung go at once', async () => {
  const { page } = host;
  await search('umbrella');
  await say('54 results');
  // The observer must be in place before the settings are saved, or the first change would be
  // missed. The set keeps each text once, in the order in which it first appeared.
  await page.evaluate(() => {
    const told = new Set<string | null | undefined>();
    const status = document.querySelector('main [role=status]');
    const note = () => told.add(status?.textContent);
    if (status) new MutationObserver(note).observe(status, { subtree: true, childList: true, characterData: true });
    Object.assign(globalThis, { told });
    return qmr.saveSettings({ songBlacklist: [{ artist: 'The Unhurried Postmen', title: 'Umbrella 3' }] });
  });
  const told = () => page.evaluate(() => [...(globalThis as unknown as { told: Set<string> }).told]);
  // The blacklisted song goes first, 54 to 53, while the search still rests before asking anew;
  // then the spinner's text joins the count without a space. Any other number in between, as from
  // rows that vanish and return, would add an entry and fail.
  await expect.poll(told).toEqual(['53 results', '53 resultsSearching…']);
  await page.waitForFunction(() => !document.body.textContent.includes('Searching…'));
  await say('53 results');
});

test('videos on YouTube are found too, unless the host wants none', async () => {
  await search('harbour');
  // And one of each service.
  await say('4 results');
  await host.page.waitForSelector('main ::-p-text(Harbour Lights)');
  await host.page.evaluate(() => qmr.saveSettings({ youtubeSearchEnabled: false }));
  // Once the search is no longer enabled its answer isn't handed out, so the one video goes and
  // the three songs of the services stay.
  await say('3 results');
});

test('the library is searched also without a line, and the host reads what is missing', async () => {
  await search('fo');
  // Cut after "fo" and before the last letter, so that "fog" is a new question asked without a
  // line.
  await cutLine(true);
  await host.page.type('input[type=search]', 'g');
  await say('Karaoke Nerds unavailable');
  await say('YouTube unavailable');
  await say('4 results');
  await cutLine(false);
  await host.page.select('[aria-label="Filter songs"]', 'unrated');
  await say('1 result');
});

test('the host reads why the songs of an account are missing', async () => {
  await search('fog');
  await host.page.evaluate('endKaraFunSession()');
  await say('KaraFun sign-in expired');
});
