/*
 * Reads a developer profile from a file and uses it to search a catalog service. A search makes
 * two requests in a row: signing in gives a token, and the token opens the search. Each answer is
 * checked before its values are used, and failures in these steps come back as a `ServiceTrouble`
 * instead of being thrown. The token lives only as long as the call.
 */
import type { ProviderCatalogSong } from '../../domain/library/online-songs.ts';
import { askService, ServiceError, type ServiceQuestion } from '../../machine/ask-service.ts';
import { readPrivateFile } from '../../machine/read-file.ts';
import { troubleOf } from '../../machine/service-trouble.ts';
import { isWholeText } from '../../shared/control-characters.ts';
import { hasExactKeys, isRecord } from '../../shared/record.ts';
import type { ServiceTrouble } from '../../shared/service-trouble.ts';
import { namesAddress, UNKNOWN_FACTS, UnfitList } from './listed-song.ts';

const LARGEST_PROFILE = 8192;
const LONGEST_MS = 10_000;
const MOST_SONGS = 20;

/** What Stingray has given the host as a developer. */
export interface StingrayProfile {
  readonly apiKey: string;
  readonly deviceId: string;
  readonly languageCode: string;
  readonly countryCode: string;
}

/** Null: this is no usable profile. Its file belongs to the host alone. */
export async function readStingrayProfile(path: string): Promise<StingrayProfile | null> {
  // A file that can't be read, is too large or isn't JSON ends as null here, the same as a profile
  // of the wrong form.
  const profile = await readPrivateFile(path, LARGEST_PROFILE)
    .then((content): unknown => JSON.parse(content.toString()))
    .catch(() => null);
  return isProfile(profile) ? profile : null;
}

function isProfile(value: unknown): value is StingrayProfile {
  // A key too many refuses the profile just as a missing one does.
  if (!isRecord(value) || !hasExactKeys(value, ['apiKey', 'deviceId', 'languageCode', 'countryCode'])) return false;
  const { apiKey, deviceId, languageCode, countryCode } = value;
  return (
    isSecretText(apiKey, 1024) &&
    isWholeText(deviceId, 256) &&
    (languageCode === 'en' || languageCode === 'fr') &&
    typeof countryCode === 'string' &&
    /^[A-Z]{2}$/.test(countryCode)
  );
}

export function isSecretText(value: unknown, longest: number): value is string {
  // Visible ASCII characters without the space. This keeps line breaks out of the request headers,
  // and the `+` refuses an empty text.
  return typeof value === 'string' && value.length <= longest && /^[!-~]+$/.test(value);
}

/** Signs in, searches once, and forgets the way in. */
export async function searchStingray(
  origin: string,
  { apiKey, deviceId, languageCode, countryCode }: StingrayProfile,
  query: string,
): Promise<readonly ProviderCatalogSong[] | ServiceTrouble> {
  // Both requests go through here: they share the API key, the time limit and the rule that only a
  // 200 with a JSON object counts. `await using` releases the reply also when one of the checks
  // throws.
  const ask = async (question: Pick<ServiceQuestion, 'address' | 'method' | 'headers' | 'body'>, largest: number) => {
    await using reply = await askService({
      ...question,
      headers: { 'x-api-key': apiKey, accept: 'application/json', ...question.headers },
      longestMs: LONGEST_MS,
      longestSilenceMs: null,
      signal: null,
      redirects: null,
    });
    if (reply.status !== 200) throw new ServiceError('status', reply.status);
    const answer = await reply.json({ types: null, largest });
    if (!isRecord(answer)) throw new UnfitList('No record.');
    return answer;
  };
  try {
    const { token, duration_ms: duration } = await ask(
      {
        address: `${origin}/v1/login-device`,
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ device_id: deviceId, language_code: languageCode, country_code: countryCode }),
      },
      64 * 1024,
    );
    // The duration must be a positive whole number for the sign-in to count as valid. It isn't
    // used further, as the search follows at once.
    if (!isSecretText(token, 8192) || !Number.isSafeInteger(duration) || Number(duration) < 1) {
      throw new UnfitList('No way in.');
    }
    // Encodes the query, so characters such as "&" in it can't add parameters.
    const words = new URLSearchParams({
      text: query,
      page: '1',
      size: String(MOST_SONGS),
      'search-fields': 'title,artists',
    });
    const { songs } = await ask(
      {
        address: `${origin}/v1/search-songs?${words}`,
        method: 'GET',
        headers: { authorization: `Bearer ${token}` },
        body: null,
      },
      1024 * 1024,
    );
    // No more than the 20 asked for are accepted; a longer answer is refused, not cut.
    if (!Array.isArray(songs) || songs.length > MOST_SONGS) throw new UnfitList('No list.');
    // One damaged song throws and so refuses the whole answer.
    return songs.map((song) => songOf(song, [apiKey, token]));
  } catch (error) {
    return troubleOf(error);
  }
}

/**
 * The secrets are the API key and the token: a text that repeats either of them is refused, so
 * neither can reach the shown songs.
 */
function songOf(value: unknown, secrets: readonly string[]): ProviderCatalogSong {
  // What isn't a record becomes an empty one, whose missing id then fails the check. Artist and
  // duration may be missing or null.
  const { id, title, artist_display_name: artist = null, duration_sec: duration = null } = isRecord(value) ? value : {};
  const isText = (text: unknown, longest: number): text is string =>
    isWholeText(text, longest) && !namesAddress(text) && !secrets.some((secret) => text.includes(secret));
  const isWhole =
    isText(id, 256) &&
    isText(title, 512) &&
    (artist === null || isText(artist, 512)) &&
    (duration === null || (Number.isInteger(duration) && Number(duration) >= 0));
  if (!isWhole) throw new UnfitList('A damaged song.');
  const durationSeconds = duration === null ? null : Number(duration);
  return { ...UNKNOWN_FACTS, provider: 'stingray', id, title, artist, durationSeconds };
}
