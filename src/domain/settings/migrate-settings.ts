import { isRecord } from '../../shared/record.ts';
import { presentResultField } from '../library/result-fields.ts';
import { DEFAULT_SETTINGS } from './default-settings.ts';
import { SETTINGS_VERSION, type Settings } from './settings.ts';
import { DEFAULT_BUMPER_TRACK, RETIRED_BUMPER_TRACKS } from './vocabularies.ts';

type StoredSettings = Readonly<Record<string, unknown>>;

/**
 * The members that were there from the first day: preferences that lack one of them are refused. What came later takes its
 * first value in preferences that were stored before.
 */
const FIRST_MEMBERS: readonly (readonly [name: keyof Settings, members: readonly string[]])[] = [
  ['sourceVisibility', ['local', 'karaokenerds', 'youtube', 'karafun', 'partytyme', 'sunfly', 'stingray']],
  ['providerCatalogProfiles', ['karafun', 'partytyme', 'sunfly', 'stingray']],
  ['hostVisiblePanels', ['navigation', 'library', 'queue', 'preview', 'playback']],
];

/** Preferences of any version as this version would have written them. Their values are not checked yet. */
export function migrateSettings(stored: StoredSettings): StoredSettings {
  const version = Number(stored.settingsVersion ?? 1);
  const migrated: Record<string, unknown> = { ...withLaterMembers(stored), settingsVersion: SETTINGS_VERSION };
  if (version === 1 && stored.autoBumper === false) migrated.autoBumper = true;
  if (RETIRED_BUMPER_TRACKS.some((track) => track === stored.autoBumperTrackId)) {
    migrated.autoBumperTrackId = DEFAULT_BUMPER_TRACK;
  }
  const columns = stored.libraryResultFields;
  if (version < 4 && Array.isArray(columns) && columns.includes('code') && !columns.includes('brand')) {
    migrated.libraryResultFields = [...columns, 'brand'];
  }
  if (typeof stored.libraryDefaultSort === 'string') {
    migrated.libraryDefaultSort = stored.libraryDefaultSort.replace(/^.+(?=-(?:asc|desc)$)/, presentResultField);
  }
  const views = stored.hostWorkspaceViews;
  if (Array.isArray(views)) {
    migrated.hostWorkspaceViews = views.map((view) => (isRecord(view) ? withLaterMembers(view) : view));
  }
  return migrated;
}

/** `stored`: preferences, or a saved workspace view. */
function withLaterMembers(stored: StoredSettings): StoredSettings {
  const filled: Record<string, unknown> = { ...stored };
  for (const [name, members] of FIRST_MEMBERS) {
    const record = stored[name];
    if (!isRecord(record)) continue;
    const later = Object.entries(DEFAULT_SETTINGS[name]).filter(([member]) => !members.includes(member));
    filled[name] = { ...Object.fromEntries(later), ...record };
  }
  return filled;
}
