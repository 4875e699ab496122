/** The outside catalogs a host can search, in the order of every list that shows them. */
export const PROVIDER_CATALOG_IDS = ['karafun', 'partytyme', 'sunfly', 'stingray'] as const;

export type ProviderCatalogId = (typeof PROVIDER_CATALOG_IDS)[number];

export const PROVIDER_CATALOG_LABELS: Readonly<Record<ProviderCatalogId, string>> = {
  karafun: 'KaraFun',
  partytyme: 'Party Tyme',
  sunfly: 'Sunfly',
  stingray: 'Stingray',
};
