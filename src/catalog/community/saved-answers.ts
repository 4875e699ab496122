import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { readUnchangedFile } from '../../machine/read-file.ts';
import { replaceFile } from '../../machine/replace-file.ts';
import { inTurn } from '../../shared/in-turn.ts';
import { isRecord } from '../../shared/record.ts';
import { isCount } from './shared-answers.ts';

const FORMAT = 1;
const MOST_ANSWERS = 100;
const MOST_BYTES = 20 * 1024 * 1024;
/** Around the answers. */
const HEAD_BYTES = 200;
const KEY = /^[\da-f]{64}$/;

export type AnswerKind = 'search' | 'status';

export interface SavedAnswer {
  readonly value: object;
  /** Epoch milliseconds. */
  readonly fetchedAt: number;
  /** It will be there after a restart. */
  readonly isOnDisk: boolean;
}

interface Entry {
  readonly kind: AnswerKind;
  readonly fetchedAt: number;
  readonly value: object;
  /** As it stands in the file: a list of long answers is never written out anew. */
  readonly text: string;
  readonly bytes: number;
}

/** The latest answers of the shared catalog, for nights without a line. One profile's are never another's. */
export class SavedAnswers {
  readonly #file: string;
  readonly #owner: string;
  /** By their questions, the oldest first. */
  readonly #entries = new Map<string, Entry>();
  #onDisk: ReadonlySet<Entry> = new Set();
  #loading: Promise<void> | null = null;
  readonly #inTurn = inTurn();

  /** `owner`: another text for each profile. */
  constructor(file: string, owner: string) {
    this.#file = file;
    this.#owner = owner;
  }

  async get(kind: AnswerKind, key: string): Promise<SavedAnswer | null> {
    await this.#load();
    const entry = this.#entries.get(key);
    if (entry?.kind !== kind) return null;
    return { value: entry.value, fetchedAt: entry.fetchedAt, isOnDisk: this.#onDisk.has(entry) };
  }

  /** False: it is only kept until the application ends. */
  async put(kind: AnswerKind, key: string, value: object, fetchedAt: number): Promise<boolean> {
    await this.#load();
    this.#add(key, kind, value, fetchedAt);
    return this.#write();
  }

  async clear(): Promise<void> {
    await this.#load();
    this.#entries.clear();
    await this.#write();
  }

  #add(key: string, kind: AnswerKind, value: object, fetchedAt: number): void {
    this.#entries.delete(key);
    const text = JSON.stringify({ key, kind, fetchedAt, value });
    this.#entries.set(key, { kind, fetchedAt, value, text, bytes: Buffer.byteLength(text) + 1 });
    let bytes = HEAD_BYTES;
    // The newest that fit stay.
    for (const [place, [old, entry]] of [...this.#entries].reverse().entries()) {
      bytes += entry.bytes;
      if (place >= MOST_ANSWERS || bytes > MOST_BYTES) this.#entries.delete(old);
    }
  }

  /** A file that is damaged, or another profile's, counts as none. */
  #load(): Promise<void> {
    this.#loading ??= this.#read().catch(() => {});
    return this.#loading;
  }

  async #read(): Promise<void> {
    const stored: unknown = JSON.parse((await readUnchangedFile(this.#file, MOST_BYTES)).toString());
    if (!isRecord(stored) || stored.format !== FORMAT || stored.scope !== this.#owner) return;
    const now = Date.now();
    for (const entry of Array.isArray(stored.entries) ? stored.entries : []) {
      if (!isRecord(entry)) continue;
      const { key, kind, fetchedAt, value } = entry;
      if (typeof key !== 'string' || !KEY.test(key) || (kind !== 'search' && kind !== 'status')) continue;
      if (!isCount(fetchedAt) || !isRecord(value)) continue;
      // Without a network many a clock is wrong.
      this.#add(key, kind, value, Math.min(fetchedAt, now));
    }
    this.#onDisk = new Set(this.#entries.values());
  }

  #write(): Promise<boolean> {
    return this.#inTurn(async () => {
      const entries = [...this.#entries.values()];
      const texts = entries.map(({ text }) => text).join();
      try {
        await mkdir(dirname(this.#file), { recursive: true });
        await replaceFile(this.#file, `{"format":${FORMAT},"scope":"${this.#owner}","entries":[${texts}]}`);
      } catch {
        return false;
      }
      this.#onDisk = new Set(entries);
      return true;
    });
  }
}
