import { readPrivateFile } from '../../machine/read-file.ts';
import { hasExactKeys, isRecord } from '../../shared/record.ts';

const MOST_BYTES = 8192;
const TOKEN = /^[\w.~-]{32,256}$/;

/** How the shared catalog is reached. */
export interface CatalogProfile {
  readonly origin: string;
  /** Null: the public catalog, which everybody may ask. */
  readonly token: string | null;
}

/** The file that a host gets with his own access. It must belong to him alone. Null: it can't be used. */
export async function readCatalogProfile(path: string): Promise<CatalogProfile | null> {
  try {
    const bytes = await readPrivateFile(path, MOST_BYTES);
    return parseProfile(JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes)));
  } catch {
    return null;
  }
}

function parseProfile(value: unknown): CatalogProfile | null {
  if (!isRecord(value) || !hasExactKeys(value, ['baseUrl', 'token'])) return null;
  const { baseUrl, token } = value;
  const url = typeof baseUrl === 'string' ? URL.parse(baseUrl) : null;
  if (url?.protocol !== 'https:' || url.port || url.href !== `${url.origin}/`) return null;
  if (typeof token !== 'string' || !TOKEN.test(token)) return null;
  return { origin: url.origin, token };
}
