/*
 * Turns the raw answer of ffprobe, which is taken as unknown, into typed facts about a song's
 * file. One reader gathers duration, tempo, key, catalog number and release date, and leaves out
 * the property for whatever fails its check. The other reads the catalog tag alone and keeps apart
 * a file that has none and an answer that can't tell. Both match tag names without regard to case.
 */
import type { LibraryMediaDetails } from '../../bridges/library.ts';
import { libraryBpm, libraryDate, libraryMusicalKey } from '../../domain/library/track-facts.ts';
import { hasControlCharacters } from '../../shared/control-characters.ts';
import { isRecord } from '../../shared/record.ts';

const MAX_SECONDS = 86_400;
const MAX_CATALOG_NUMBER = 100;

/** The details in what ffprobe told of a file. What can't be used is left out. */
export function readContainerMetadata(probed: unknown): LibraryMediaDetails {
  const format = isRecord(probed) ? probed.format : null;
  if (!isRecord(format)) return {};
  const tags = new Map(
    Object.entries(isRecord(format.tags) ? format.tags : {}).map(([name, value]) => [name.toLowerCase(), value]),
  );
  // The first name that is present decides, even if its value turns out unusable: with 'bpm' and
  // 'tempo' both there, 'tempo' isn't looked at. Dates go on to the next name instead.
  const first = (...names: readonly string[]) => tags.get(names.find((name) => tags.has(name)) ?? '');

  const durationSeconds = containerSeconds(format.duration);
  const bpm = libraryBpm(first('bpm', 'tbpm', 'tempo'));
  const musicalKey = libraryMusicalKey(first('initialkey', 'tkey', 'key'));
  const djCatalogNumber = catalogNumber(tags.get('catalognumber'));
  const releaseDate = ['release_date', 'releasedate', 'tdrl', 'date']
    .map((name) => libraryDate(tags.get(name)))
    .find((date) => date !== null);
  return {
    ...(durationSeconds !== null && { durationSeconds }),
    ...(bpm !== null && { bpm }),
    ...(musicalKey !== null && { musicalKey }),
    ...(djCatalogNumber !== null && { djCatalogNumber }),
    ...(releaseDate !== undefined && { releaseDate }),
  };
}

function containerSeconds(duration: unknown): number | null {
  // Only plain decimal text passes: '215.04' does, while 'N/A', '-1' and '1e3' don't.
  if (typeof duration !== 'string' || !/^\d+(?:\.\d+)?$/.test(duration)) return null;
  const seconds = Number(duration);
  return seconds > 0 && seconds <= MAX_SECONDS ? seconds : null;
}

function catalogNumber(tag: unknown): string | null {
  // The length counts before trimming, so blanks around the number use up the limit, too.
  if (typeof tag !== 'string' || tag.length > MAX_CATALOG_NUMBER || hasControlCharacters(tag)) return null;
  return tag.trim() || null;
}

/** The catalog number as it is stored; null: the file has none. Undefined: what was told doesn't say. */
export function readCatalogTag(probed: unknown): string | null | undefined {
  const format = isRecord(probed) ? probed.format : null;
  if (!isRecord(format)) return undefined;
  if (format.tags === undefined) return null;
  if (!isRecord(format.tags)) return undefined;
  // Names that differ only in case are separate entries here, so one file can bring several
  // values.
  const [tag, ...copies] = Object.entries(format.tags)
    .filter(([name]) => name.toLowerCase() === 'catalognumber')
    .map(([, value]) => value);
  if (tag === undefined) return null;
  // The value is given untrimmed. Blank text, or copies that disagree, such as 'A1' beside 'A2',
  // leave the question open.
  return typeof tag === 'string' && tag.trim() !== '' && copies.every((copy) => copy === tag) ? tag : undefined;
}
