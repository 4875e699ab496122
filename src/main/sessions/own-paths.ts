import { existsSync } from 'node:fs';
import type { Settings } from '../../domain/settings/settings.ts';
import { PROVIDER_CATALOG_IDS } from '../../shared/provider-catalogs.ts';

const PATHS = [
  'sharedCatalogConfigFile',
  'ratingProfileConfigFile',
  'pellaroBridgeConfigFile',
  'karaokeNerdsCacheDirectory',
] as const satisfies readonly (keyof Settings)[];

/**
 * What stays of this computer's preferences when those of another one come: a file or folder that only the other one has
 * would silence whatever needs it.
 */
export function ownPaths(imported: Settings, own: Settings): Partial<Settings> {
  const isLost = (path: string) => path !== '' && !existsSync(path);
  const { lyricBackdrop, lyricBackdropFile } = own;
  const profiles = { ...imported.providerCatalogProfiles };
  for (const id of PROVIDER_CATALOG_IDS) if (isLost(profiles[id])) profiles[id] = own.providerCatalogProfiles[id];
  return {
    ...Object.fromEntries(PATHS.filter((name) => isLost(imported[name])).map((name) => [name, own[name]])),
    ...(isLost(imported.lyricBackdropFile) && { lyricBackdrop, lyricBackdropFile }),
    providerCatalogProfiles: profiles,
  };
}
