/*
 * Holds the two karaoke accounts in the host state and keeps them current. Both begin signed out;
 * then each service's answer and later news are written as a patch naming its own field.
 */
import type { PartyTymeStatus, ProviderAccountStatus } from '../../../../src/bridges/karaoke-providers.ts';
import type { Host } from '../host/host.ts';
import { followTold } from '../host/told.ts';

export interface ProvidersState {
  readonly karaFun: ProviderAccountStatus;
  readonly partyTyme: PartyTymeStatus;
}

const SIGNED_OUT: ProviderAccountStatus = {
  state: 'disconnected',
  persistence: 'memory-only',
  message: null,
  retrySavedSignIn: false,
};

/**
 * Premium starts as false, so nothing looks usable before the first answer.
 */
export const INITIAL_PROVIDERS_STATE: ProvidersState = {
  karaFun: SIGNED_OUT,
  partyTyme: { ...SIGNED_OUT, premium: false },
};

/** The host's own accounts, whatever view is open. */
export function followAccounts({ bridge, state }: Host): void {
  followTold(
    { ask: bridge.karaFun.status, hear: bridge.karaFun.subscribe },
    (karaFun) => state.change({ karaFun }),
    () => {},
  );
  followTold(
    { ask: bridge.partyTyme.status, hear: bridge.partyTyme.subscribe },
    (partyTyme) => state.change({ partyTyme }),
    () => {},
  );
}
