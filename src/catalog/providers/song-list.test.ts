/*
 * Checks the parsers of the three lists on small samples, then one `SongList` against a local
 * service. The parser tests cover what is read and what makes a whole list be refused. The last
 * test moves a fake clock through failure, loading, ageing and refusal, and its steps build on
 * each other, so their order matters.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type Service, startService } from '../../../test/service/service.ts';
import { parseKaraFunList } from './karafun-list.ts';
import { parsePartyTymeList } from './party-tyme-list.ts';
import { SongList } from './song-list.ts';
import { parseChanges } from './sunfly-list.ts';

/** A search waits for its list for as long as it takes: a busy computer needs more than the usual time to start a thread. */
vi.mock(import('node:timers/promises'), async (original) => ({
  ...(await original()),
  // Never settles, so the "timed-out" side of `soonEnough` can't win the race against a slow load.
  setTimeout: () => new Promise(() => {}),
}));

const CSV_HEAD = 'Id;Title;Artist;Year;Duo;Explicit;Date Added;Styles;Languages';
/**
 * Covers a separator and doubled quotes within a quoted field, an empty line, and fields left
 * empty.
 */
const CSV = [
  CSV_HEAD,
  '7;"Fog; or ""Mist""";Céline Dupont;1999;1;0;2026-01-01;Pop;English',
  '',
  '42;Umbrellas;The Lanterns;2001;;1;;;French',
].join('\r\n');
const cells = (kind: 'th' | 'td', texts: readonly string[]) =>
  `<tr>${texts.map((text) => `<${kind}>${text}</${kind}>`).join('')}</tr>`;
const HEAD = ['New', 'Date of Release', 'HD Code', 'SONG TITLE', 'ARTIST', 'GENRE', 'LANG', 'SONG KEY', 'COVER TIME'];
/**
 * Covers markup within a cell, entities, a no-break space, and a time that is there once and
 * missing once.
 */
const ROWS = [
  ['', '', 'PH001', 'Foggy <b>Night</b>', 'Umbrellas', '', 'English', '', '3.45'],
  ['', '', 'PH002', 'Umbrellas &amp; Fog', 'The&nbsp;Lanterns', '', 'English', '', ''],
];
/**
 * Upper-case tags and an attribute show that the table is found however its tag is written.
 */
const table = (rows: readonly (readonly string[])[], head = HEAD) =>
  `<p>All songs</p><TABLE border=1>${cells('th', head)}${rows.map((row) => cells('td', row)).join('\n')}</TABLE>`;

test('the lists are read as they are written', () => {
  expect(parseKaraFunList(`\ufeff${CSV}`).map(({ song }) => song)).toMatchObject([
    { id: '7', title: 'Fog; or "Mist"', artist: 'Céline Dupont', isDuet: true, explicit: false, language: 'English' },
    { id: '42', explicit: true },
  ]);
  // "3.45" is 3 * 60 + 45 = 225 seconds; the empty time of the second row becomes null.
  expect(parsePartyTymeList(table(ROWS), 'https://site/page').map(({ song }) => song)).toMatchObject([
    { id: 'PH001', title: 'Foggy Night', durationSeconds: 225, webUrl: 'https://site/page' },
    { id: 'PH002', title: 'Umbrellas & Fog', artist: 'The Lanterns', durationSeconds: null },
  ]);
  const change = { id: 5, deleted: false, updatedAt: '2026-02-28T01:02:03.5Z', title: 'Fog', artist: 'Ana' };
  const page = { result: { items: [change], nextCursor: '2026-02-28T01:02:03Z', hasMore: false } };
  expect(parseChanges(page)).toMatchObject({ changes: [{ song: { id: '5', title: 'Fog' } }], hasMore: false });
});

/**
 * The default only satisfies the type, as `ROWS` isn't empty.
 */
