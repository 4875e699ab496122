import { mkdirSync, readFileSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { isRecord } from '../../shared/record.ts';
import { replaceFile } from '../store/replace-file.ts';

const MAX_PLACEMENT_BYTES = 1024;

/** Where a display window was the last time. */
export interface DisplayPlacement {
  readonly displayId: number;
  readonly fullscreen?: boolean;
}

/** Null: nothing usable is remembered. */
export function readDisplayPlacement(path: string): DisplayPlacement | null {
  try {
    if (statSync(path).size > MAX_PLACEMENT_BYTES) return null;
    return parseDisplayPlacement(JSON.parse(readFileSync(path, 'utf8')));
  } catch {
    return null;
  }
}

function parseDisplayPlacement(value: unknown): DisplayPlacement | null {
  if (!isRecord(value) || value.version !== 1) return null;
  const { displayId, fullscreen } = value;
  if (typeof displayId !== 'number' || !Number.isSafeInteger(displayId)) return null;
  if (fullscreen === undefined) return { displayId };
  return typeof fullscreen === 'boolean' ? { displayId, fullscreen } : null;
}

export function writeDisplayPlacement(path: string, placement: DisplayPlacement): void {
  if (!Number.isSafeInteger(placement.displayId)) throw new Error('Invalid singer display identity.');
  mkdirSync(dirname(path), { recursive: true });
  replaceFile(path, `${JSON.stringify({ version: 1, ...placement }, null, 2)}\n`, 0o600, () => {});
}
