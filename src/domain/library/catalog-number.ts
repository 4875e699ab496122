import { karaokeBrand } from './karaoke-brands.ts';

const FULL_NUMBER = /^([A-Z0-9]+(?:[-_][A-Z0-9]+)*)-\d{1,32}$/i;
const MAX_LENGTH = 128;
const MAX_PREFIX_LENGTH = 40;

/** A producer's number in full: the brand's prefix, a hyphen and digits, as in "KV-12543". Null for anything else. */
export function fullProducerCatalogNumber(value: unknown): string | null {
  return typeof value === 'string' && prefixOf(value) !== null ? value.toUpperCase() : null;
}

/** Everything before the last hyphen. */
function prefixOf(value: string): string | null {
  const prefix = value.length <= MAX_LENGTH ? FULL_NUMBER.exec(value)?.[1] : undefined;
  return prefix !== undefined && prefix.length <= MAX_PREFIX_LENGTH && /[A-Z]/i.test(prefix) ? prefix : null;
}

/** The full number if it belongs to the brand, which may be given by its code, its name or an alias. */
export function parseProducerCatalogNumber(value: unknown, brand: unknown): string | null {
  const prefix = typeof value === 'string' ? prefixOf(value) : null;
  if (prefix === null || typeof brand !== 'string') return null;
  return codeOf(prefix) === codeOf(brand) ? fullProducerCatalogNumber(value) : null;
}

function codeOf(text: string): string {
  return karaokeBrand(text)?.code ?? text.toUpperCase();
}

/** Only what the host or the creator's own catalog says of a recording counts. */
export function verifiedProducerCatalogNumber(brand: unknown, value: unknown, evidence: unknown): string | null {
  const isTrusted = evidence === 'host-confirmed' || evidence === 'creator-catalog';
  return isTrusted ? parseProducerCatalogNumber(value, brand) : null;
}
