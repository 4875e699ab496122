/*
 * Reads the service's pages and replies, which arrive as unchecked data, into typed values. A
 * value that doesn't fit gives null, and the caller decides which error that is. The rules for the
 * site's settings are shared: they check what the page says and, together with the token, the
 * finished session. For lists of songs a bad entry is skipped, but a reply without a list is
 * refused as a whole.
 */
import type { PartyTymeSong } from '../../domain/library/online-songs.ts';
import { hasControlCharacters } from '../../shared/control-characters.ts';
import { type FieldsOf, fieldThat, type ReadField, readFields } from '../../shared/read-fields.ts';
import { isRecord } from '../../shared/record.ts';

/** What Party Tyme gives at a sign-in: whoever has it is the host. */
export interface PartyTymeSession {
  readonly authToken: string;
  /** Of the service's own page. */
  readonly version: string;
  readonly clientToken?: string;
}

/**
 * `trim` serves only the test for blankness; the length counts the text as it came.
 */
const plainText = (longest: number): ReadField<string> =>
  fieldThat(
    (value): value is string =>
      typeof value === 'string' && value.trim() !== '' && value.length <= longest && !hasControlCharacters(value),
  );

const SITE_FIELDS: FieldsOf<Omit<PartyTymeSession, 'authToken'>> = {
  version: fieldThat(
    (value): value is string => typeof value === 'string' && value.length <= 20 && /^\d+(\.\d+){0,2}$/.test(value),
  ),
  clientToken: { optional: plainText(2048) },
};

export const readSession = (value: unknown): PartyTymeSession | null =>
  readFields<PartyTymeSession>(value, { authToken: plainText(4096), ...SITE_FIELDS });

/**
 * The attributes before and after the marker may each take up 500 characters at most, which bounds
 * the work on a large page.
 */
const SETTINGS = /<script\b[^>]{0,500}?\bdata-drupal-selector\s*=\s*["']drupal-settings-json["'][^>]{0,500}>/i;

/** What the page of the service says of its own questions. Null: another page, or one for another service. */
export function readSiteSettings(page: string, apiOrigin: string): Omit<PartyTymeSession, 'authToken'> | null {
  const opening = SETTINGS.exec(page);
  if (!opening) return null;
  const start = opening.index + opening[0].length;
  const settings = parsed(page.slice(start, page.indexOf('</script', start)));
  const codes = isRecord(settings) ? settings.codesbasePublic : null;
  const options = isRecord(codes) ? codes.options : null;
  // The settings must name the very API that will be asked, so that a token meant for another one
  // isn't sent there.
  if (!isRecord(options) || options.api !== apiOrigin) return null;
  // A token that doesn't fit becomes undefined and counts as absent; only an unfit version makes
  // the page unusable.
  const clientToken = plainText(2048)(options.cs_auth_token);
  return readFields({ version: options.version, clientToken }, SITE_FIELDS);
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** Null: the reply doesn't know the user any more. */
export function readPremium(reply: Readonly<Record<string, unknown>>): boolean | null {
  const user = objectsOf(reply)?.find(({ type }) => type === 'user');
  const permissions = plainText(1000)(user?.user_permission);
  // The permission must be a whole entry: "AD, PR" gives true and "PRX" false. Without any
  // permission text the answer is null, which the caller takes for an ended session.
  return permissions === undefined ? null : permissions.split(',').some((permission) => permission.trim() === 'PR');
}

const VIDEO_ID = /^[1-9]\d{0,11}$/;
const MOST_OBJECTS = 1000;
const MOST_SONGS = 100;
const LONGEST_SECONDS = 86_400;

/** Null: this is no list of songs. */
export function readSongs(reply: Readonly<Record<string, unknown>>): readonly PartyTymeSong[] | null {
  const objects = objectsOf(reply);
  if (!objects || objects.length > MOST_OBJECTS) return null;
  // Keeps the service's order, and the first object with an id wins over later ones.
  const songs = new Map<string, PartyTymeSong>();
  for (const { type, id, name, short_description: description, duration } of objects) {
    const title = plainText(500)(name)?.trim();
    if (type !== 'video' || typeof id !== 'string' || !VIDEO_ID.test(id) || !title || songs.has(id)) continue;
    songs.set(id, {
      videoId: id,
      title,
      artist: artistIn(description),
      durationSeconds: secondsOf(duration),
      explicit: null,
    });
  }
  return [...songs.values()].slice(0, MOST_SONGS);
}

/**
 * "Made popular by Ana" gives "Ana"; any other description leaves the artist empty.
 */
function artistIn(description: unknown): string {
  const [, artist = ''] =
    /^made popular by (.+)$/i.exec(typeof description === 'string' ? description.trim() : '') ?? [];
  return hasControlCharacters(artist) ? '' : artist.trim().slice(0, 500);
}

function secondsOf(duration: unknown): number | null {
  // A missing duration becomes NaN and null becomes 0; neither is above 0, so both end as null.
  const seconds = Number(duration);
  return seconds > 0 && seconds <= LONGEST_SECONDS ? seconds : null;
}

/** False: this account may not have the video, or nobody. */
export function isOpenVideo(reply: Readonly<Record<string, unknown>>, videoId: string): boolean {
  const video = objectsOf(reply)?.find(({ id, type }) => id === videoId && type === 'video');
  // Only an explicit false counts, as text or as a boolean. A video without `drm`, or one not in
  // the reply, is not open.
  return video?.drm === 'false' || video?.drm === false;
}

/**
 * `\1` and `\3` demand the same quote at the end as at the start. An address with a backslash is
 * not matched, so no escapes need undoing.
 */
const PLAYED =
  /playerSources\.progressive\s*=\s*\[\s*\{\s*url\s*:\s*(["'])(https:\/\/[^"'\s\\]+)\1\s*,\s*mimetype\s*:\s*(["'])video\/mp4\3\s*\}\s*\]/;
const VIDEO_PATH = /^\/p\/513551\/sp\/51355100\/playManifest\/entryId\/\w+\/format\/url\/protocol\/https\/.+\/a\.mp4$/;

/** Where the video lies that the service's own player would play. Null: nowhere that we know. */
export function readVideoAddress(page: string, videoOrigin: string): URL | null {
  const address = URL.parse(PLAYED.exec(page)?.[2] ?? '');
  // Without an address the first comparison is already false, so the next line never reads a null
  // address.
  const isBare = address?.username === '' && address.password === '' && address.hash === '';
  return isBare && address.origin === videoOrigin && VIDEO_PATH.test(address.pathname) ? address : null;
}

/**
 * Entries that are no records are dropped; null means that there is no array at all.
 */
function objectsOf({
  objects,
}: Readonly<Record<string, unknown>>): readonly Readonly<Record<string, unknown>>[] | null {
  return Array.isArray(objects) ? objects.filter(isRecord) : null;
}
