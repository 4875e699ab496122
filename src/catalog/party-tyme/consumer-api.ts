/*
 * Signs in to the streaming service, checks the subscription, searches its songs and finds where a
 * video lies. A sign-in reads the site's own page first, then authenticates with what that page
 * gave, and hands the session to the caller, who passes it to the other methods. The class itself
 * keeps only the addresses. Pages and questions run through one exchange, which bounds the size of
 * a reply and turns failures into reasons. What the replies mean is decided by the readers in
 * `replies.ts`.
 */
import type { PartyTymeSong } from '../../domain/library/online-songs.ts';
import { askService, ServiceError } from '../../machine/ask-service.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import {
  isOpenVideo,
  type PartyTymeSession,
  readPremium,
  readSession,
  readSiteSettings,
  readSongs,
  readVideoAddress,
} from './replies.ts';

export interface PartyTymeAddresses {
  /**
   * Paths are joined on with a slash, so neither origin may end in one.
   */
  readonly siteOrigin: string;
  readonly apiOrigin: string;
  /** Where its videos lie. The first is named by its player; the other only by the first. */
  readonly videoOrigins: readonly string[];
}

/**
 * The keys are also the type of `reason`, so a new reason starts with its message here.
 */
const TROUBLES = {
  unavailable: 'Party Tyme could not be reached. Check the connection and retry.',
  'invalid-response': 'Party Tyme returned an unsupported response. Reconnect or retry later.',
  credentials:
    'Party Tyme did not accept the saved username and password. Choose credentials for the consumer Party Tyme Karaoke service.',
  expired: 'Sign in to Party Tyme in Sources before playing this recording.',
  'not-entitled': 'An active Party Tyme consumer Premium subscription is required for this playback connection.',
};

/**
 * The message follows from `reason`. `cause` holds the failure beneath it when there was one, and
 * null otherwise.
 */
export class PartyTymeError extends Refusal {
  readonly reason: keyof typeof TROUBLES;

  constructor(reason: PartyTymeError['reason'], cause: unknown = null) {
    super(TROUBLES[reason], { cause });
    this.reason = reason;
  }
}

type Fields = Readonly<Record<string, string>>;

const LARGEST_SITE = 1024 * 1024;
const LARGEST_REPLY = 2 * 1024 * 1024;
const LARGEST_PLAYER = 512 * 1024;
const DEVICE: Fields = { device_type: 'desktop', platform: 'web', partner: 'internal', language: 'en' };

/** The streaming service as its own website asks it. Everything fails with a `PartyTymeError`, or with the signal's reason. */
export class PartyTymeApi {
  readonly #addresses: PartyTymeAddresses;

  constructor(addresses: PartyTymeAddresses) {
    this.#addresses = addresses;
  }

