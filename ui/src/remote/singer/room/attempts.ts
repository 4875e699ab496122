/** How often the phone does again by itself what failed only because the show had changed. */
export const MOST_REPEATS = 10;

const SHORTEST_MS = 100;
const LONGEST_MS = 4000;

/** Before the repeat of this number, from 0. Chance keeps the phones of a full room out of each other's way. */
export function pauseBeforeRepeat(repeat: number): Promise<void> {
  return pause(Math.random() * Math.min(LONGEST_MS, SHORTEST_MS * 3 ** repeat));
}

export function pause(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
