import type { Refusable } from './platform.ts';

/** Something that happens, and those who want to know. A listener that throws never keeps the others from hearing. */
export interface Signal<T> {
  /** Returns the function that ends the subscription. */
  subscribe(listener: (value: T) => void): () => void;
}

export interface Emitter<T> extends Signal<T> {
  emit(value: T): void;
}

export function createSignal<T>(reportFault: (error: unknown) => void): Emitter<T> {
  const listeners = new Set<(value: T) => void>();
  return {
    subscribe(listener) {
      const own = (value: T) => listener(value);
      listeners.add(own);
      return () => listeners.delete(own);
    },
    emit(value) {
      for (const listener of [...listeners]) {
        if (!listeners.has(listener)) continue;
        try {
          listener(value);
        } catch (error) {
          reportFault(error);
        }
      }
    },
  };
}

/** Raises something that listeners may refuse. True: one of them did. */
export function isRefused<T extends object>(signal: Emitter<T & Refusable>, value: T): boolean {
  let refused = false;
  signal.emit({
    ...value,
    refuse() {
      refused = true;
    },
  });
  return refused;
}
