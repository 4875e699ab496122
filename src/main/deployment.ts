import { createPublicKey } from 'node:crypto';
import { join } from 'node:path';
import type { ProvenContent } from '../machine/download-proven-file.ts';
import { readSmallFileNow } from '../machine/read-file.ts';
import { errorCode, reasonOf } from '../shared/failure.ts';
import { type ReadField, readFields } from '../shared/read-fields.ts';
import { hasOnlyKeys, isRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import { shortString } from '../shared/short-string.ts';
import type { YtDlpReleases } from './programs/pinned-yt-dlp.ts';

const MAX_FILE_BYTES = 64 * 1024;

/** "https://", the host, and nothing behind it. */
const origin: ReadField<string> = (value) => {
  const url = typeof value === 'string' ? URL.parse(value) : null;
  return url?.protocol === 'https:' && url.origin === value ? url.origin : undefined;
};
const website: ReadField<string> = (value) => {
  const url = typeof value === 'string' ? URL.parse(value) : null;
  return url?.protocol === 'https:' ? url.href : undefined;
};
const domain: ReadField<string> = (value) =>
  typeof value === 'string' && /^[a-z\d-]+(\.[a-z\d-]+)+$/.test(value) ? value : undefined;
const signingKey: ReadField<string> = (value) => {
  if (typeof value !== 'string') return undefined;
  try {
    return createPublicKey(value).asymmetricKeyType === 'ed25519' ? value : undefined;
  } catch {
    return undefined;
  }
};

function namedContent([name, value]: readonly [string, unknown]) {
  const content = readFields<ProvenContent>(value, {
    bytes: (bytes) => (typeof bytes === 'number' && Number.isSafeInteger(bytes) && bytes > 0 ? bytes : undefined),
    sha256: (digest) => (typeof digest === 'string' && /^[\da-f]{64}$/.test(digest) ? digest : undefined),
  });
  return content ? ([name, content] as const) : undefined;
}
const ytDlpReleases: ReadField<YtDlpReleases> = (value) =>
  readFields<YtDlpReleases>(value, {
    origin,
    assetOrigins: (list) => (Array.isArray(list) ? allRead(list, origin) : undefined),
    builds(builds) {
      const contents = isRecord(builds) ? allRead(Object.entries(builds), namedContent) : undefined;
      return contents && Object.fromEntries(contents);
    },
  }) ?? undefined;

function allRead<Given, Value>(
  list: readonly Given[],
  read: (given: Given) => Value | undefined,
): readonly Value[] | undefined {
  const values = list.map(read).filter((value) => value !== undefined);
  return values.length === list.length ? values : undefined;
}

/** KaraFun, whole or not at all. */
export interface KaraFunPlaces {
  readonly webOrigin: string;
  readonly apiOrigin: string;
  readonly signingConstant: string;
  /** Where its media may lie. The first is KaraFun's own, where the sign-in page may go, too. */
  readonly mediaDomains: readonly string[];
}
const karaFun: ReadField<KaraFunPlaces> = (value) =>
  readFields<KaraFunPlaces>(value, {
    webOrigin: origin,
    apiOrigin: origin,
    signingConstant: (text) => (shortString(text) ? text : undefined),
    mediaDomains: (list) => (Array.isArray(list) && list.length === 3 ? allRead(list, domain) : undefined),
  }) ?? undefined;

/** The account of Party Tyme, whole or not at all. */
export interface PartyTymePlaces {
  readonly siteOrigin: string;
  readonly apiOrigin: string;
  readonly videoOrigins: readonly string[];
}
const partyTyme: ReadField<PartyTymePlaces> = (value) =>
  readFields<PartyTymePlaces>(value, {
    siteOrigin: origin,
    apiOrigin: origin,
    videoOrigins: (list) => (Array.isArray(list) && list.length === 2 ? allRead(list, origin) : undefined),
  }) ?? undefined;

export interface SunflyPlaces {
  readonly storeOrigin: string;
  /** For those whom Sunfly has given a key. Null: the store alone can be searched. */
  readonly apiOrigin: string | null;
}
const sunfly: ReadField<SunflyPlaces> = (value) =>
  readFields<SunflyPlaces>(value, {
    storeOrigin: origin,
    apiOrigin: (given) => (given === undefined ? null : origin(given)),
  }) ?? undefined;

const VALUES = {
  /** The publisher's. */
  website,
  /** Where the publisher is at home, for the About box. */
  publisherTown: (value) => (shortString(value) ? value : undefined),
  releaseOrigin: origin,
  /** The public half of the key that signs releases, as PEM. */
  releaseKey: signingKey,
  /** Where the rooms of the internet meet. */
  relayOrigin: origin,
  /** Where else than there a shared singer screen may be watched. */
  screenViewerOrigin: origin,
  /** The public Karaoke Nerds catalog. */
  catalogOrigin: origin,
  /** Where yt-dlp comes from; without it no build is fetched. */
  ytDlp: ytDlpReleases,
  karaFun,
  partyTyme,
  /** Where Party Tyme tells everybody which songs it has. */
  partyTymeCatalogOrigin: origin,
  sunfly,
  /** Stingray's interface for those whom it has given a key. */
  stingrayOrigin: origin,
  /** The catalog of Karaoke On Demand, which is only looked at in the browser. */
  karaokeOnDemandPage: website,
} satisfies Readonly<Record<string, ReadField<unknown>>>;

/**
 * What only a maker who gives the application to others can fill in, in `deployment.json` among its resources. Null:
 * there is none, and whatever needs it says so or isn't offered.
 */
export type Deployment = {
  readonly [Name in keyof typeof VALUES]: Exclude<ReturnType<(typeof VALUES)[Name]>, undefined> | null;
};

export function readDeployment(resourcesFolder: string): Deployment {
  const path = join(resourcesFolder, 'deployment.json');
  try {
    return parseDeployment(JSON.parse(readIfThere(path) ?? '{}'));
  } catch (cause) {
    throw new Refusal(`Could not read ${path}: ${reasonOf(cause)} Reinstall the application.`, { cause });
  }
}

function readIfThere(path: string): string | null {
  try {
    return readSmallFileNow(path, MAX_FILE_BYTES).toString();
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return null;
    throw error;
  }
}

function parseDeployment(given: unknown): Deployment {
  if (!isRecord(given) || !hasOnlyKeys(given, Object.keys(VALUES))) throw new Refusal('It names unknown values.');
  const values = Object.entries<ReadField<unknown>>(VALUES).map(([name, read]) => {
    if (given[name] === undefined) return [name, null];
    const value = read(given[name]);
    if (value === undefined) throw new Refusal(`Its "${name}" is invalid.`);
    return [name, value];
  });
  return Object.fromEntries(values) as Deployment;
}

/** The product's folder at the place where releases lie, with a slash at its end. */
export function releasePage({ releaseOrigin }: Deployment): string | null {
  return releaseOrigin && `${releaseOrigin}/melvane/`;
}
