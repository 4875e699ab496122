/*
 * Keeps the chosen key and tempo starting values in one JSON file and in a map that is read from
 * it once, at opening. Lookups use only the map, while each save that changes something writes the
 * whole file before the map is replaced. Both sides find an entry by the same hash of kind, track
 * and singer. A file that fails its checks leaves the map empty and blocks saving for as long as
 * this object lives.
 */
import { createHash } from 'node:crypto';
import { lstatSync } from 'node:fs';
import { readSmallFileNow } from '../../machine/read-file.ts';
import { replaceFileNow } from '../../machine/replace-file.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import { type AdjustmentKind, isAdjustment, TRACK_ADJUSTMENT_LIMITS } from '../../shared/track-adjustments.ts';

const MAX_ENTRIES = 25_000;
/**
 * Roomy enough for a full file: 4,194,304 bytes over 25,000 entries leaves about 167 each, and an
 * id takes 64 characters plus quotes.
 */
const MAX_BYTES = 4 * 1024 * 1024;

/** With what adjustments a recording begins, for everybody or for one singer. */
export interface AdjustmentDefaults {
  /** The singer's own comes before everybody's. */
  get(kind: AdjustmentKind, trackId: string, singerId: string | null): number;
  /** `singerId` null: for everybody. */
  save(kind: AdjustmentKind, trackId: string, singerId: string | null, value: number): void;
}

export function openAdjustmentDefaults(path: string, reportFault: (error: unknown) => void): AdjustmentDefaults {
  let values: ReadonlyMap<string, number> = new Map();
  let isDamaged = false;
  try {
    values = read(path);
  } catch (error) {
    isDamaged = true;
    reportFault(error);
  }

  return {
    get(kind, trackId, singerId) {
      const own = singerId === null ? undefined : values.get(entryId(kind, trackId, singerId));
      // Only a missing entry falls through to everybody's value, so a singer's own 0 still counts.
      const value = own ?? values.get(entryId(kind, trackId, null));
      // Checked again for this kind, because reading the file accepts a number that fits either
      // kind.
      return isAdjustment(kind, value) ? value : TRACK_ADJUSTMENT_LIMITS[kind].original;
    },
    save(kind, trackId, singerId, value) {
      // What may still be mended is never overwritten.
      if (isDamaged) throw new Refusal('The saved Key & Tempo defaults file could not be read.');
      if (!isAdjustment(kind, value)) throw new Refusal('Invalid adjustment.');
      const id = entryId(kind, trackId, singerId);
      if (values.get(id) === value) return;
      // A full map still takes a new value for an id it already holds.
      if (values.size >= MAX_ENTRIES && !values.has(id)) {
        throw new Refusal('The saved Key & Tempo defaults are full.');
      }
      // The change goes into a copy, so after a failed write the map still matches what was saved
      // before.
      const next = new Map(values).set(id, value);
      try {
        replaceFileNow(path, JSON.stringify({ version: 1, values: Object.fromEntries(next) }));
      } catch (error) {
        reportFault(error);
        throw new Refusal('Could not save the Key & Tempo default. Check access to the Melvane data folder.');
      }
      values = next;
    },
  };
}

/** The file tells nothing of songs and singers. */
function entryId(kind: AdjustmentKind, trackId: string, singerId: string | null): string {
  // JSON keeps the parts apart and null distinct from the text "null". Another order or form here
  // would leave every saved entry unfindable.
  return createHash('sha256')
    .update(JSON.stringify([kind, trackId, singerId]))
    .digest('hex');
}

function read(path: string): ReadonlyMap<string, number> {
  // No file yet means no defaults, not damage. A symbolic link isn't followed and so counts as no
  // regular file.
  const status = lstatSync(path, { throwIfNoEntry: false });
  if (!status) return new Map();
  if (!status.isFile()) throw new Error('The saved Key & Tempo defaults are no regular file.');
  const stored: unknown = JSON.parse(readSmallFileNow(path, MAX_BYTES).toString());
  const entries = isRecord(stored) && stored.version === 1 && isRecord(stored.values) && Object.entries(stored.values);
  if (!entries || entries.length > MAX_ENTRIES || !entries.every(isEntry)) {
    throw new Error('The saved Key & Tempo defaults are damaged.');
  }
  return new Map(entries);
}

function isEntry(entry: [id: string, value: unknown]): entry is [string, number] {
  const [id, value] = entry;
  return /^[0-9a-f]{64}$/.test(id) && (isAdjustment('tempo', value) || isAdjustment('key', value));
}
