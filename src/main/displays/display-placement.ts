/*
 * Remembers a display window's monitor and full-screen state in a small JSON file. Reading turns
 * every failure, from a missing file to a wrong field, into null, while writing throws.
 */
import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { readSmallFileNow } from '../../machine/read-file.ts';
import { replaceFileNow } from '../../machine/replace-file.ts';
import { isRecord } from '../../shared/record.ts';

const MAX_PLACEMENT_BYTES = 1024;

/** Where a display window was the last time. */
export interface DisplayPlacement {
  readonly displayId: number;
  readonly fullscreen?: boolean;
}

/** Null: nothing usable is remembered. */
export function readDisplayPlacement(path: string): DisplayPlacement | null {
  try {
    return parseDisplayPlacement(JSON.parse(readSmallFileNow(path, MAX_PLACEMENT_BYTES).toString()));
  } catch {
    return null;
  }
}

function parseDisplayPlacement(value: unknown): DisplayPlacement | null {
  if (!isRecord(value) || value.version !== 1) return null;
  // Only the known fields are taken over; others in the file are dropped.
  const { displayId, fullscreen } = value;
  if (typeof displayId !== 'number' || !Number.isSafeInteger(displayId)) return null;
  // Left out rather than set to false, so the caller can tell that nothing was remembered.
  if (fullscreen === undefined) return { displayId };
  return typeof fullscreen === 'boolean' ? { displayId, fullscreen } : null;
}

export function writeDisplayPlacement(path: string, placement: DisplayPlacement): void {
  // Refuses an id that reading would reject, before the old file is touched.
  if (!Number.isSafeInteger(placement.displayId)) throw new Error('Invalid singer display identity.');
  mkdirSync(dirname(path), { recursive: true });
  replaceFileNow(path, `${JSON.stringify({ version: 1, ...placement }, null, 2)}\n`);
}
