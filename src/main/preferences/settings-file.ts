import { mkdirSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { DEFAULT_SETTINGS } from '../../domain/settings/default-settings.ts';
import { parseSettings } from '../../domain/settings/parse-settings.ts';
import type { Settings } from '../../domain/settings/settings.ts';
import { errorCode, reasonOf } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';
import { replaceFile } from '../store/replace-file.ts';

/** The preferences of the file. A host's first start writes it. */
export function readSettings(path: string, localControlDefault = false): Settings {
  try {
    return parseSettings(JSON.parse(readFileSync(path, 'utf8')));
  } catch (cause) {
    if (errorCode(cause) !== 'ENOENT')
      throw new Refusal(`Could not read settings at ${path}: ${reasonOf(cause)}`, { cause });
  }
  mkdirSync(dirname(path), { recursive: true });
  return writeSettings(path, { ...DEFAULT_SETTINGS, localControlEnabled: localControlDefault });
}

/** Writes only what holds as preferences, always complete and in the current version. */
export function writeSettings(path: string, value: unknown): Settings {
  const settings = parseSettings(value);
  replaceFile(path, `${JSON.stringify(settings, null, 2)}\n`, 0o666, () => {});
  return settings;
}
