import { join } from 'node:path';
import { karaokeProviders as channel } from '../../../bridges/karaoke-providers.ts';
import type { KaraFunSong } from '../../../domain/library/online-songs.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import { AccountSearch } from '../account-search.ts';
import { chooseCredentials, type ProviderCredentials } from '../credentials.ts';
import { CREDENTIALS, SESSION, Vault } from '../vault.ts';
import type { VaultKey } from '../vault-key.ts';
import { KaraFunAccount } from './karafun-account.ts';
import { searchedKaraFun } from './karafun-search.ts';
import { KaraFunSongs } from './karafun-songs.ts';
import { signInOnPage } from './sign-in-page.ts';

/** The host's subscription at KaraFun. */
export class KaraFun {
  readonly account: KaraFunAccount;
  readonly search: AccountSearch<KaraFunSong>;
  readonly songs: KaraFunSongs;
  readonly #running: Running;
  #isChoosing = false;

  constructor(running: Running, services: Uses<'mediaFolders' | 'preparation'>, key: VaultKey) {
    const inProfile = (name: string) => join(running.profileFolder, name);
    this.#running = running;
    this.account = new KaraFunAccount({
      service: () => running.deployment.karaFun,
      signIn(credentials, signal) {
        const { karaFun } = running.deployment;
        if (!karaFun) throw new Refusal('KaraFun is unavailable.');
        return signInOnPage(running.desktop, karaFun, credentials, signal);
      },
      sessions: new Vault(inProfile('karafun-session.bin'), key, SESSION),
      credentials: new Vault(inProfile('karafun-credentials.bin'), key, CREDENTIALS),
      changed: () => {
        if (running.shuttingDown) return;
        running.tellHost(channel.karaFun.subscribe, this.account.status);
        this.songs.accountChanged();
      },
      reportFault: running.reportFault,
    });
    this.search = new AccountSearch(running, searchedKaraFun(this.account));
    this.songs = new KaraFunSongs(running, services, this.account);
  }

  /** On KaraFun's own page. Its songs are shown from then on. */
  signIn(): Promise<void> {
    return this.#connect(null);
  }

  /** The same, with the form filled from a file that the host chooses. */
  async signInWithFile(): Promise<void> {
    if (this.#isChoosing) throw new Refusal('Another connection is already being opened.');
    this.#isChoosing = true;
    const login = await chooseCredentials(this.#running, 'Choose KaraFun credentials').finally(() => {
      this.#isChoosing = false;
    });
    if (login) await this.#connect(login);
  }

  async #connect(login: ProviderCredentials | null): Promise<void> {
    await this.account.connect(login);
    if (!this.account.signIn) return;
    await this.#running.changeSettings(({ sourceVisibility }) =>
      sourceVisibility.karafun ? null : { sourceVisibility: { ...sourceVisibility, karafun: true } },
    );
  }

  async shutdown(): Promise<void> {
    this.search.cancel();
    this.account.close();
    await this.songs.shutdown();
  }
}
