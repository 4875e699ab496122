import type { GuestCatalogPage, GuestSnapshot } from '../../../remote/guest-records.ts';
import type { Running } from '../../running.ts';
import type { GuestQueueStore } from '../../store/store.ts';
import type { GuestAccess } from './guest-access.ts';
import { GuestAdmissions } from './guest-admissions.ts';
import { type GuestCommandPorts, GuestCommands } from './guest-commands.ts';
import { GuestReceipts } from './guest-receipts.ts';
import { GuestRegister } from './guest-register.ts';
import { GuestShow } from './guest-show.ts';

/**
 * The one place where guests change the show. Its rooms are told apart by their scope, '' for the one in the local network.
 * Nobody else needs it: a room works through its `GuestRoom`.
 */
export interface RemoteQueue {
  readonly admissions: GuestAdmissions;
  readonly commands: GuestCommands;
  readonly reading: GuestReading;
}

/** What guests see. */
export interface GuestReading {
  snapshot(session: unknown, scope: string): GuestSnapshot;
  catalog(session: unknown, offset: unknown, limit: unknown, query: unknown, scope: string): GuestCatalogPage;
  searchCatalog(
    session: unknown,
    offset: unknown,
    limit: unknown,
    query: unknown,
    scope: string,
  ): Promise<GuestCatalogPage>;
}

export function createRemoteQueue(
  store: GuestQueueStore,
  running: Pick<Running, 'settings' | 'store'>,
  ports: Omit<GuestCommandPorts, 'access'>,
  read: (access: GuestAccess) => GuestReading,
): RemoteQueue {
  const show = new GuestShow(store, running);
  const admissions = new GuestAdmissions(show, new GuestRegister(store.db));
  const access: GuestAccess = {
    authenticate: (session, scope) => admissions.authenticate(session, scope),
    state: () => show.read(),
    settings: () => running.settings,
    now: Date.now,
  };
  return {
    admissions,
    commands: new GuestCommands(show, new GuestReceipts(store.db), { ...ports, access }),
    reading: read(access),
  };
}
