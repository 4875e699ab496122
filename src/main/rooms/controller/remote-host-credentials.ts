import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { readPrivateFile } from '../../../machine/read-file.ts';
import { replaceFile } from '../../../machine/replace-file.ts';
import { isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';

const LARGEST_FILE = 512;
const USERNAME = /^[A-Za-z0-9][A-Za-z0-9_.-]{0,63}$/;
const SALT = /^[0-9a-f]{32}$/;
const HASH = /^[0-9a-f]{64}$/;
const SHORTEST_PASSWORD = 12;
const LONGEST_PASSWORD_BYTES = 256;

/** What the password is checked with. The password itself is kept nowhere. */
interface Verifier {
  readonly username: string;
  /** Both in hexadecimal digits. */
  readonly salt: string;
  readonly hash: string;
}

/** With what the host signs in on the controller. `path`: of the private file that holds it. */
export class RemoteHostCredentials {
  readonly #path: string;
  #verifier: Verifier | null = null;
  #isSaving = false;

  constructor(path: string) {
    this.#path = path;
  }

  /** Empty: none was saved. */
  get username(): string {
    return this.#verifier?.username ?? '';
  }

  /** A file that somebody else could have read or written counts as none. */
  async load(): Promise<void> {
    const text = await readPrivateFile(this.#path, LARGEST_FILE).then(String, () => '');
    this.#verifier = readVerifier(text);
  }

  /** Both unparsed. In force at once. */
  async save(username: unknown, password: unknown): Promise<void> {
    const name = typeof username === 'string' ? username.trim() : '';
    if (!USERNAME.test(name) || !isPassword(password) || password.length < SHORTEST_PASSWORD) {
      throw new Refusal(
        'Use a username of up to 64 letters, digits, dots, underscores or hyphens and a password of at least 12 characters.',
      );
    }
    if (this.#isSaving) throw new Refusal('Credentials are already being saved.');
    this.#isSaving = true;
    try {
      const salt = randomBytes(16).toString('hex');
      const hash = (await deriveKey(password, salt)).toString('hex');
      const verifier = { username: name, salt, hash };
      await replaceFile(this.#path, `${JSON.stringify({ version: 1, ...verifier })}\n`);
      this.#verifier = verifier;
    } finally {
      this.#isSaving = false;
    }
  }

  /** Both as a browser sent them. */
  async authenticate(username: unknown, password: unknown): Promise<boolean> {
    const verifier = this.#verifier;
    if (!verifier || typeof username !== 'string' || username.length > 64 || !isPassword(password)) return false;
    const key = await deriveKey(password, verifier.salt);
    const isSameName = isEqual(Buffer.from(username), Buffer.from(verifier.username));
    return isEqual(key, Buffer.from(verifier.hash, 'hex')) && isSameName && verifier === this.#verifier;
  }
}

function readVerifier(text: string): Verifier | null {
  let found: unknown;
  try {
    found = JSON.parse(text);
  } catch {
    return null;
  }
  if (!isRecord(found) || found.version !== 1) return null;
  const { username, salt, hash } = found;
  const fits = (value: unknown, form: RegExp): value is string => typeof value === 'string' && form.test(value);
  return fits(username, USERNAME) && fits(salt, SALT) && fits(hash, HASH) ? { username, salt, hash } : null;
}

const isPassword = (value: unknown): value is string =>
  typeof value === 'string' && Buffer.byteLength(value) <= LONGEST_PASSWORD_BYTES;

/** It takes a processor for a while, though not the one of the main loop. */
const deriveKey = (password: string, salt: string) =>
  promisify<string, Buffer, number, Buffer>(scrypt)(password, Buffer.from(salt, 'hex'), 32);

const isEqual = (one: Buffer, other: Buffer) => one.length === other.length && timingSafeEqual(one, other);
