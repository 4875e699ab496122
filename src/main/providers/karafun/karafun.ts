import { karaokeProviders as channel } from '../../../bridges/karaoke-providers.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import { AccountSearch } from '../account-search.ts';
import { AccountSongs } from '../account-songs.ts';
import { ProviderSubscription } from '../provider-subscription.ts';
import type { VaultKey } from '../vault-key.ts';
import { KaraFunAccess } from './karafun-access.ts';
import { karaFunSearch } from './karafun-search.ts';
import { karaFunSongs } from './karafun-songs.ts';

export type KaraFun = ReturnType<typeof createKaraFun>;

export function createKaraFun(
  running: Running,
  services: Uses<'mediaFolders' | 'preparation' | 'providerCatalogs'>,
  key: VaultKey,
) {
  const access = new KaraFunAccess(running, key);
  return new ProviderSubscription(running, {
    provider: 'karafun',
    access,
    search: new AccountSearch(running, access.account, karaFunSearch(access, services)),
    songs: new AccountSongs(running, services, access.account, karaFunSongs(running, access)),
    listener: channel.karaFun.subscribe,
    title: 'Choose KaraFun credentials',
  });
}
