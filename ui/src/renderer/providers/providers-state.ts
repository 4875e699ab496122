import type { PartyTymeStatus } from '../../../../src/bridges/karaoke-providers.ts';
import type { Host } from '../host/host.ts';
import { followTold } from '../host/told.ts';

export interface ProvidersState {
  readonly partyTyme: PartyTymeStatus;
}

export const INITIAL_PROVIDERS_STATE: ProvidersState = {
  partyTyme: {
    state: 'disconnected',
    persistence: 'memory-only',
    message: null,
    retrySavedSignIn: false,
    premium: false,
  },
};

/** The host's own accounts, whatever view is open. */
export function followAccounts({ bridge, state }: Host): void {
  followTold(
    { ask: bridge.partyTyme.status, hear: bridge.partyTyme.subscribe },
    (partyTyme) => state.change({ partyTyme }),
    () => {},
  );
}
