import { randomUUID } from 'node:crypto';
import type { ProviderSearchResult } from '../../domain/library/online-songs.ts';
import { validProviderQuery } from '../../domain/settings/provider-query.ts';
import { blacklistOf } from '../../domain/show/allowed-versions.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Subscription } from '../preparation/media-folders.ts';
import type { Running } from '../running.ts';
import type { Account } from './account.ts';

const LIFETIME_MS = 10 * 60_000;

export interface FoundSong {
  readonly title: string;
  readonly artist: string;
}

/** What one service has to offer to those who are signed in. */
export interface SearchService<Song> {
  readonly provider: Subscription;
  readonly label: string;
  ask(query: string, signal: AbortSignal): Promise<readonly Song[]>;
  /** What else the host sees of the songs. Guests don't wait for it. */
  complete?(songs: readonly Song[], signal: AbortSignal): Promise<readonly Song[]>;
  idOf(song: Song): string;
  /** Null: nobody has rated its songs, so a show for all ages has none of them. */
  readonly isForAllAges: ((song: Song) => boolean) | null;
  /** As it comes into the library. */
  toVersion(song: Song, id: string): LibraryVersion;
}

/** The host's last search, as long as its songs may be asked for. */
interface LastSearch<Song> {
  readonly id: string;
  /** Of the account that was asked: the same one after its session was renewed. */
  readonly ended: AbortSignal | undefined;
  readonly until: number;
  readonly songs: readonly Song[];
}

/** Looks for songs with the host's account, for him and for his guests. */
export class AccountSearch<Song extends FoundSong> {
  readonly #running: Running;
  readonly #account: Account;
  readonly #service: SearchService<Song>;
  readonly #unavailable: string;
  #searching = new AbortController();
  #last: LastSearch<Song> | null = null;

  constructor(running: Running, account: Account, service: SearchService<Song>) {
    this.#running = running;
    this.#account = account;
    this.#service = service;
    this.#unavailable = `${service.label} search is unavailable. Check the account in Sources and retry.`;
  }

  /** Another text whenever guests may find something else. */
  get generation(): string {
    return JSON.stringify([this.#account.accountScope, this.#isOpen()]);
  }

  /** For the host. Ends his search before it, whose songs can no longer be asked for. */
  async search(query: unknown): Promise<ProviderSearchResult<Song>> {
    this.cancel();
    const { signal } = this.#searching;
    if (this.#account.status.state !== 'connected') return { status: 'disconnected', songs: [] };
    try {
      const found = await this.#find(query, signal);
      if (found === null) return { status: 'ok', songs: [] };
      const songs = (await this.#service.complete?.(found, signal)) ?? found;
      signal.throwIfAborted();
      this.#last = { id: randomUUID(), ended: this.#account.signIn?.ended, until: Date.now() + LIFETIME_MS, songs };
      return { status: 'ok', searchId: this.#last.id, songs };
    } catch (error) {
      if (!signal.aborted && !(error instanceof Refusal)) this.#running.reportFault(error);
      const status = this.#account.accountScope ? 'unavailable' : 'disconnected';
      return { status, songs: [], message: this.#unavailable };
    }
  }

  /** Ends the host's search. What it has found can no longer be asked for. */
  cancel(): void {
    this.#searching.abort(new Refusal(this.#unavailable));
    this.#searching = new AbortController();
    this.#last = null;
  }

  /** The song as it comes into the library. Null: another search, or another sign-in, has taken the place of this one. */
  version(searchId: string, songId: string, id: string): LibraryVersion | null {
    const last = this.#last;
    const { signIn } = this.#account;
    const isCurrent = last?.id === searchId && last.ended === signIn?.ended && Date.now() <= last.until;
    // An account may be searched and yet have no right to sing.
    if (!isCurrent || !signIn?.mayPlay) return null;
    const song = last.songs.find((found) => this.#service.idOf(found) === songId);
    return song ? this.#service.toVersion(song, id) : null;
  }

  /** With those that the show or a blacklist keeps from them: that may change at any time. The host's search goes on. */
  async songsForGuests(query: string, signal: AbortSignal): Promise<readonly Song[]> {
    return (await this.#ask(query, signal)) ?? [];
  }

  /** Null: such a thing isn't looked for now. */
  async #ask(query: unknown, signal: AbortSignal): Promise<readonly Song[] | null> {
    if (!this.#isOpen() || !validProviderQuery(query)) return null;
    const songs = await this.#service.ask(query.trim(), signal);
    signal.throwIfAborted();
    // The host may have changed the show meanwhile.
    return this.#isOpen() ? songs : null;
  }

  async #find(query: unknown, signal: AbortSignal): Promise<readonly Song[] | null> {
    const songs = await this.#ask(query, signal);
    if (songs === null) return null;
    const { policy, versions } = this.#running.state;
    const blacklist = blacklistOf(this.#running.settings);
    const excluded = new Set(policy.excludeVersionIds);
    const hidden = new Set(versions.flatMap(({ id, source }) => (excluded.has(id) ? this.#idIn(source) : [])));
    return songs.filter(
      (song) =>
        !hidden.has(this.#service.idOf(song)) &&
        !blacklist.isBlocked(song) &&
        (!policy.ageRestricted || this.#service.isForAllAges?.(song)),
    );
  }

  #idIn(source: LibraryVersion['source']): string | readonly never[] {
    if (source?.provider !== this.#service.provider) return [];
    return source.provider === 'karafun' ? source.songId : source.videoId;
  }

  #isOpen(): boolean {
    const { state, settings, shuttingDown } = this.#running;
    const { provider, isForAllAges } = this.#service;
    const { ageRestricted, includeVersionIds } = state.policy;
    const isAllowed = includeVersionIds === null && (isForAllAges !== null || !ageRestricted);
    return isAllowed && !shuttingDown && settings.sourceVisibility[provider];
  }
}