  async signIn(login: { readonly username: string; readonly password: string }, signal: AbortSignal) {
    const { siteOrigin, apiOrigin } = this.#addresses;
    // This has to come first: the version and the client token found here go out with the question
    // that authenticates.
    const site = readSiteSettings(await this.#page(`${siteOrigin}/`, LARGEST_SITE, signal), apiOrigin);
    if (!site) throw new PartyTymeError('invalid-response');
    // The service wants both encoded, and the form does it once more.
    const fields = { username: formEncoded(login.username), password: formEncoded(login.password) };
    const reply = await this.#ask('authenticate', site, fields, signal);
    // The token comes from an unchecked reply, so the whole session is read again. A missing or
    // blank `auth_token` gives null.
    const session = readSession({ ...site, authToken: reply.auth_token });
    if (!session) throw new PartyTymeError('invalid-response');
    // An account without Premium still signs in and gets false here. Only a reply that doesn't
    // know the user makes this throw.
    return { session, isPremium: await this.isPremium(session, signal) };
  }

  /** Whether the subscription includes playing; also the proof that a session still holds. */
  async isPremium(session: PartyTymeSession, signal: AbortSignal): Promise<boolean> {
    const isPremium = readPremium(await this.#ask('getconfiguration', session, {}, signal));
    if (isPremium === null) throw new PartyTymeError('expired');
    return isPremium;
  }

  /** The service knows only whole texts: where it finds nothing, the longest word is looked for, and the others in its songs. */
  async search(session: PartyTymeSession, query: string, signal: AbortSignal): Promise<readonly PartyTymeSong[]> {
    const find = async (key: string) => {
      const kind = { object_type: 'video', video_type: 'non_episode', start: '0', max: '100' };
      const songs = readSongs(await this.#ask('search', session, { key, ...kind }, signal));
      if (!songs) throw new PartyTymeError('invalid-response');
      return songs;
    };
    const found = await find(query);
    const words = wordsOf(query);
    const longest = words.reduce((best, word) => (word.length > best.length ? word : best), '');
    // The second search is skipped when the first found something, when there is only one word or
    // more than 20, and when even the longest word has fewer than three characters.
    if (found.length > 0 || words.length < 2 || words.length > 20 || longest.length < 3) return found;
    // For "blue kettle ana" the service is asked for "kettle". A song "Blue Kettles" by Ana stays,
    // since each word asked for begins one of its words; "Kettle" by another artist goes. Of
    // equally long words the first is taken.
    return (await find(longest)).filter(({ artist, title }) => {
      const known = wordsOf(`${artist} ${title}`);
      return words.every((word) => known.some((candidate) => candidate.startsWith(word)));
    });
  }

  /** Where a video lies for a while. Only an account with Premium may use it. */
  async videoAddress(session: PartyTymeSession, videoId: string, signal: AbortSignal): Promise<URL> {
    const { siteOrigin, apiOrigin, videoOrigins } = this.#addresses;
    const question = new URLSearchParams({
      version: session.version,
      auth_token: session.authToken,
      ...(session.clientToken !== undefined && { cs_auth_token: session.clientToken }),
      ...DEVICE,
      permissions: 'PR',
      id: videoId,
      div_id: 'video_player',
      mute: 'true',
      image_width: '1280',
      // Encoded twice, too.
      content_page_url: encodeURIComponent(`${siteOrigin}/node/${videoId}`),
      timestamp: unixSeconds(),
    });
    // Not awaited yet, so both questions run together. If the video turns out not to be open, this
    // promise is never awaited, and without the empty `catch` its failure would be an unhandled
    // rejection. The `await` further down still throws that failure.
    const player = this.#page(`${apiOrigin}/embeddedVideoPlayer?${question}`, LARGEST_PLAYER, signal);
    // It is asked for at the same time, and counts only when the video is open.
    player.catch(() => {});
    const reply = await this.#ask('search', session, { id: videoId, object_type: 'video' }, signal);
    if (!isOpenVideo(reply, videoId)) throw new PartyTymeError('not-entitled');
    const address = readVideoAddress(await player, videoOrigins[0] ?? '');
    if (!address) throw new PartyTymeError('invalid-response');
    return address;
  }

  /**
   * Any status outside 200 to 299 means "unavailable" here, even 401. Whether the session still
   * holds is judged by `#ask`.
   */
  async #page(address: string, largest: number, signal: AbortSignal): Promise<string> {
    const headers = {
      'user-agent': 'TarnwickMelvane (consumer account connection)',
      referer: `${this.#addresses.siteOrigin}/`,
      accept: '*/*',
    };
    return await this.#exchange({ address, method: 'GET', headers, body: null }, largest, signal, () => 'unavailable');
  }

  /**
   * `session` is partial because a sign-in knows only the site's settings. Tokens that are
   * undefined are left out, as the form would otherwise carry the text "undefined". `fields` come
   * last and would replace a common field of the same name.
   */
  async #ask(
    action: 'authenticate' | 'getconfiguration' | 'search',
    session: Partial<PartyTymeSession>,
    fields: Fields,
    signal: AbortSignal,
  ): Promise<Readonly<Record<string, unknown>>> {
    const { siteOrigin, apiOrigin } = this.#addresses;
    const { version = '', authToken, clientToken } = session;
    const body = new URLSearchParams({
      version,
      ...DEVICE,
      connection: 'wifi',
      timestamp: unixSeconds(),
      timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
      ...(authToken !== undefined && { auth_token: authToken }),
      ...(clientToken !== undefined && { cs_auth_token: clientToken }),
      ...fields,
    });
    const headers = {
      'content-type': 'application/x-www-form-urlencoded',
      referer: `${siteOrigin}/`,
      origin: siteOrigin,
    };
    // The same refusal means wrong credentials at a sign-in and an ended session at any other
    // question.
    const refusal = action === 'authenticate' ? 'credentials' : 'expired';
    // 401 is a refusal for every action, but 403 only at a sign-in. Elsewhere 403 counts as
    // "unavailable", so it doesn't send the user to sign in again.
    const text = await this.#exchange(
      { address: `${apiOrigin}/${action}`, method: 'POST', headers, body: body.toString() },
      LARGEST_REPLY,
      signal,
      (status) => (status === 401 || (status === 403 && action === 'authenticate') ? refusal : 'unavailable'),
    );
    const reply = recordIn(text);
    if (!reply) throw new PartyTymeError('invalid-response');
    // A refusal can also arrive with a good status, as an `error` in the reply.
    if (reply.error) throw new PartyTymeError(refusal);
    return reply;
  }

