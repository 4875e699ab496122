import { createHash } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { askService } from '../../machine/ask-service.ts';
import { troubleOf } from '../../machine/service-trouble.ts';
import type { ServiceTrouble } from '../../shared/service-trouble.ts';
import type { CatalogProfile } from './catalog-profile.ts';
import { type AnswerKind, SavedAnswers } from './saved-answers.ts';
import {
  parseSharedPage,
  parseSharedSummary,
  type SharedPage,
  type SharedSummary,
  SONGS_IN_A_LARGE_PAGE,
  SONGS_IN_A_PAGE,
} from './shared-answers.ts';

/** The service is given up after so long without a word: a slow line may take its time. */
const SILENCE_MS = 10_000;
const LONGEST_MS = 60_000;
/** So long before a saved answer takes the place of one that is still to come. */
const PATIENCE_MS = 1000;
/** A disk that takes longer will do it yet: nobody waits for it. */
const SAVING_MS = 250;
const FRESH_MS = 24 * 60 * 60_000;
const LARGEST_REPLY = 1024 * 1024;

export interface SharedQuery {
  /** Empty when an artist or a brand is looked through. */
  readonly query: string;
  readonly artist: string;
  readonly brandSlug: string;
  readonly cursor: string | null;
}

export type SharedTrouble = ServiceTrouble | 'forbidden';
type Denial = 'unauthorized' | 'forbidden';

export interface ReadyAnswer<Value> {
  readonly status: 'ready';
  readonly value: Value;
  /** "cache": an earlier answer. */
  readonly source: 'remote' | 'cache';
  readonly fetchedAt: number;
  /** Nobody can say whether the catalog is still up to date. */
  readonly stale: boolean;
  readonly cachePersisted: boolean;
}

export type SharedAnswer<Value> = ReadyAnswer<Value> | { readonly status: SharedTrouble };

type Reply = SharedPage | SharedSummary;

interface Question<Value> {
  readonly kind: AnswerKind;
  /** Its answer is saved under the hash of this text. */
  readonly text: string;
  readonly path: string;
  readonly parse: (reply: unknown) => Value | null;
}

/** Asks the shared catalog with one profile. What was answered before is there without a line, too. */
export class SharedClient {
  readonly #profile: CatalogProfile;
  readonly #saved: SavedAnswers;
  readonly #closing: AbortSignal;
  /** The profile was refused, and nothing has worked since. */
  #denied: Denial | null = null;
  #denials = 0;

  constructor(profile: CatalogProfile, file: string, closing: AbortSignal) {
    const { origin, token } = profile;
    this.#profile = profile;
    this.#saved = new SavedAnswers(file, hashOf(JSON.stringify(token === null ? ['public', origin] : [origin, token])));
    this.#closing = closing;
  }

  /** `keeps`: the answer is saved for nights without a line. */
  search(query: SharedQuery, keeps: boolean): Promise<SharedAnswer<SharedPage>> {
    return this.#ask(searchFor(query, SONGS_IN_A_PAGE), keeps);
  }

  /** A large page, only as the service has it now. */
  browse(query: SharedQuery, signal: AbortSignal): Promise<SharedPage | SharedTrouble> {
    return this.#fetch(searchFor(query, SONGS_IN_A_LARGE_PAGE), signal);
  }

  status(): Promise<SharedAnswer<SharedSummary>> {
    return this.#ask({ kind: 'status', text: 'status', path: '/status', parse: parseSharedSummary }, true);
  }

  async #ask<Value extends Reply>(question: Question<Value>, keeps: boolean): Promise<SharedAnswer<Value>> {
    const denials = this.#denials;
    const fresh = this.#askAnew(question, keeps);
    const saved = await this.#saved.get(question.kind, hashOf(question.text));
    // Saved are all members side by side.
    const value = saved && question.parse({ metadata: saved.value, ...saved.value });
    if (!value) return fresh;
    // What comes later is kept for the next time.
    const answer = await Promise.race([fresh, wait(PATIENCE_MS, null, { ref: false })]);
    if (answer && !isPassing(answer.status)) return answer;
    const { fetchedAt, isOnDisk: cachePersisted } = saved;
    return (
      this.#deniedSince(denials) ?? { status: 'ready', value, source: 'cache', fetchedAt, stale: true, cachePersisted }
    );
  }

  async #askAnew<Value extends Reply>(question: Question<Value>, keeps: boolean): Promise<SharedAnswer<Value>> {
    const denials = this.#denials;
    const reply = await this.#fetch(question, this.#closing);
    // Whoever was refused meanwhile is shown nothing, whichever answer was quicker.
    const denied = this.#deniedSince(denials);
    if (denied) return denied;
    if (typeof reply === 'string') {
      if (reply === 'unauthorized' || reply === 'forbidden') {
        this.#denied = reply;
        this.#denials += 1;
        await this.#saved.clear();
      }
      return { status: reply };
    }
    this.#denied = null;
    const fetchedAt = Date.now();
    const saving = keeps && this.#saved.put(question.kind, hashOf(question.text), reply, fetchedAt);
    const cachePersisted = await Promise.race([saving, wait(SAVING_MS, true, { ref: false })]);
    const stale = reply.lastSuccess === null || fetchedAt - reply.lastSuccess > FRESH_MS;
    return (
      this.#deniedSince(denials) ?? {
        status: 'ready',
        value: reply,
        source: 'remote',
        fetchedAt,
        stale,
        cachePersisted,
      }
    );
  }

  async #fetch<Value extends Reply>(
    { path, parse }: Question<Value>,
    signal: AbortSignal,
  ): Promise<Value | SharedTrouble> {
    const { origin, token } = this.#profile;
    const routes = token === null ? '/v1/catalog/public' : '/v1/catalog';
    try {
      await using reply = await askService({
        address: `${origin}${routes}${path}`,
        method: 'GET',
        headers: { accept: 'application/json', ...(token !== null && { authorization: `Bearer ${token}` }) },
        body: null,
        longestMs: LONGEST_MS,
        longestSilenceMs: SILENCE_MS,
        signal,
        redirects: null,
      });
      if (reply.status !== 200) return troubleOfReply(reply.status);
      return parse(await reply.json({ types: ['application/json'], largest: LARGEST_REPLY })) ?? 'invalid-response';
    } catch (error) {
      return troubleOf(error);
    }
  }

  #deniedSince(denials: number): { readonly status: Denial } | null {
    return this.#denials !== denials && this.#denied ? { status: this.#denied } : null;
  }
}

function searchFor({ query, artist, brandSlug, cursor }: SharedQuery, songs: number): Question<SharedPage> {
  const values = new URLSearchParams({ q: query, limit: String(songs) });
  for (const [name, value] of Object.entries({ artist, brand: brandSlug, cursor })) if (value) values.set(name, value);
  return {
    kind: 'search',
    // Other programs find saved answers by it, too: its members keep their names and their order.
    text: JSON.stringify({ q: query, artist, brand: brandSlug, cursor, limit: songs }),
    path: `/tracks?${values}`,
    parse: (reply) => parseSharedPage(reply, songs),
  };
}

export function troubleOfReply(status: number): SharedTrouble {
  if (status === 401) return 'unauthorized';
  if (status === 403) return 'forbidden';
  if (status === 429) return 'rate-limited';
  return status >= 500 ? 'unavailable' : 'invalid-response';
}

/** The service may answer again in a while. */
function isPassing(status: SharedTrouble | 'ready'): boolean {
  return status === 'unavailable' || status === 'timed-out' || status === 'rate-limited';
}

function hashOf(text: string): string {
  return createHash('sha256').update(text).digest('hex');
}
