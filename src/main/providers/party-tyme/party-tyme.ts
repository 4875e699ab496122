/*
 * Puts the Party Tyme provider together. One access object is made first and shared: the
 * subscription takes it whole, while search and songs get both its account and a service that asks
 * through it.
 */
import { karaokeProviders as channel } from '../../../bridges/karaoke-providers.ts';
import type { CheckSongFile } from '../../media/check-song-file.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import { AccountSearch } from '../account-search.ts';
import { AccountSongs } from '../account-songs.ts';
import { ProviderSubscription } from '../provider-subscription.ts';
import type { VaultKey } from '../vault-key.ts';
import { PartyTymeAccess } from './party-tyme-access.ts';
import { partyTymeSearch } from './party-tyme-search.ts';
import { partyTymeSongs } from './party-tyme-songs.ts';

export type PartyTyme = ReturnType<typeof createPartyTyme>;

export function createPartyTyme(
  running: Running,
  services: Uses<'mediaFolders' | 'preparation'>,
  check: CheckSongFile,
  key: VaultKey,
) {
  // There must be just one. With a second, search or songs would follow an account of their own
  // and miss the sign-in that the subscription makes.
  const access = new PartyTymeAccess(running, key);
  return new ProviderSubscription(running, {
    provider: 'partytyme',
    access,
    search: new AccountSearch(running, access.account, partyTymeSearch(access)),
    songs: new AccountSongs(running, services, access.account, partyTymeSongs(running, access, check)),
    listener: channel.partyTyme.subscribe,
    title: 'Choose Party Tyme consumer credentials',
  });
}
