/*
 * Keeps one record per file, encrypted with AES-256-GCM under the key that `VaultKey` hands out.
 * The file holds the mark, the nonce, the tag and the hidden text, in this order. `load`, `save`
 * and `clear` wait for each other within one vault, and each goes through `#read` first, so that a
 * file without the mark is neither overwritten nor removed. Trouble with the key or the file comes
 * out as a `VaultError`, except that `save` answers false when there is no store to use.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { type FileIdentity, identityOf, lstatOrNull, sameIdentity } from '../../machine/file-identity.ts';
import { readUnchangedFile } from '../../machine/read-file.ts';
import { replaceFile } from '../../machine/replace-file.ts';
import { NoSecretStore } from '../../platform/secret-store.ts';
import { type InTurn, inTurn } from '../../shared/in-turn.ts';
import { type FieldsOf, fieldThat, type ReadField, readFields } from '../../shared/read-fields.ts';
import { isRecord } from '../../shared/record.ts';
import { CREDENTIAL_FIELDS, type ProviderCredentials } from './credentials.ts';
import type { VaultKey } from './vault-key.ts';

/** What a service gave at a sign-in, as it is kept for the next launch. */
export interface SavedSession {
  readonly sessionKey: string;
  /** Of KaraFun. */
  readonly clientId?: string;
  readonly accountScope: string;
}

export interface SavedCredentials extends ProviderCredentials {
  readonly accountScope: string;
}

/**
 * The patterns passed in must not carry the `g` flag: `test` would then remember its position from
 * one call to the next.
 */
const textLike = (form: RegExp): ReadField<string> =>
  fieldThat((value): value is string => typeof value === 'string' && form.test(value));
/**
 * The form in which `VaultKey.scopeFor` names an account: SHA-256 gives 32 bytes, thus 64 hex
 * digits.
 */
const accountScope = textLike(/^[\da-f]{64}$/);

/**
 * Applied when a record is read, not when it is saved. A narrower pattern therefore makes files
 * from earlier launches unreadable.
 */
export const SESSION: FieldsOf<SavedSession> = {
  sessionKey: textLike(/^[\w.~-]{1,4096}$/),
  clientId: { optional: textLike(/^\d{1,5}$/) },
  accountScope,
};
export const CREDENTIALS: FieldsOf<SavedCredentials> = { ...CREDENTIAL_FIELDS, accountScope };

/** "unavailable": the system's store for secrets is locked, or there is none. */
export class VaultError extends Error {
  readonly reason: 'unavailable' | 'unreadable';

  constructor(reason: VaultError['reason'], cause: unknown = null) {
    super(`A saved sign-in can't be used: ${reason}`, { cause });
    this.reason = reason;
  }
}

/**
 * Eight bytes, the zero included. With another mark, all files saved so far would count as
 * somebody else's and block `save` as well as `load`.
 */
const MARK = Buffer.from('QMRKF01\0');
const MOST_BYTES = 64 * 1024;
const CIPHER = 'aes-256-gcm';
const NONCE_BYTES = 12;
/**
 * Behind the mark, the nonce takes bytes 0 to 11, the tag 12 to 27, and the hidden text starts at
 * 28. `encrypt` and `decrypted` must agree on this.
 */
const TAG_BYTES = 16;

/** A file with one record that only this user can read, and only on this computer. What is asked of it happens in turn. */
export class Vault<Content extends { readonly accountScope: string }> {
  readonly #file: string;
  readonly #key: VaultKey;
  readonly #fields: FieldsOf<Content>;
  /**
   * Orders the calls on this object only. Two vaults on the same file don't wait for each other;
   * the identity check in `save` watches for that.
   */
  readonly #inTurn: InTurn = inTurn();

  constructor(file: string, key: VaultKey, fields: FieldsOf<Content>) {
    this.#file = file;
    this.#key = key;
    this.#fields = fields;
  }

