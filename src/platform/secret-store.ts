import type { AsyncEntry } from '@napi-rs/keyring';

/** The system's own store for secrets, which opens for this user alone. */
export interface SecretStore {
  /** Null: there is none by this name. */
  read(name: string): Promise<Uint8Array | null>;
  write(name: string, secret: Uint8Array): Promise<void>;
}

/** There is no store, or the user keeps it locked: nobody can say what is in it. */
export class NoSecretStore extends Error {}

/** `owner`: the application's name, which the user finds there. */
export function systemSecrets(owner: string): SecretStore {
  const use = async <Result>(name: string, work: (entry: AsyncEntry) => Promise<Result>): Promise<Result> => {
    try {
      const keyring = await import('@napi-rs/keyring');
      // Left to itself it would take the kernel's, which forgets everything when the computer is switched off.
      return await work(new keyring.AsyncEntry(owner, name, { linux: { store: 'secret-service' } }));
    } catch (cause) {
      throw new NoSecretStore('The system’s store for secrets can’t be opened.', { cause });
    }
  };
  return {
    async read(name) {
      const secret = await use(name, (entry) => entry.getSecret());
      return secret && Uint8Array.from(secret);
    },
    write: (name, secret) => use(name, (entry) => entry.setSecret(secret)),
  };
}
