import type { OfferedServices } from '../../bridges/shell.ts';
import { SOURCE_IDS, type SourceId } from '../../domain/settings/vocabularies.ts';
import { PROVIDER_CATALOG_IDS, type ProviderCatalogId } from '../../shared/provider-catalogs.ts';
import type { Deployment } from '../deployment.ts';

/** What this build knows the address of. Of the rest there is nothing to see, and it is never asked. */
export function offeredServices(deployment: Deployment): OfferedServices {
  const { karaFun, partyTyme, partyTymeCatalogOrigin, sunfly, stingrayOrigin, karaokeOnDemandPage } = deployment;
  const hasCatalog: Readonly<Record<ProviderCatalogId, boolean>> = {
    karafun: karaFun !== null,
    partytyme: partyTymeCatalogOrigin !== null,
    sunfly: sunfly !== null,
    stingray: stingrayOrigin !== null,
  };
  const isSearchable: Readonly<Record<SourceId, boolean>> = {
    ...hasCatalog,
    local: true,
    // Without its address the copy on this computer answers.
    karaokenerds: true,
    partytyme: hasCatalog.partytyme || partyTyme !== null,
    youtube: true,
  };
  return {
    searchableSources: SOURCE_IDS.filter((id) => isSearchable[id]),
    providerCatalogs: PROVIDER_CATALOG_IDS.filter((id) => hasCatalog[id]),
    hasKaraFunAccounts: karaFun !== null,
    hasPartyTymeAccounts: partyTyme !== null,
    hasKaraokeOnDemand: karaokeOnDemandPage !== null,
  };
}
