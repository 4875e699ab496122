import { networkInterfaces } from 'node:os';
import { watchOwnAddresses } from './own-addresses.ts';

/** Whether anything outside this computer can be reached at all. */
export interface InternetConnection {
  readonly isThere: boolean;
  /** Calls back when the computer has other addresses than before. Gives what ends it. */
  watch(changed: () => void): () => void;
}

export const internetConnection: InternetConnection = {
  get isThere() {
    return Object.values(networkInterfaces()).some((entries) => entries?.some(({ internal }) => !internal));
  },
  watch: watchOwnAddresses,
};
