import { join } from 'node:path';
import { karaokeProviders as channel } from '../../../bridges/karaoke-providers.ts';
import { PartyTymeApi } from '../../../catalog/party-tyme/consumer-api.ts';
import type { PartyTymeSong } from '../../../domain/library/online-songs.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { remembered } from '../../../shared/remembered.ts';
import type { PartyTymePlaces } from '../../deployment.ts';
import type { CheckSongFile } from '../../media/check-song-file.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import { AccountSearch } from '../account-search.ts';
import { chooseCredentials } from '../credentials.ts';
import { CREDENTIALS, SESSION, Vault } from '../vault.ts';
import type { VaultKey } from '../vault-key.ts';
import { PartyTymeAccount } from './party-tyme-account.ts';
import { searchedPartyTyme } from './party-tyme-search.ts';
import { PartyTymeSongs } from './party-tyme-songs.ts';

/** The host's subscription at Party Tyme. */
export class PartyTyme {
  readonly account: PartyTymeAccount;
  readonly search: AccountSearch<PartyTymeSong>;
  readonly songs: PartyTymeSongs;
  readonly #running: Running;
  #isChoosing = false;

  constructor(running: Running, services: Uses<'mediaFolders' | 'preparation'>, check: CheckSongFile, key: VaultKey) {
    const apiAt = remembered((places: PartyTymePlaces) => new PartyTymeApi(places));
    const inProfile = (name: string) => join(running.profileFolder, name);
    this.#running = running;
    this.account = new PartyTymeAccount({
      api() {
        const { partyTyme } = running.deployment;
        return partyTyme && apiAt(partyTyme);
      },
      sessions: new Vault(inProfile('partytyme-session.bin'), key, SESSION),
      credentials: new Vault(inProfile('partytyme-credentials.bin'), key, CREDENTIALS),
      scopeFor: (username) => key.scopeFor(username),
      changed: () => {
        if (running.shuttingDown) return;
        running.tellHost(channel.partyTyme.subscribe, this.account.status);
        this.songs.accountChanged();
      },
      reportFault: running.reportFault,
    });
    this.search = new AccountSearch(running, searchedPartyTyme(this.account));
    this.songs = new PartyTymeSongs(running, services, this.account, check);
  }

  /** With a file that the host chooses; its songs are shown from then on. */
  async signIn(): Promise<void> {
    if (this.#isChoosing) throw new Refusal('Another connection is already being opened.');
    this.#isChoosing = true;
    const login = await chooseCredentials(this.#running, 'Choose Party Tyme consumer credentials').finally(() => {
      this.#isChoosing = false;
    });
    if (!login) return;
    await this.account.connect(login);
    if (!this.account.signIn) return;
    await this.#running.changeSettings(({ sourceVisibility }) =>
      sourceVisibility.partytyme ? null : { sourceVisibility: { ...sourceVisibility, partytyme: true } },
    );
  }

  async shutdown(): Promise<void> {
    this.search.cancel();
    this.account.close();
    await this.songs.shutdown();
  }
}
