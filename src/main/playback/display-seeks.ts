import { randomUUID } from 'node:crypto';
import { displayBridge } from '../../bridges/display-bridge.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';

const LONGEST_SEEK_MS = 5_000;

/** Seeks that the singer display's page has been asked for and has yet to answer. */
export interface DisplaySeeks {
  /** Gives the position at which the player arrived. */
  seek(generation: string, position: number): Promise<number>;
  /** What the page reports. The answer to a seek that was given up is dropped. */
  answer(event: Readonly<Record<string, unknown>>): void;
  /** The page is gone. */
  giveUp(): void;
}

interface PendingSeek {
  readonly generation: string;
  arrive(position: number): void;
  fail(reason: string): void;
}

export function createDisplaySeeks(running: Running): DisplaySeeks {
  const pending = new Map<string, PendingSeek>();

  return {
    async seek(generation, position) {
      if (!running.displayReady || running.state.playback?.generationId !== generation) {
        throw new Refusal('Player unavailable.');
      }
      const id = randomUUID();
      const { promise, resolve, reject } = Promise.withResolvers<number>();
      const fail = (reason: string) => reject(new Refusal(reason));
      const timer = setTimeout(fail, LONGEST_SEEK_MS, 'Seek timed out.');
      pending.set(id, { generation, arrive: resolve, fail });
      running.tellSingerDisplay(displayBridge.onSeek, { id, generation, position });
      try {
        return await promise;
      } finally {
        clearTimeout(timer);
        pending.delete(id);
      }
    },
    answer({ id, generation, position, ok }) {
      const seek = typeof id === 'string' ? pending.get(id) : undefined;
      if (!seek || seek.generation !== generation) return;
      if (ok === true && typeof position === 'number' && Number.isFinite(position)) seek.arrive(position);
      else seek.fail('Seek failed.');
    },
    giveUp() {
      for (const seek of pending.values()) seek.fail('Player unavailable.');
    },
  };
}