  /** Null: nothing was saved. */
  load(): Promise<Content | null> {
    return this.#inTurn(async () => {
      const bytes = await this.#read();
      return bytes && (await this.#decrypt(bytes));
    });
  }

  /** False: the system has no place for secrets, or it is locked. Nothing is written then. */
  save(content: Content): Promise<boolean> {
    return this.#inTurn(async () => {
      const key = await this.#key.findOrDraw().catch(refuseFault);
      if (!key) return false;
      // What isn't ours stays.
      await this.#read();
      // Remembered so that a file which changes or turns up while the new one is being written
      // isn't replaced unnoticed.
      const before = await this.#identity();
      await replaceFile(this.#file, encrypt(JSON.stringify({ version: 1, ...content }), key), async () => {
        const now = await this.#identity();
        // If there was no file before, a file that is there now is enough to refuse.
        if (before ? !sameIdentity(now, before) : now) throw new VaultError('unreadable');
      });
      return true;
    });
  }

  /** `scope`: only what belongs to this sign-in; null: whatever is there. */
  clear(scope: string | null): Promise<void> {
    return this.#inTurn(async () => {
      const bytes = await this.#read();
      // With null nothing is decrypted, so a file can be cleared even when its key is lost or the
      // store is locked. With a scope, a record that can't be decrypted throws, and the file
      // stays.
      if (!bytes || (scope !== null && (await this.#decrypt(bytes)).accountScope !== scope)) return;
      await rm(this.#file, { force: true });
    });
  }

  async #identity(): Promise<FileIdentity | null> {
    const status = await lstatOrNull(this.#file);
    return status && identityOf(status);
  }

  /** What stands behind the mark. */
  async #read(): Promise<Buffer | null> {
    if ((await lstatOrNull(this.#file)) === null) return null;
    const bytes = await readUnchangedFile(this.#file, MOST_BYTES).catch((cause: unknown) => {
      throw new VaultError('unreadable', cause);
    });
    // A file of exactly eight bytes, the bare mark, is refused too: there is nothing behind it to
    // decrypt.
    if (bytes.length <= MARK.length || !bytes.subarray(0, MARK.length).equals(MARK)) throw new VaultError('unreadable');
    return bytes.subarray(MARK.length);
  }

  async #decrypt(bytes: Buffer): Promise<Content> {
    // `find` and not `findOrDraw`: a new key could not open an old file. Whatever makes the store
    // fail counts as unavailable, while a key that doesn't exist leads to "unreadable" below.
    const key = await this.#key.find().catch((cause: unknown) => {
      throw new VaultError('unavailable', cause);
    });
    const record = key && decrypted(bytes, key);
    const content = isRecord(record) && record.version === 1 ? readFields<Content>(record, this.#fields) : null;
    if (!content) throw new VaultError('unreadable');
    return content;
  }
}

function refuseFault(error: unknown): null {
  if (error instanceof NoSecretStore) return null;
  throw error;
}

function encrypt(text: string, key: Uint8Array): Buffer {
  // GCM must not see the same nonce twice under one key, and all vaults share theirs, so each call
  // draws a new one.
  const nonce = randomBytes(NONCE_BYTES);
  const cipher = createCipheriv(CIPHER, key, nonce);
  const hidden = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  // The tag exists only after `final`, so `hidden` has to be made first.
  return Buffer.concat([MARK, nonce, cipher.getAuthTag(), hidden]);
}

/** Null: somebody else wrote it, or with another key. */
function decrypted(bytes: Buffer, key: Uint8Array): unknown {
  try {
    // Input that is cut short ends in the catch: of 20 bytes, 8 would be left for the tag, and
    // `setAuthTag` accepts only the 16 declared here.
    const decipher = createDecipheriv(CIPHER, key, bytes.subarray(0, NONCE_BYTES), { authTagLength: TAG_BYTES });
    decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES));
    // `final` throws when the tag doesn't match, so that altered text never reaches `JSON.parse`.
    const text = Buffer.concat([decipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES)), decipher.final()]);
    return JSON.parse(text.toString());
  } catch {
    return null;
  }
}
