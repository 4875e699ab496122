/*
 * Decides whether an unknown value is a well-formed streaming source, and finds the YouTube video
 * id in text that a user enters. A record is judged by the rule for its provider, which also
 * refuses keys that the provider doesn't have. Text is tried as a bare id first and as a link
 * second, and both ways end in the same id check.
 */
import { hasOnlyKeys, isRecord } from '../../shared/record.ts';
import type { StreamingSource } from './library-version.ts';

const VIDEO_ID = /^[\w-]{11}$/;
/**
 * One to twelve digits without a leading zero, so a number has one spelling: "7" passes, "0123"
 * doesn't.
 */
const NUMBER_ID = /^[1-9]\d{0,11}$/;
const BRAND_SLUG = /^[a-z\d][\w-]{0,199}$/i;

type IsSource = (value: Readonly<Record<string, unknown>>) => boolean;

/** Whether a record that names the provider is a source of its songs. */
const IS_SOURCE: Readonly<Record<StreamingSource['provider'], IsSource>> = {
  karafun: (value) =>
    hasOnlyKeys(value, ['provider', 'catalog', 'songId']) &&
    (value.catalog === 'catalog' || value.catalog === 'community') &&
    matches(NUMBER_ID, value.songId),
  partytyme: (value) =>
    hasOnlyKeys(value, ['provider', 'catalog', 'videoId']) &&
    value.catalog === 'consumer' &&
    matches(NUMBER_ID, value.videoId),
  youtube: (value) =>
    hasOnlyKeys(value, ['provider', 'videoId', 'brandSlug']) &&
    isYouTubeId(value.videoId) &&
    (value.brandSlug === undefined || isBrandSlug(value.brandSlug)),
};

/**
 * The order matters: the provider must be known to be a key of the table before its rule is looked
 * up and called.
 */
export function validStreamingSource(value: unknown): value is StreamingSource {
  return isRecord(value) && isProvider(value.provider) && IS_SOURCE[value.provider](value);
}

/**
 * Looks at own keys only, since an inherited name such as "toString" would otherwise pass as a
 * provider.
 */
function isProvider(value: unknown): value is StreamingSource['provider'] {
  return typeof value === 'string' && Object.hasOwn(IS_SOURCE, value);
}

export function isYouTubeId(value: unknown): value is string {
  return matches(VIDEO_ID, value);
}

/** The name by which the community catalogs know a brand. */
export function isBrandSlug(value: unknown): value is string {
  return matches(BRAND_SLUG, value);
}

function matches(pattern: RegExp, value: unknown): boolean {
  return typeof value === 'string' && pattern.test(value);
}

/** The video id in what a user typed or pasted: the id itself or a link to the video. */
export function youtubeIdentity(input: unknown): string | null {
  if (typeof input !== 'string' || input.length > 2048) return null;
  const text = input.trim();
  const id = isYouTubeId(text) ? text : idInLink(text);
  return isYouTubeId(id) ? id : null;
}

function idInLink(text: string): string | null {
  const url = URL.parse(text);
  // An explicit ":443" still passes, because URL parsing drops the default port of https.
  if (url === null || url.protocol !== 'https:' || url.username || url.password || url.port) return null;
  switch (url.hostname) {
    case 'youtu.be':
      return url.pathname.slice(1);
    case 'youtube.com':
    case 'www.youtube.com':
    case 'm.youtube.com':
      return idInPage(url);
    default:
      return null;
  }
}

function idInPage(url: URL): string | null {
  if (url.pathname === '/watch') {
    // With two `v` parameters it would be unclear which video is meant, so neither is taken.
    const ids = url.searchParams.getAll('v');
    return ids.length === 1 ? (ids[0] ?? null) : null;
  }
  // The path starts with a slash, so the first piece is empty and skipped; "/embed/abc_DEF-123/"
  // still gives the id, as pieces after it are ignored.
  const [, kind, id] = url.pathname.split('/');
  return kind === 'shorts' || kind === 'embed' ? (id ?? null) : null;
}
