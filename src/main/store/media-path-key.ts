import { normalize } from 'node:path';

/** Equal for two spellings of the same path on this computer. */
export function mediaPathKey(path: string): string {
  const normalized = normalize(path);
  const ignoresCase = process.platform === 'win32' || process.platform === 'darwin';
  return ignoresCase ? normalized.normalize('NFC').toLowerCase() : normalized;
}
