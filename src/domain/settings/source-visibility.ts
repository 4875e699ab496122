import { PROVIDER_CATALOG_IDS } from '../../shared/provider-catalogs.ts';
import type { Settings, SourceVisibility } from './settings.ts';

type SourceSettings = Pick<Settings, 'sourceVisibility' | 'youtubeSearchEnabled' | 'providerCatalogEnabled'>;

/** What a search really includes: YouTube has a switch of its own besides. */
export function effectiveSourceVisibility({
  sourceVisibility,
  youtubeSearchEnabled,
}: Omit<SourceSettings, 'providerCatalogEnabled'>): SourceVisibility {
  return { ...sourceVisibility, youtube: sourceVisibility.youtube && youtubeSearchEnabled };
}

/** The preferences that show just these sources. A host who shows a service anew also wants its catalog. */
export function applySourceVisibility(settings: SourceSettings, next: SourceVisibility): SourceSettings {
  const { sourceVisibility: before, providerCatalogEnabled } = settings;
  return {
    sourceVisibility: next,
    youtubeSearchEnabled: next.youtube,
    providerCatalogEnabled: providerCatalogEnabled || PROVIDER_CATALOG_IDS.some((id) => next[id] && !before[id]),
  };
}
