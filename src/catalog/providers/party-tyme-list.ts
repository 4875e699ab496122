/*
 * Fetches one public HTML page whose single table holds a whole catalog, and turns it into songs
 * that can be searched. The page is cut into rows by regular expressions, each row is parsed by
 * itself, and its cells become a song. Whatever doesn't fit throws `UnfitList`, so a caller gets
 * the complete list or nothing.
 */
import type { ProviderCatalogSong } from '../../domain/library/online-songs.ts';
import { isWholeText } from '../../shared/control-characters.ts';
import { type LoadedList, listed, namesAddress, UNKNOWN_FACTS, UnfitList } from './listed-song.ts';
import { elementsOf, readFragment, textIn } from './read-html.ts';
import { readCatalogText } from './read-service.ts';

const LARGEST_PAGE = 24 * 1024 * 1024;
/**
 * One row of headings and up to 60,000 songs.
 */
const MOST_ROWS = 60_001;
const LONGEST_ROW = 24_000;
const HEADINGS = [
  'New',
  'Date of Release',
  'HD Code',
  'SONG TITLE',
  'ARTIST',
  'GENRE',
  'LANG',
  'SONG KEY',
  'COVER TIME',
];

const partyTymePage = (origin: string): string => `${origin}/Party_Tyme_Pro_update.htm`;

/** Party Tyme's public page with all of its songs in one table. */
export async function loadPartyTymeList(origin: string): Promise<LoadedList> {
  const address = partyTymePage(origin);
  const html = await readCatalogText({ address, types: ['text/html'], largest: LARGEST_PAGE, signal: null });
  return parsePartyTymeList(html, address);
}

export function parsePartyTymeList(html: string, webUrl: string): LoadedList {
  const rows = rowsOf(html);
  const ids = new Set<string>();
  // The first row holds the headings, which are compared further down.
  const songs = rows.slice(1).map((row) => {
    const song = songOf(cellsOf(row, 'td'), webUrl);
    if (ids.has(song.id)) throw new UnfitList('A song stands there twice.');
    ids.add(song.id);
    return listed(song);
  });
  const [head = ''] = rows;
  if (cellsOf(head, 'th').join('\n') !== HEADINGS.join('\n')) throw new UnfitList('Other headings.');
  if (songs.length === 0) throw new UnfitList('An empty list.');
  return songs;
}

/** The page is too large to be read as a whole: one table, and each row by itself. */
function rowsOf(html: string): readonly string[] {
  // One opening and one closing tag make the count of 2 below, so a second or nested table is
  // refused. No row tag may stand before or behind the table either.
  const begin = html.search(/<table\b/i);
  const end = html.search(/<\/table\b/i);
  const isOneTable =
    begin >= 0 &&
    end > begin &&
    countOf(html, /<\/?table\b/gi) === 2 &&
    countOf(html.slice(0, begin) + html.slice(end), /<\/?tr\b/gi) === 0;
  if (!isOneTable) throw new UnfitList('Not the one table of songs.');
  const rows: string[] = [];
  // The `g` flag makes `edge` remember its place in `lastIndex`, which both `exec` calls in the
  // loop move on.
  const edge = /<(\/?)tr\b[^<>]*>/gi;
  edge.lastIndex = begin;
  for (let start = edge.exec(html); start && start.index < end; start = edge.exec(html)) {
    const close = edge.exec(html);
    const row = html.slice(start.index, edge.lastIndex);
    // Tags must alternate: `start` has no slash, `close` has one. Two openings in a row mean that
    // an end is missing.
    if (start[1] || !close?.[1] || row.length > LONGEST_ROW || rows.length === MOST_ROWS) {
      throw new UnfitList('A damaged row.');
    }
    rows.push(row);
  }
  return rows;
}

const countOf = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;

function cellsOf(row: string, kind: 'th' | 'td'): readonly string[] {
  // Without a table around it, the HTML parser would drop the row and cell tags.
  const node = readFragment(`<table>${row}</table>`);
  const cells = elementsOf(node, 'th', 'td');
  const hasForeign = elementsOf(node, 'script', 'style', 'template').length > 0;
  if (hasForeign || cells.some(({ tagName }) => (tagName === 'th') !== (kind === 'th'))) {
    throw new UnfitList('Something else than songs.');
  }
  // `\s` also matches a no-break space, so that one becomes a plain space.
  return cells.map((cell) => textIn(cell, '').replace(/\s+/g, ' ').trim());
}

function songOf(cells: readonly string[], webUrl: string): ProviderCatalogSong {
  const [, , id = '', title = '', artist = '', , language = '', , time = ''] = cells;
  const isWhole =
    cells.length === HEADINGS.length &&
    /^PH\d{3,9}$/.test(id) &&
    isWholeText(title, 512) &&
    isWholeText(artist, 512) &&
    isWholeText(language, 80) &&
    ![title, artist, language].some(namesAddress);
  if (!isWhole) throw new UnfitList('A damaged row.');
  // "3.45" gives 3 * 60 + 45 = 225 seconds. An empty or odd time, such as "3.75", leaves the
  // duration unknown and doesn't refuse the row.
  const [, minutes, seconds] = /^(\d{1,3})[:.]([0-5]\d)$/.exec(time) ?? [];
  const durationSeconds = minutes === undefined ? null : Number(minutes) * 60 + Number(seconds);
  return { ...UNKNOWN_FACTS, provider: 'partytyme', id, title, artist, language, durationSeconds, webUrl };
}
