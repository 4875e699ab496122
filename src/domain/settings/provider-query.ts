import { PROVIDER_CATALOG_IDS } from '../../shared/provider-catalogs.ts';
import { isLine, isOneOf } from './admissible.ts';

export const isProviderCatalogId = isOneOf(PROVIDER_CATALOG_IDS);

const isShortLine = isLine(200);

/** What may be searched for in a provider's catalog. */
export function validProviderQuery(value: unknown): value is string {
  return isShortLine(value) && value.trim().length >= 2;
}
