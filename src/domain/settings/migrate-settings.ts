import { isRecord } from '../../shared/record.ts';
import { presentResultField } from '../library/result-fields.ts';
import { DEFAULT_SETTINGS } from './default-settings.ts';
import { SETTINGS_VERSION, type Settings } from './settings.ts';
import { DEFAULT_BUMPER_TRACK, RETIRED_BUMPER_TRACKS } from './vocabularies.ts';

type StoredSettings = Readonly<Record<string, unknown>>;

const { sourceVisibility, providerCatalogProfiles, hostVisiblePanels } = DEFAULT_SETTINGS;

/**
 * All but the members named here, which were there from the first day. Stored preferences lack what came later, and take
 * its first value.
 */
const LATER_MEMBERS: readonly (readonly [name: keyof Settings, later: object])[] = [
  [
    'sourceVisibility',
    without(sourceVisibility, ['local', 'karaokenerds', 'youtube', 'karafun', 'partytyme', 'sunfly', 'stingray']),
  ],
  ['providerCatalogProfiles', without(providerCatalogProfiles, ['karafun', 'partytyme', 'sunfly', 'stingray'])],
  ['hostVisiblePanels', without(hostVisiblePanels, ['navigation', 'library', 'queue', 'preview', 'playback'])],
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
  for (const [name, later] of LATER_MEMBERS) {
    const record = stored[name];
    if (isRecord(record)) filled[name] = { ...later, ...record };
  }
  return filled;
}

function without(record: object, members: readonly string[]): object {
  return Object.fromEntries(Object.entries(record).filter(([member]) => !members.includes(member)));
}
