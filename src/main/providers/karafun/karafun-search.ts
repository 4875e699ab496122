import { randomUUID } from 'node:crypto';
import { searchSongs } from '../../../catalog/karafun/songs.ts';
import { ratingOf } from '../../../domain/library/found-rows.ts';
import type { KaraFunSong, ProviderSearchResult } from '../../../domain/library/online-songs.ts';
import { validProviderQuery } from '../../../domain/settings/provider-query.ts';
import { blacklistOf } from '../../../domain/show/allowed-versions.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import type { KaraFunAccount, KaraFunSignIn } from './karafun-account.ts';

const LIFETIME_MS = 10 * 60_000;
const UNAVAILABLE = 'KaraFun search is unavailable. Check the account in Sources and retry.';

/** The host's last search, as long as its songs may be asked for. */
interface LastSearch {
  readonly id: string;
  readonly signIn: KaraFunSignIn | null;
  readonly until: number;
  readonly songs: readonly KaraFunSong[];
}

/** Looks for songs with the host's account, for him and for his guests. */
export class KaraFunSearch {
  readonly #running: Running;
  readonly #account: KaraFunAccount;
  #searching = new AbortController();
  #last: LastSearch | null = null;

  constructor(running: Running, account: KaraFunAccount) {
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
  async search(query: unknown): Promise<ProviderSearchResult<KaraFunSong>> {
    this.cancel();
    const { signal } = this.#searching;
    const { signIn } = this.#account;
    if (!signIn) return { status: 'disconnected', songs: [] };
    try {
      const songs = await this.#find(query, signal);
      if (songs === null) return { status: 'ok', songs: [] };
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

  /** The song as it comes into the library. Null: another search, or another sign-in, has taken the place of this one. */
  version(searchId: string, songId: string, id: string): LibraryVersion | null {
    const last = this.#last;
    const { signIn } = this.#account;
    if (!signIn || last?.id !== searchId || last.signIn !== signIn || Date.now() > last.until) return null;
    const song = last.songs.find((found) => found.songId === songId);
    if (!song) return null;
    const { title, artist, isDuet, explicit, catalog, dateAdded } = song;
    return {
      id,
      title,
      artist,
      rating: ratingOf(explicit),
      source: { provider: 'karafun', catalog, songId },
      ...(isDuet !== undefined && { isDuet }),
      ...(dateAdded !== undefined && { releaseDate: dateAdded }),
    };
  }

  /** Nothing when there is trouble. The host's search goes on. */
  async songsForGuests(query: string, signal: AbortSignal): Promise<readonly KaraFunSong[]> {
    return (await this.#find(query, signal)) ?? [];
  }

  /** Null: such a thing isn't looked for now. */
  async #find(query: unknown, signal: AbortSignal): Promise<readonly KaraFunSong[] | null> {
    if (!this.#isOpen() || !validProviderQuery(query)) return null;
    const songs = await this.#account.ask(signal, (ask) => searchSongs(ask, query));
    signal.throwIfAborted();
    // The host may have changed the show meanwhile.
    if (!this.#isOpen()) return null;
    const { state, settings } = this.#running;
    const blacklist = blacklistOf(settings);
    const excluded = new Set(state.policy.excludeVersionIds);
    const hidden = new Set(
      state.versions.flatMap(({ id, source }) =>
        source?.provider === 'karafun' && excluded.has(id) ? source.songId : [],
      ),
    );
    return songs.filter(
      (song) =>
        !hidden.has(song.songId) &&
        !blacklist.isBlocked(song) &&
        (!state.policy.ageRestricted || song.explicit === false),
    );
  }

  #isOpen(): boolean {
    const { state, settings, shuttingDown } = this.#running;
    return !shuttingDown && settings.sourceVisibility.karafun && state.policy.includeVersionIds === null;
  }
}