  /**
   * Each caller says through `troubleOf` what a bad status means to it. Failures of the connection
   * and of the text are sorted here.
   */
  async #exchange(
    question: Pick<Parameters<typeof askService>[0], 'address' | 'method' | 'headers' | 'body'>,
    largest: number,
    signal: AbortSignal,
    troubleOf: (status: number) => PartyTymeError['reason'],
  ): Promise<string> {
    try {
      // `await using` disposes of the reply on each way out of the block, also when the status
      // makes it throw before the text is read.
      await using reply = await askService({
        ...question,
        longestMs: null,
        longestSilenceMs: null,
        signal,
        redirects: null,
      });
      if (reply.status < 200 || reply.status > 299) throw new PartyTymeError(troubleOf(reply.status));
      return await reply.text({ types: null, largest });
    } catch (error) {
      // Lets the `PartyTymeError` thrown for a bad status pass unchanged.
      if (!(error instanceof ServiceError)) throw error;
      // Goes before the sorting below: a question that was called off fails with the signal's own
      // reason, not as "unavailable".
      signal.throwIfAborted();
      // The service did answer, but with too much or with unfit text, so trying the connection
      // again wouldn't help.
      const isUnfit = error.reason === 'length' || error.reason === 'text';
      throw new PartyTymeError(isUnfit ? 'invalid-response' : 'unavailable', error);
    }
  }
}

const unixSeconds = () => String(Math.floor(Date.now() / 1000));

/**
 * "a b&" becomes "a+b%26" here, and the form's own encoding then makes "a%2Bb%2526" of it.
 */
const formEncoded = (text: string) => new URLSearchParams({ text }).toString().slice('text='.length);

/**
 * Broken JSON and JSON that is no record both give null, so `#ask` has one case to handle.
 */
function recordIn(text: string): Readonly<Record<string, unknown>> | null {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

/**
 * NFKD parts letters from their accents, which are then dropped. Apostrophes are dropped too
 * instead of dividing a word: "Don’t, Café" gives "dont" and "cafe". Queries and songs must both
 * pass through here to be comparable.
 */
function wordsOf(text: string): readonly string[] {
  return text
    .normalize('NFKD')
    .replace(/[\p{M}'’]+/gu, '')
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .filter((word) => word !== '');
}
