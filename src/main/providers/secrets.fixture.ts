/*
 * Keeps secrets in a map for as long as the returned store is held, so a vault key made later
 * reads what an earlier one wrote; while `isLocked` is true both directions throw.
 */
import { NoSecretStore, type SecretStore } from '../../platform/secret-store.ts';

/** A store for secrets that a test can lock. */
export function secretsInMemory(): SecretStore & { isLocked: boolean } {
  const secrets = new Map<string, Uint8Array>();
  const store = {
    isLocked: false,
    async read(name: string) {
      if (store.isLocked) throw new NoSecretStore();
      return secrets.get(name) ?? null;
    },
    async write(name: string, secret: Uint8Array) {
      if (store.isLocked) throw new NoSecretStore();
      secrets.set(name, secret);
    },
  };
  return store;
}
