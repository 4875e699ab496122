import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { hasShowTypes } from '../../domain/show/show-types.ts';
import type { ShowState } from '../../domain/show/state.ts';
import { Refusal } from '../../shared/refusal.ts';
import { DamagedShow } from './damage-check.ts';
import { ShowText } from './show-text.ts';

/** A change of which nobody knows whether it reached the disk. */
export class UncertainCommit extends Refusal {
  constructor(cause: unknown) {
    super('Show authority needs recovery. Restart the application before making further changes.');
    this.cause = cause;
  }
}

const remembered = new WeakMap<DatabaseSync, StoredShow>();

/** The show of a connection. Whatever reads or writes the show on it shares this one, so it is parsed only once. */
export function storedShow(db: DatabaseSync): StoredShow {
  const known = remembered.get(db);
  if (known !== undefined) return known;
  const show = new StoredShow(db);
  remembered.set(db, show);
  return show;
}

export class StoredShow {
  readonly #db: DatabaseSync;
  readonly #text = new ShowText();
  #state: ShowState | null = null;
  #replace: StatementSync | null = null;

  constructor(db: DatabaseSync) {
    this.#db = db;
  }

  /** The show that the next change starts from: as it was last written, or null while there is none. */
  read(): ShowState | null {
    if (this.#state !== null) return this.#state;
    const row = this.#db.prepare('SELECT value FROM show_state WHERE id = 1').get();
    if (row !== undefined) this.#state = parseShow(row.value);
    return this.#state;
  }

  /** For a show that became current although it isn't written: the next one that is takes its place. */
  goOnFrom(state: ShowState): void {
    this.#state = state;
  }

  /** Only inside `transaction`. */
  write(state: ShowState): void {
    const text = this.#text.of(state);
    // A statement holds on to what it was given: a new one for each save would keep a whole text until it is collected.
    this.#replace ??= this.#db.prepare(
      `INSERT INTO show_state (id, value) VALUES (1, CAST(? AS TEXT))
        ON CONFLICT (id) DO UPDATE SET value = excluded.value`,
    );
    this.#replace.run(text);
    this.#state = state;
  }

  /** Everything that `change` writes reaches the disk together, or nothing does. */
  transaction<Result>(change: () => Result): Result {
    const before = this.#state;
    this.#db.exec('BEGIN IMMEDIATE');
    try {
      const result = change();
      this.#db.exec('COMMIT');
      return result;
    } catch (failure) {
      this.#state = before;
      this.#rollBack();
      throw failure;
    }
  }

  #rollBack(): void {
    // SQLite has already done it when the disk was full.
    if (!this.#db.isTransaction) return;
    try {
      this.#db.exec('ROLLBACK');
    } catch (failure) {
      throw new UncertainCommit(failure);
    }
  }
}

function parseShow(value: unknown): ShowState {
  const state = typeof value === 'string' ? parseJson(value) : null;
  if (!hasShowTypes(state)) throw new DamagedShow('Show database state is invalid.');
  return state;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
