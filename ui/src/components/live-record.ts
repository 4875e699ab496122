import { useSyncExternalStore } from 'react';

/** A record whose current value the page draws. Never changed in place: a change gives a new record. */
export interface LiveRecord<State> {
  readonly current: State;
  /** Its listeners hear nothing when every given value is already there. */
  change(patch: Partial<State>): void;
  /** Returns the function that ends the subscription. */
  subscribe(changed: () => void): () => void;
}

export function createLiveRecord<State extends object>(initial: State): LiveRecord<State> {
  const listeners = new Set<() => void>();
  let current = initial;
  return {
    get current() {
      return current;
    },
    change(patch) {
      const next = { ...current, ...patch };
      const names = Object.keys(patch) as (keyof State)[];
      if (names.every((name) => Object.is(next[name], current[name]))) return;
      current = next;
      for (const changed of [...listeners]) {
        try {
          changed();
        } catch (error) {
          // The others still have to hear of it.
          reportError(error);
        }
      }
    },
    subscribe(changed) {
      listeners.add(changed);
      return () => void listeners.delete(changed);
    },
  };
}

/**
 * Draws the component again only when the selected part is another one (`===`). So select what stands in the record, or
 * what a function made by `derived` gives, and build nothing new on the way.
 */
export function useLiveRecord<State, Part>(record: LiveRecord<State>, select: (state: State) => Part): Part {
  return useSyncExternalStore(record.subscribe, () => select(record.current));
}

/**
 * Runs the effect now and whenever one of the inputs is another one; what it returns ends it before the next run. Returns
 * the function that ends it for good.
 */
export function follow<State, const Inputs extends readonly unknown[]>(
  record: LiveRecord<State>,
  inputs: (state: State) => Inputs,
  effect: (inputs: NoInfer<Inputs>) => (() => void) | undefined,
): () => void {
  let last = inputs(record.current);
  let end = effect(last);
  const unsubscribe = record.subscribe(() => {
    const now = inputs(record.current);
    if (now.every((input, place) => Object.is(input, last[place]))) return;
    last = now;
    end?.();
    end = effect(now);
  });
  return () => {
    unsubscribe();
    end?.();
  };
}

/** A value worked out from parts of a record, once for as long as these parts stay the same. */
export function derived<State, const Inputs extends readonly unknown[], Value>(
  inputs: (state: State) => Inputs,
  compute: (...inputs: Inputs) => Value,
): (state: State) => Value {
  let last: { readonly inputs: Inputs; readonly value: Value } | null = null;
  return (state) => {
    const now = inputs(state);
    if (!last || !now.every((input, place) => Object.is(input, last?.inputs[place]))) {
      last = { inputs: now, value: compute(...now) };
    }
    return last.value;
  };
}
