import { type UIEventHandler, useLayoutEffect, useRef } from 'react';
import type { RowPlaces } from '../../components/visible-rows.ts';
import type { WaitingTurn } from './waiting-turns.ts';

/** A queue that was scrolled down holds still when its first turn goes on stage. For the list's `onScroll`. */
export function useSteadyQueue(turns: readonly WaitingTurn[], places: RowPlaces): UIEventHandler<HTMLElement> {
  const scrolled = useRef<{ readonly list: HTMLElement; readonly top: number } | null>(null);
  const before = useRef({ turns, places });
  useLayoutEffect(() => {
    const last = before.current;
    before.current = { turns, places };
    const first = last.turns[0];
    const isOnStage = first !== undefined && !turns.some(({ id }) => id === first.id);
    if (!scrolled.current) return;
    const { list, top } = scrolled.current;
    // With the same turns only the names at the top have become higher or lower.
    if (top > 0 && (isOnStage || last.turns === turns)) list.scrollTop = top + places.height - last.places.height;
    scrolled.current = { list, top: list.scrollTop };
  }, [turns, places]);
  return ({ currentTarget: list }) => {
    scrolled.current = { list, top: list.scrollTop };
  };
}
