/** Clocks are always corrected by a little. */
const TOLERANCE_MS = 1000;

/**
 * The show keeps the end of a pause, and of a singer's absence, as a time of the clock. When the clock was set back since,
 * that may lie hours ahead. Here such ends are held against the time that has passed, which no correction touches.
 */
export class PassingTimes {
  readonly #ends = new Map<string, { readonly byClock: number; readonly byPassing: number }>();

  /**
   * Where the end belongs by the clock of now: where it is, unless the clock was set back. One that wasn't there before is
   * at most `longestMs` away. To be asked also when it is over: a clock that is set back would begin it anew.
   */
  corrected(name: string, end: number, longestMs: number): number {
    const [now, passed] = [Date.now(), performance.now()];
    const known = this.#ends.get(name);
    const byPassing = known?.byClock === end ? known.byPassing : passed + Math.min(end - now, longestMs);
    const left = Math.max(0, byPassing - passed);
    const byClock = end - now > left + TOLERANCE_MS ? now + Math.round(left) : end;
    this.#ends.set(name, { byClock, byPassing });
    return byClock;
  }

  /** Wherever the clock stands. */
  isOver(name: string): boolean {
    const known = this.#ends.get(name);
    return known !== undefined && known.byPassing <= performance.now() + TOLERANCE_MS;
  }
}
