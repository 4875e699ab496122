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
  // The catalog number was a custom field before it had a column of its own.
  if (stored.libraryDefaultSort === 'custom:catalog number-asc') migrated.libraryDefaultSort = 'catalogNumber-asc';
  if (stored.libraryDefaultSort === 'custom:catalog number-desc') migrated.libraryDefaultSort = 'catalogNumber-desc';
  return migrated;
}
