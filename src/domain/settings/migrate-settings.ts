import { presentResultField } from '../library/result-fields.ts';
import { SETTINGS_VERSION } from './settings.ts';
import { DEFAULT_BUMPER_TRACK, RETIRED_BUMPER_TRACKS } from './vocabularies.ts';

type StoredSettings = Readonly<Record<string, unknown>>;

/** Preferences of any version as this version would have written them. Their values are not checked yet. */
export function migrateSettings(stored: StoredSettings): StoredSettings {
  const version = stored.settingsVersion ?? 1;
  const migrated: Record<string, unknown> = { ...stored, settingsVersion: SETTINGS_VERSION };
  if (version === 1 && stored.autoBumper === false) migrated.autoBumper = true;
  if (RETIRED_BUMPER_TRACKS.some((track) => track === stored.autoBumperTrackId)) {
    migrated.autoBumperTrackId = DEFAULT_BUMPER_TRACK;
  }
  const columns = stored.libraryResultFields;
  if (
    version !== SETTINGS_VERSION &&
    Array.isArray(columns) &&
    columns.includes('code') &&
    !columns.includes('brand')
  ) {
    migrated.libraryResultFields = [...columns, 'brand'];
  }
  if (typeof stored.libraryDefaultSort === 'string') {
    migrated.libraryDefaultSort = stored.libraryDefaultSort.replace(/^.+(?=-(?:asc|desc)$)/, presentResultField);
  }
  return migrated;
}
