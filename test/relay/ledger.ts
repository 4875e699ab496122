import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { replaceFileNow } from '../../src/machine/replace-file.ts';

export interface Room {
  /** Stays with a computer and its code; the generation is new each time it opens. */
  readonly roomId: string;
  readonly generation: string;
  readonly slug: string;
  readonly openId: string;
  readonly computer: string;
  readonly expiresAt: number;
  readonly hasEnded: boolean;
  /** Whether phones at the same internet connection may find it, and which connection that is. */
  readonly discoverable: boolean;
  readonly address: string;
}

/** Says who somebody is until it expires. */
interface Credential {
  readonly owner: string;
  readonly expiresAt: number;
}

interface Content {
  readonly rooms: readonly Room[];
  readonly credentials: Readonly<Record<string, Credential>>;
}

/** What the relay still knows when it comes back after a crash. */
export class Ledger {
  readonly #path: string;
  #content: Content = { rooms: [], credentials: {} };

  constructor(path: string) {
    this.#path = path;
    if (existsSync(path)) this.#content = JSON.parse(readFileSync(path, 'utf8'));
  }

  get rooms(): readonly Room[] {
    return this.#content.rooms;
  }

  addRoom(room: Room): void {
    this.#change({ rooms: [...this.rooms, room] });
  }

  endRoom(ended: Room): void {
    this.#change({ rooms: this.rooms.map((room) => (room === ended ? { ...room, hasEnded: true } : room)) });
  }

  issue(owner: string, lifetimeMs: number): { readonly token: string; readonly expiresAt: number } {
    const token = randomBytes(32).toString('base64url');
    return { token, expiresAt: this.extend(token, owner, lifetimeMs) };
  }

  extend(token: string, owner: string, lifetimeMs: number): number {
    const expiresAt = Date.now() + lifetimeMs;
    this.#change({ credentials: { ...this.#content.credentials, [token]: { owner, expiresAt } } });
    return expiresAt;
  }

  endAccess(): void {
    this.#change({ credentials: {} });
  }

  /** Null: nobody's, or no longer. */
  ownerOf(token: string | null): string | null {
    const credential = token === null ? undefined : this.#content.credentials[token];
    return credential && credential.expiresAt > Date.now() ? credential.owner : null;
  }

  #change(change: Partial<Content>): void {
    this.#content = { ...this.#content, ...change };
    replaceFileNow(this.#path, JSON.stringify(this.#content));
  }
}
