import { randomUUID } from 'node:crypto';
import type { PartyTymeSong, ProviderSearchResult } from '../../../domain/library/online-songs.ts';
import { validProviderQuery } from '../../../domain/settings/provider-query.ts';
import { blacklistOf } from '../../../domain/show/allowed-versions.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import type { PartyTymeAccount, PartyTymeSignIn } from './party-tyme-account.ts';

const LIFETIME_MS = 10 * 60_000;
const UNAVAILABLE = 'Party Tyme search is unavailable. Check the account in Sources and retry.';

/** The host's last search, as long as its songs may be asked for. */
interface LastSearch {
  readonly id: string;
  readonly signIn: PartyTymeSignIn | null;
  readonly until: number;
  readonly songs: readonly PartyTymeSong[];
}

/** Looks for songs with the host's account, for him and for his guests. */
export class PartyTymeSearch {
  readonly #running: Running;
  readonly #account: PartyTymeAccount;
  #searching = new AbortController();
  #last: LastSearch | null = null;

  constructor(running: Running, account: PartyTymeAccount) {
    this.#running = running;
    this.#account = account;
  }

  /** Another text whenever something else may be found. */
  get basis(): string {
    const { settings, state } = this.#running;
    const { signIn } = this.#account;
    return JSON.stringify([signIn?.accountScope, settings.songBlacklist, settings.artistBlacklist, state.policy]);
  }

  /** For the host. Ends his search before it, whose songs can no longer be asked for. */
  async search(query: unknown): Promise<ProviderSearchResult<PartyTymeSong>> {
    this.cancel();
    const { signal } = this.#searching;
    if (this.#account.status.state !== 'connected') return { status: 'disconnected', songs: [] };
    try {
      const songs = await this.#find(query, signal);
      if (songs === null) return { status: 'ok', songs: [] };
      // The one that holds now: it may have been renewed.
      const { signIn } = this.#account;
      this.#last = { id: randomUUID(), signIn, until: Date.now() + LIFETIME_MS, songs };
      return { status: 'ok', searchId: this.#last.id, songs };
    } catch (error) {
      if (!signal.aborted && !(error instanceof Refusal)) this.#running.reportFault(error);
      return { status: this.#account.signIn ? 'unavailable' : 'disconnected', songs: [], message: UNAVAILABLE };
    }
  }

  /** Ends the host's search. What it has found can no longer be asked for. */
  cancel(): void {
    this.#searching.abort(new Refusal(UNAVAILABLE));
    this.#searching = new AbortController();
    this.#last = null;
  }

  /** The song as it comes into the library. Null: another search, or another account, has taken the place of this one. */
  version(searchId: string, videoId: string, id: string): LibraryVersion | null {
    const last = this.#last;
    const { signIn } = this.#account;
    if (last?.id !== searchId || last?.signIn !== signIn || !signIn?.isPremium || Date.now() > last.until) return null;
    const song = last.songs.find((found) => found.videoId === videoId);
    if (!song) return null;
    const source = { provider: 'partytyme', catalog: 'consumer', videoId: song.videoId } as const;
    return { id, title: song.title, artist: song.artist, rating: 'unrated', source };
  }

  /** Nothing when there is trouble. The host's search goes on. */
  async songsForGuests(query: string, signal: AbortSignal): Promise<readonly PartyTymeSong[]> {
    return (await this.#find(query, signal)) ?? [];
  }

  /** Null: such a thing isn't looked for now. */
  async #find(query: unknown, signal: AbortSignal): Promise<readonly PartyTymeSong[] | null> {
    if (!this.#isOpen() || !validProviderQuery(query)) return null;
    const songs = await this.#account.search(query.trim(), signal);
    signal.throwIfAborted();
    // The host may have changed the show meanwhile.
    if (!this.#isOpen()) return null;
    const { state, settings } = this.#running;
    const blacklist = blacklistOf(settings);
    const excluded = new Set(state.policy.excludeVersionIds);
    const hidden = new Set(
      state.versions.flatMap(({ id, source }) =>
        source?.provider === 'partytyme' && excluded.has(id) ? source.videoId : [],
      ),
    );
    return songs.filter((song) => !hidden.has(song.videoId) && !blacklist.isBlocked(song));
  }

  /** Nobody has rated its songs: they aren't for a show that allows only some. */
  #isOpen(): boolean {
    const { state, settings, shuttingDown } = this.#running;
    const { ageRestricted, includeVersionIds } = state.policy;
    return !shuttingDown && settings.sourceVisibility.partytyme && !ageRestricted && includeVersionIds === null;
  }
}
