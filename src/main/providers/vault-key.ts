import { createHmac, randomBytes } from 'node:crypto';
import type { SecretStore } from '../../platform/secret-store.ts';
import { type InTurn, inTurn } from '../../shared/in-turn.ts';

const NAME = 'Saved sign-ins';
const BYTES = 32;

/** The one key of all vaults. It lies in the system's own store, and is drawn when the first of them is filled. */
export class VaultKey {
  readonly #secrets: SecretStore;
  readonly #inTurn: InTurn = inTurn();
  /** For the rest of the run: each look into a store that was locked meanwhile may ask the host for its password. */
  #known: Uint8Array | null = null;

  constructor(secrets: SecretStore) {
    this.#secrets = secrets;
  }

  /** Null: there is none yet, so that nothing can have been encrypted with it. */
  find(): Promise<Uint8Array | null> {
    return this.#inTurn(() => this.#read());
  }

  findOrDraw(): Promise<Uint8Array> {
    return this.#inTurn(async () => {
      const known = await this.#read();
      if (known) return known;
      const drawn = randomBytes(BYTES);
      await this.#secrets.write(NAME, drawn);
      this.#known = drawn;
      return drawn;
    });
  }

  /** Names an account without telling it: the same name for the same login, as long as there is a key. */
  async scopeFor(login: string): Promise<string> {
    const key = await this.findOrDraw().catch(() => randomBytes(BYTES));
    return createHmac('sha256', key).update(login).digest('hex');
  }

  async #read(): Promise<Uint8Array | null> {
    if (this.#known) return this.#known;
    const key = await this.#secrets.read(NAME);
    this.#known = key?.length === BYTES ? key : null;
    return this.#known;
  }
}
