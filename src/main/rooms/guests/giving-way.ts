import type { CommandOutcome } from '../../../domain/show/state.ts';

/** Hardly any guest wants so much within so long. */
const MANY_CHANGES = 8;
const MANY_WITHIN_MS = 30_000;
/** Long enough for a phone far away to look at the show anew and ask again. */
const TURNED_AWAY_MS = 5_000;
/** Since his last change. Who only corrects himself again and again has his wish before his phone stops trying. */
const LONGEST_WAIT_MS = 3_000;

/**
 * Who asks for something has looked at the show before, and is turned away when it has changed meanwhile. A few who keep
 * changing it would keep out all the others: so they let those go first who are turned away. Their phones try again by
 * themselves, as all do.
 */
export class GivingWay {
  /** When each singer last changed the show. */
  readonly #changes = new Map<string, readonly number[]>();
  #turnedAwayAt = Number.NEGATIVE_INFINITY;

  /** `singerId`: of the guest who asks; null: he is about to join. */
  hasToWait(singerId: string | null, now: number): boolean {
    const changedAt = this.#changesOf(singerId).at(-1) ?? Number.NEGATIVE_INFINITY;
    const isSoon = now - this.#turnedAwayAt < TURNED_AWAY_MS && now - changedAt < LONGEST_WAIT_MS;
    return isSoon && this.#keepsChanging(singerId, now);
  }

  note(singerId: string | null, outcome: CommandOutcome, now: number): void {
    if (outcome.ok) {
      if (singerId !== null) this.#changes.set(singerId, [...this.#changesOf(singerId), now].slice(-MANY_CHANGES));
    } else if (outcome.code === 'REVISION_CONFLICT' && !this.#keepsChanging(singerId, now)) {
      this.#turnedAwayAt = now;
    }
  }

  #keepsChanging(singerId: string | null, now: number): boolean {
    const changes = this.#changesOf(singerId);
    return changes.length === MANY_CHANGES && now - (changes[0] ?? 0) < MANY_WITHIN_MS;
  }

  #changesOf(singerId: string | null): readonly number[] {
    return (singerId !== null && this.#changes.get(singerId)) || [];
  }
}
