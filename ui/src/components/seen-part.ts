import { type RefObject, useCallback, useLayoutEffect, useState } from 'react';
import { scrollerOf } from './scroll-gaps.ts';

/** What can be seen of an element, in pixels from its top. */
export interface SeenPart {
  readonly top: number;
  readonly height: number;
}

/** Follows the element in steps of a quarter of what is seen. `content` is another one when it may have grown. */
export function useSeenPart(ref: RefObject<HTMLElement | null>, content: unknown): SeenPart {
  const [part, setPart] = useState<SeenPart>({ top: 0, height: innerHeight });
  const look = useCallback(() => {
    if (!ref.current) return;
    const next = seenPartOf(ref.current);
    setPart((before) =>
      before.height === next.height && Math.abs(before.top - next.top) <= next.height / 4 ? before : next,
    );
  }, [ref]);
  // The observer would see it only after a picture with the wrong rows.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it runs because there is other content.
  useLayoutEffect(look, [look, content]);
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const observer = new ResizeObserver(look);
    observer.observe(element);
    observer.observe(scrollerOf(element));
    addEventListener('scroll', look, true);
    addEventListener('resize', look);
    addEventListener('toggle', look, true);
    return () => {
      observer.disconnect();
      removeEventListener('scroll', look, true);
      removeEventListener('resize', look);
      removeEventListener('toggle', look, true);
    };
  }, [ref, look]);
  return part;
}

export function seenPartOf(element: Element): SeenPart {
  const frame = scrollerOf(element).getBoundingClientRect();
  const top = Math.max(0, frame.top);
  return {
    top: top - element.getBoundingClientRect().top,
    height: Math.max(0, Math.min(innerHeight, frame.bottom) - top),
  };
}
