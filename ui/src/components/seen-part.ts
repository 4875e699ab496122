import { type RefObject, useLayoutEffect, useState } from 'react';

/** What can be seen of an element, in pixels from its top. */
export interface SeenPart {
  readonly top: number;
  readonly height: number;
}

/** Follows the element in steps of a quarter of what is seen. */
export function useSeenPart(ref: RefObject<HTMLElement | null>): SeenPart {
  const [part, setPart] = useState<SeenPart>({ top: 0, height: innerHeight });
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const look = () => {
      const next = seenPartOf(element);
      setPart((before) =>
        before.height === next.height && Math.abs(before.top - next.top) <= next.height / 4 ? before : next,
      );
    };
    look();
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
  }, [ref]);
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

function scrollerOf(element: Element): Element {
  const { parentElement } = element;
  if (!parentElement) return element;
  return getComputedStyle(parentElement).overflowY === 'visible' ? scrollerOf(parentElement) : parentElement;
}
