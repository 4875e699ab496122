/*
 * Drops older editions of a recording from a list of rows when a newer one that can be played is
 * there too. A first pass gives each row that it recognises a group and a rank and notes the
 * highest playable rank of each group; a second leaves out the rows below it. A row that can't be
 * matched to a known edition stays.
 */
import { songIdentity } from '../songs/song-identity.ts';
import { capturedMetadataValue, metadataFieldKey } from './captured-metadata.ts';
import { karaokeBrand } from './karaoke-brands.ts';
import { catalogNumberOf, parseBrandTrackCode } from './result-brand.ts';
import { type SearchResultRow, songNumber, songNumberOf } from './result-row.ts';

/** A recording that its brand brought out again under a later number. */
interface KnownReissue {
  readonly artist: string;
  readonly title: string;
  /**
   * Has to be a code of KARAOKE_BRANDS, as localNumber compares it with the code that karaokeBrand
   * finds.
   */
  readonly brandCode: string;
  /** Oldest first. */
  readonly catalogNumbers: readonly string[];
}

export const KNOWN_REISSUES: readonly KnownReissue[] = [
  {
    artist: 'The Unhurried Postmen',
    title: 'Seventeen Umbrellas',
    brandCode: 'TRNW',
    catalogNumbers: ['TRNW-0086', 'TRNW-0303'],
  },
];

const reissuesBySong = Map.groupBy(KNOWN_REISSUES, songIdentity);
/** Quickly tells that a row is none of them. */
const reissuedSongs = new Set(KNOWN_REISSUES.map(({ artist, title }) => songNumber(artist, title)));

interface Edition {
  /** Editions of one recording, sung the same way. */
  readonly group: string;
  /** The later, the higher. */
  readonly rank: number;
}

/** Leaves out recordings whose newer edition is in the list and can be played. */
export function hideSupersededReissues(
  rows: readonly SearchResultRow[],
  fileNames: Readonly<Record<string, string>> = {},
  missingMedia: ReadonlySet<string> = new Set(),
): readonly SearchResultRow[] {
  const editions = new Map<SearchResultRow, Edition>();
  const newest = new Map<string, number>();
  for (const row of rows) {
    const edition = editionOf(row, fileNames);
    if (!edition) continue;
    editions.set(row, edition);
    // An edition without its media can be hidden itself but hides no other: if TRNW-0303 is
    // missing, TRNW-0086 stays.
    if (!missingMedia.has(row.id)) newest.set(edition.group, Math.max(edition.rank, newest.get(edition.group) ?? 0));
  }
  // A single edition has nothing to be replaced by, so the caller gets its own array back.
  if (editions.size < 2) return rows;
  return rows.filter((row) => {
    const edition = editions.get(row);
    // With both numbers playable, TRNW-0086 has rank 0 and TRNW-0303 rank 1, so the first goes.
    // Rows of equal rank all stay.
    return !edition || edition.rank >= (newest.get(edition.group) ?? 0);
  });
}

function editionOf(row: SearchResultRow, fileNames: Readonly<Record<string, string>>): Edition | null {
  const isCandidate = row.resultProvider === 'karaokenerds' || (row.resultProvider === 'local' && row.persisted);
  const identity = isCandidate && reissuedSongs.has(songNumberOf(row)) ? songIdentity(row) : null;
  for (const reissue of (identity !== null && reissuesBySong.get(identity)) || []) {
    const number =
      row.resultProvider === 'local' ? localNumber(row, reissue, fileNames[row.id] ?? '') : numberIn(row.catalogNumber);
    const rank = number === null ? -1 : reissue.catalogNumbers.indexOf(number);
    // The variant is part of the group, so that a newer duet doesn't hide an older solo recording.
    if (rank >= 0) return { group: JSON.stringify([identity, reissue.catalogNumbers[0], variantSignature(row)]), rank };
  }
  return null;
}

function localNumber(
  row: SearchResultRow,
  { artist, title, ...reissue }: KnownReissue,
  fileName: string,
): string | null {
  const brand = capturedMetadataValue(row.metadataFields, 'brand');
  // A captured brand that is unknown or another one rules the row out; without a captured brand
  // the number has to decide.
  if (brand !== null && karaokeBrand(brand)?.code !== reissue.brandCode) return null;
  const own = numberIn(catalogNumberOf(row, null));
  if (fileName === '') return row.metadataAmbiguous ? null : own;
  const key = metadataFieldKey(fileName);
  // The whole file name has to fit, as in "TRNW-0303 - The Unhurried Postmen - Seventeen
  // Umbrellas.mp4", compared by metadataFieldKey.
  const named = reissue.catalogNumbers.find(
    (number) => metadataFieldKey(`${number} - ${artist} - ${title}.mp4`) === key,
  );
  // The file name has to give a listed number, and the row's own number, if it has one, must
  // agree. With TRNW-0303 in the row and TRNW-0086 in the file name the result is null, and the
  // row is kept.
  return own !== null && own !== named ? null : (named ?? null);
}

function numberIn(text: string | undefined): string | null {
  const { code, trackNumber } = parseBrandTrackCode(text) ?? {};
  return trackNumber === undefined ? null : `${code}-${trackNumber}`;
}

const VARIANT_FIELDS = ['arrangement', 'version', 'vocal mix', 'vocal mode', 'vocals'];

/** What sets two recordings of the same song by the same brand apart. */
function variantSignature({ isDuet, musicalKey, metadataFields }: SearchResultRow): readonly unknown[] {
  const captured = (key: string) => capturedMetadataValue(metadataFields, key);
  const values = [musicalKey ?? captured('key'), ...VARIANT_FIELDS.map(captured)];
  // Unknown stays null and differs from any known value, even from an isDuet of false, so a row
  // with less known about it isn't taken for the same variant.
  return [isDuet ?? null, ...values.map((value) => (value === null ? null : metadataFieldKey(value)))];
}
