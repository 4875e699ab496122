import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { DEFAULT_SETTINGS } from '../../domain/settings/default-settings.ts';
import { parseSettings } from '../../domain/settings/parse-settings.ts';
import type { Settings } from '../../domain/settings/settings.ts';
import { readSmallFileNow } from '../../machine/read-file.ts';
import { replaceFileNow } from '../../machine/replace-file.ts';
import { errorCode, reasonOf } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';

const MAX_SETTINGS_BYTES = 16 * 1024 * 1024;

/** The preferences of the file. A host's first start writes it. */
export function readSettings(path: string, localControlDefault = false): Settings {
  try {
    return parseSettings(JSON.parse(readSmallFileNow(path, MAX_SETTINGS_BYTES).toString(), mended));
  } catch (cause) {
    if (errorCode(cause) !== 'ENOENT')
      throw new Refusal(`Could not read settings at ${path}: ${reasonOf(cause)}`, { cause });
  }
  mkdirSync(dirname(path), { recursive: true });
  return writeSettings(path, { ...DEFAULT_SETTINGS, localControlEnabled: localControlDefault });
}

/** Once, scripts could store half a character. No sound output has such an id: the system's own one takes its place. */
function mended(key: string, value: unknown): unknown {
  if (typeof value !== 'string' || value.isWellFormed()) return value;
  return key === 'audioOutputId' ? '' : value.toWellFormed();
}

/** Writes only what holds as preferences, always complete and in the current version. */
export function writeSettings(path: string, value: unknown): Settings {
  const settings = parseSettings(value);
  replaceFileNow(path, `${JSON.stringify(settings, null, 2)}\n`);
  return settings;
}
