/*
 * Saves proposed settings by one of two routes. When the visibility of song sources changes, the
 * show's revision is raised and saved before the settings are written, and searches are
 * invalidated after it; otherwise the settings are just written. Bulk downloads are synchronised
 * last, which a failed write prevents by throwing.
 */
import { isDeepStrictEqual } from 'node:util';
import type { Settings } from '../../domain/settings/settings.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { saveWithDiscoveryRevision } from './settings-updates.ts';

/** Writes preferences that may change which sources of songs can be seen. Runs inside `settingsUpdates`. */
export type PersistSearchSettings = (proposed: Settings) => void;

export function createSearchSettings(
  running: Running,
  services: Uses<'karaokeProviders' | 'videoDownloads'>,
): PersistSearchSettings {
  return (proposed) => {
    // Compared by content: an equal but newly built object must not raise the revision.
    const sourcesChange = !isDeepStrictEqual(running.settings.sourceVisibility, proposed.sourceVisibility);
    if (sourcesChange) {
      saveWithDiscoveryRevision(
        running.state,
        (next) => running.store.save(next, [], null),
        running.installShowState,
        () => running.writeSettings(proposed),
        running.broadcast,
      );
      services.karaokeProviders.invalidateSearches();
    } else {
      running.writeSettings(proposed);
    }
    services.videoDownloads.syncBulk();
  };
}