const [first = []] = ROWS;
// Each case changes one thing in a sample that is otherwise accepted, so the failure comes from
// that change.
test.each<readonly [string, () => unknown]>([
  ['another heading', () => parseKaraFunList(CSV.replace('Duo', 'duo'))],
  ['a song twice', () => parseKaraFunList(CSV.replace('42;', '7;'))],
  ['a letter behind a quote', () => parseKaraFunList(CSV.replace('"""', '"""x'))],
  ['no song', () => parseKaraFunList(`${CSV_HEAD}\n`)],
  ['a second table', () => parsePartyTymeList(table(ROWS) + table(ROWS), '')],
  ['a row outside', () => parsePartyTymeList(`${table(ROWS)}<tr></tr>`, '')],
  ['a row without an end', () => parsePartyTymeList(table(ROWS).replace('</tr>', ''), '')],
  ['an address as a title', () => parsePartyTymeList(table([first.with(3, 'https://x')]), '')],
  ['a script', () => parsePartyTymeList(table([first.with(0, '<script>1</script>')]), '')],
  [
    'a day that never was',
    () => parseChanges({ result: { items: [], nextCursor: '2026-02-30T00:00:00Z', hasMore: false } }),
  ],
])('a list with %s is refused as a whole', (_, parse) => {
  expect(parse).toThrow();
});

let service: Service;
beforeAll(async () => {
  service = await startService({ names: [], port: 0, isPlain: true });
  const link = `/cl/1/${'a'.repeat(32)}/`;
  // Two links speak of CSV, but only the second leads to the answer set up below. Its words are
  // split by a tag, so the text must be gathered from within the link.
  service.answer('/karaoke-song-list.html', {
    status: 200,
    type: 'text/html',
    content: `<a href="/elsewhere.csv">CSV</a><a href="${link}">as <i>CSV</i></a>`,
  });
  service.answer(link, { status: 200, type: 'text/csv', content: CSV });
});
afterAll(() => service[Symbol.asyncDispose]());

test('a list is loaded once a day, and yesterday’s answers when the service is in trouble', async () => {
  // Only these two clocks are faked; the timers that the network and the thread need keep running.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  const list = new SongList({ list: 'karafun', origin: service.origin }, 60_000);
  const titles = async (query: string, id: string | null = null) => {
    const found = await list.search(query, id, 50);
    return found.status === 'ok' ? [found.isOld, ...found.songs.map(({ title }) => title)] : found.status;
  };
  service.trouble('/karaoke', { answer: { status: 429, type: '', content: '' }, times: 1 });
  expect(await titles('fog')).toBe('rate-limited');
  // Asked within the minute after the failure, the list repeats the remembered trouble. The
  // service still has seen one request.
  expect(await titles('fog')).toBe('rate-limited');
  expect(service.seen).toHaveLength(1);

  // With the network comes the right time.
  vi.setSystemTime(Date.now() - 2 * 60 * 60_000);
  // The wait is counted by `performance`, so setting the day's clock back two hours doesn't
  // lengthen it. After exactly 60,000 ms a new try is allowed.
  vi.advanceTimersByTime(60_000);
  expect(await titles('celine FOG')).toEqual([false, 'Fog; or "Mist"']);
  expect(await titles('', '42')).toEqual([false, 'Umbrellas']);
  // Song 42 has an empty duet field and is left out, not reported as false.
  expect(await list.duets(['7', '42'], new AbortController().signal)).toEqual({ 7: true });
  // The refused request, then the page and the CSV file; the later searches asked for nothing.
  expect(service.seen).toHaveLength(3);

  // At exactly 24 hours the list counts as old and is loaded anew. That load is cut off, so the
  // earlier list answers with `isOld` true.
  vi.advanceTimersByTime(24 * 60 * 60_000);
  service.trouble('/karaoke', { answer: 'cut' });
  expect(await titles('fog')).toEqual([true, 'Fog; or "Mist"']);
  // Passes the pause after the cut load; otherwise the next search would repeat that trouble
  // without asking.
  vi.advanceTimersByTime(60_000);
  service.trouble('/karaoke', { answer: { status: 403, type: '', content: '' } });
  // A refusal of access hides the held list as well, unlike other troubles.
  expect(await titles('fog')).toBe('unauthorized');
  vi.useRealTimers();
  await list.close();
});
