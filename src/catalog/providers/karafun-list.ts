/*
 * Finds the link to the song table on a web page, loads the table and reads it row by row into
 * songs. The reading is strict on purpose of completeness: other headings, a damaged or repeated
 * row or an empty table fail the whole list with `UnfitList`, so a caller never gets part of one.
 * The rows come from a generator, so a fault stops the work where it is found.
 */
import type { ProviderCatalogSong } from '../../domain/library/online-songs.ts';
import { isWholeText } from '../../shared/control-characters.ts';
import { type LoadedList, listed, UNKNOWN_FACTS, UnfitList } from './listed-song.ts';
import { attributeOf, elementsOf, readPage, textIn } from './read-html.ts';
import { readCatalogText } from './read-service.ts';

const LARGEST_PAGE = 512 * 1024;
const LARGEST_LIST = 24 * 1024 * 1024;
const MOST_SONGS = 120_000;
const LONGEST_CELL = 4096;
const HEADINGS = ['Id', 'Title', 'Artist', 'Year', 'Duo', 'Explicit', 'Date Added', 'Styles', 'Languages'];

/** The public list of KaraFun's songs: a table that a page of the website links to. */
export async function loadKaraFunList(origin: string): Promise<LoadedList> {
  const page = `${origin}/karaoke-song-list.html`;
  const html = await readCatalogText({ address: page, types: ['text/html'], largest: LARGEST_PAGE, signal: null });
  const table = await readCatalogText({
    address: tableAddress(html, page),
    types: ['text/csv', 'text/plain'],
    largest: LARGEST_LIST,
    signal: null,
  });
  return parseKaraFunList(table);
}

function tableAddress(html: string, page: string): string {
  const { origin } = new URL(page);
  // A link counts when its text has the word "CSV" and it leads to the expected kind of path on
  // the same origin, with no query or fragment.
  const addresses = elementsOf(readPage(html), 'a')
    .filter((link) => /\bcsv\b/i.test(textIn(link, ' ')))
    .map((link) => URL.parse(attributeOf(link, 'href') ?? '', page))
    .filter((url) => url?.origin === origin && /^\/cl\/\d+\/[\da-f]{32}\/$/.test(url.pathname))
    .filter((url) => url?.search === '' && url.hash === '')
    .map((url) => url?.href);
  // The set merges links to the same place, so a repeated link is fine. None at all or two
  // different ones fail, as there is no telling which to take.
  const [address, another] = new Set(addresses);
  if (address === undefined || another !== undefined) throw new UnfitList('The list of songs has another place.');
  return address;
}

export function parseKaraFunList(table: string): LoadedList {
  const ids = new Set<string>();
  const songs: ReturnType<typeof listed>[] = [];
  let hasHead = false;
  // A byte order mark would cling to the first heading, which then wouldn't equal "Id".
  for (const cells of rowsOf(table.replace(/^\ufeff/, ''))) {
    // An empty line arrives as one empty cell.
    if (cells.length === 1 && cells[0] === '') continue;
    if (!hasHead) {
      // Cells are read by position later, so a missing, added or swapped column has to fail here.
      if (cells.join('\n') !== HEADINGS.join('\n')) throw new UnfitList('Other headings.');
      hasHead = true;
      continue;
    }
    const song = songOf(cells);
    // The size is compared before the song is added, so exactly 120,000 songs still pass.
    if (!song || ids.has(song.id) || ids.size === MOST_SONGS) throw new UnfitList('A damaged row.');
    ids.add(song.id);
    songs.push(listed(song));
  }
  if (songs.length === 0) throw new UnfitList('An empty list.');
  return songs;
}

function songOf(cells: readonly string[]): ProviderCatalogSong | null {
  // The gaps skip Year, Date Added and Styles; the places must follow `HEADINGS`.
  const [id = '', title = '', artist = '', , duo, explicit = '', , , language = ''] = cells;
  const isWhole =
    cells.length === HEADINGS.length &&
    /^\d{1,12}$/.test(id) &&
    isWholeText(title, 500) &&
    isWholeText(artist, 500) &&
    isWholeText(language, 200) &&
    (explicit === '0' || explicit === '1');
  if (!isWhole) return null;
  // Another value in Duo leaves `isDuet` out as unknown, whereas `explicit` must be 0 or 1 for the
  // row to count.
  const isDuet = duo === '1' || duo === '0' ? { isDuet: duo === '1' } : {};
  return { ...UNKNOWN_FACTS, provider: 'karafun', id, title, artist, language, explicit: explicit === '1', ...isDuet };
}

/** Cells between semicolons; what stands in quotes may hold these and line ends, and two quotes for one. */
function* rowsOf(table: string): Generator<readonly string[]> {
  // The `y` flag matches only at `lastIndex`, which carries the position from cell to cell.
  // `"a;""b"""` is one cell and gives `a;"b"`.
  const cell = /(?:"((?:[^"]|"")*)"|([^";\r\n]*))(;|\r\n|\n|\r|$)/y;
  let row: string[] = [];
  while (cell.lastIndex < table.length) {
    const [whole, quoted, plain = '', end = ''] = cell.exec(table) ?? [];
    if (whole === undefined) throw new UnfitList('A quote in the wrong place.');
    const text = quoted?.replaceAll('""', '"') ?? plain;
    row.push(text);
    if (text.length > LONGEST_CELL || row.length > HEADINGS.length) throw new UnfitList('A row without an end.');
    if (end === ';' && cell.lastIndex < table.length) continue;
    // A semicolon at the very end has an empty cell after it that the loop won't reach: "1;2;"
    // gives "1", "2" and "".
    if (end === ';') row.push('');
    yield row;
    row = [];
  }
}
