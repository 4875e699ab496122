const MAX_ENTRIES = 2000;

/** Remembers for each song what was last found out, and forgets what was found out longest ago. */
export class NewestEntries<Value> {
  readonly #entries = new Map<string, { readonly identity: string; readonly value: Value }>();

  /** Undefined unless it was found out for this very identity. */
  get(id: string, identity: string): Value | undefined {
    const entry = this.#entries.get(id);
    return entry?.identity === identity ? entry.value : undefined;
  }

  set(id: string, identity: string, value: Value): void {
    this.#entries.delete(id);
    if (this.#entries.size >= MAX_ENTRIES) {
      const [oldest] = this.#entries.keys();
      if (oldest !== undefined) this.#entries.delete(oldest);
    }
    this.#entries.set(id, { identity, value });
  }
}
