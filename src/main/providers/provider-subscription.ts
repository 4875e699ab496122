/*
 * To add a subscription, first name it: in `StreamingSource`, in `SOURCE_IDS` (read there what becomes of saved
 * preferences) and in `DiscoveredResultSelection`, by which a song that was found is asked for. Then a folder beside
 * `karafun` with
 * - an `Access`: how the service lets the host in, and what is asked in his name. Its address stands in `deployment.ts`;
 * - a `SearchService` and a `SongService`: how it finds, fetches and proves songs;
 * - what puts them together, as `createKaraFun` does, for the list in `karaoke-providers.ts`.
 *
 * `npm run check` names the rest, a line or two in each of some twenty files. It doesn't name
 * - what the host sees of his account: its channels in `src/bridges/karaoke-providers.ts`, its state and its panel in
 *   `ui/src/renderer/providers`, and the panel's place in `sources-view.tsx`;
 * - how he finds its songs: `search-online.tsx` says that;
 * - what scripts read of the account: "providers.status" in `control-operations.ts`.
 */

import type { ProviderAccountStatus } from '../../bridges/karaoke-providers.ts';
import type { ListenerMember } from '../../bridges/members.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Subscription } from '../preparation/media-folders.ts';
import type { SongSupplier } from '../preparation/song-supplier.ts';
import type { Running } from '../running.ts';
import type { Account, SignIn } from './account.ts';
import type { AccountSearch, FoundSong } from './account-search.ts';
import { chooseCredentials, type ProviderCredentials } from './credentials.ts';

/** How a service lets the host in. `Page`: null where it has a page of its own for that. */
export interface Access<Status extends ProviderAccountStatus, Page = never> {
  readonly account: Account<SignIn, Status>;
  /** What comes of it is the account's status. */
  connect(login: ProviderCredentials | Page): Promise<void>;
  /** Signs in again with what was saved. */
  restore(): Promise<void>;
}

interface Parts<Song extends FoundSong, Status extends ProviderAccountStatus, Page> {
  readonly provider: Subscription;
  readonly access: Access<Status, Page>;
  readonly search: AccountSearch<Song>;
  readonly songs: SongSupplier & { accountChanged(): void; shutdown(): Promise<void> };
  /** Where the host window hears of the account. */
  readonly listener: ListenerMember<readonly [Status]>;
  /** Of the dialog in which the host chooses the file with his login. */
  readonly title: string;
}

/** What the host has at a service that he pays for: his account, its search and its songs. */
export class ProviderSubscription<Song extends FoundSong, Status extends ProviderAccountStatus, Page = never> {
  readonly account: Account<SignIn, Status>;
  readonly search: AccountSearch<Song>;
  readonly songs: Parts<Song, Status, Page>['songs'];
  readonly #running: Running;
  readonly #parts: Parts<Song, Status, Page>;
  #isChoosing = false;

  constructor(running: Running, parts: Parts<Song, Status, Page>) {
    this.#running = running;
    this.#parts = parts;
    this.account = parts.access.account;
    this.search = parts.search;
    this.songs = parts.songs;
    this.account.changed = () => {
      if (running.shuttingDown) return;
      running.tellHost(parts.listener, this.account.status);
      this.songs.accountChanged();
    };
  }

  /** Its songs are shown from then on. */
  async signIn(login: ProviderCredentials | Page): Promise<void> {
    const { provider, access } = this.#parts;
    await access.connect(login);
    if (!this.account.signIn) return;
    await this.#running.changeSettings(({ sourceVisibility }) =>
      sourceVisibility[provider] ? null : { sourceVisibility: { ...sourceVisibility, [provider]: true } },
    );
  }

  /** The same, with a file that the host chooses. */
  async signInWithFile(): Promise<void> {
    if (this.#isChoosing) throw new Refusal('Another connection is already being opened.');
    this.#isChoosing = true;
    const login = await chooseCredentials(this.#running, this.#parts.title).finally(() => {
      this.#isChoosing = false;
    });
    if (login) await this.signIn(login);
  }

  /** Signs in again with what was saved. */
  restore(): Promise<void> {
    return this.#parts.access.restore();
  }

  async shutdown(): Promise<void> {
    this.search.cancel();
    this.account.close();
    await this.songs.shutdown();
  }
}
