import { systemSecrets } from '../../platform/secret-store.ts';
import { APPLICATION_NAME } from '../../shared/product-names.ts';
import type { CheckSongFile } from '../media/check-song-file.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { createKaraFun, type KaraFun } from './karafun/karafun.ts';
import { createPartyTyme, type PartyTyme } from './party-tyme/party-tyme.ts';
import { VaultKey } from './vault-key.ts';

interface Subscriptions {
  readonly karaFun: KaraFun;
  readonly partyTyme: PartyTyme;
}

/** The host's subscriptions: accounts, searches and the preparation of their recordings. */
export interface KaraokeProviders extends Subscriptions {
  /** Signs in again with what was saved; nobody waits for it. */
  restoreSignIns(): void;
  /** Results that are already shown can no longer be requested. */
  invalidateSearches(): void;
  /** Resolves when no recording is being prepared any more. What was saved of the sign-ins stays. */
  shutdown(): Promise<void>;
}

export function createKaraokeProviders(
  running: Running,
  services: Uses<'mediaFolders' | 'preparation' | 'providerCatalogs'>,
  check: CheckSongFile,
): KaraokeProviders {
  const key = new VaultKey(systemSecrets(APPLICATION_NAME));
  const subscriptions: Subscriptions = {
    karaFun: createKaraFun(running, services, key),
    partyTyme: createPartyTyme(running, services, check, key),
  };
  const all = Object.values(subscriptions);
  return {
    ...subscriptions,
    restoreSignIns() {
      for (const subscription of all) subscription.restore().catch(running.reportFault);
    },
    invalidateSearches() {
      for (const { search } of all) search.cancel();
    },
    async shutdown() {
      await Promise.all(all.map((subscription) => subscription.shutdown()));
    },
  };
}
