import { type RefObject, useEffect } from 'react';

/** So long a finger may be on its way to what has just been there. */
const ON_ITS_WAY_MS = 400;

/**
 * What the guest has before him stays where it is, whatever comes or goes above it: the songs in sight or, when he uses
 * what follows them or sees hardly anything else, that.
 */
export function useSteadySongs(page: RefObject<HTMLElement | null>, library: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const songs = library.current;
    const list = songs?.querySelector('ul');
    const field = songs?.querySelector<HTMLElement>('.search');
    // The oldest phones can't tell.
    if (!page.current || !songs || !list || !field || !('ResizeObserver' in window)) return;
    const placeNow = () => {
      const more = songs.querySelector<HTMLElement>('.more');
      const { lastElementChild: song } = list;
      const last = more ?? (song instanceof HTMLElement ? song : list);
      return {
        top: songs.offsetTop,
        /** Of the last song, or of the button for more. Who sees less than half of it doesn't look at it. */
        lastMiddle: last.offsetTop + last.offsetHeight / 2,
        more: more?.offsetTop,
        end: songs.offsetTop + songs.offsetHeight,
      };
    };
    /** The page's head stays, and the search field under it: both cover songs. */
    const coveredHeight = () => Number.parseFloat(getComputedStyle(field).top) + field.offsetHeight;
    let place = placeNow();
    let scrolled = scrollY;
    let used: Element | null = null;
    /** Songs that stand where something else stood a moment ago take no click. */
    let pushed = { from: 0, at: Number.NEGATIVE_INFINITY };
    const calm = (event: MouseEvent) => {
      // Songs may have come since the last picture.
      hold();
      if (event.pageY > pushed.from && performance.now() - pushed.at < ON_ITS_WAY_MS) event.stopPropagation();
    };
    const noteUse = ({ target }: Event) => {
      if (target instanceof Element) used = target;
    };
    const hold = () => {
      const before = place;
      place = placeNow();
      const growth = place.end - before.end;
      if (growth > 0) pushed = { from: before.more ?? before.end, at: performance.now() };
      // A page that was at its end and got shorter has been moved by the browser already.
      const isAtEnd = scrollY + innerHeight >= document.documentElement.scrollHeight - 1;
      const scrolledBefore = isAtEnd ? Math.max(scrolled, scrollY) : scrollY;
      const isUsed = used !== null && follows(songs, used) && topOf(used) - growth < scrolledBefore + seenHeight();
      let moved = 0;
      const seenFrom = scrolledBefore + coveredHeight();
      const seenMiddle = (seenFrom + scrolledBefore + innerHeight) / 2;
      const isAlone = before.lastMiddle < seenFrom && before.end < seenMiddle;
      if (isUsed || isAlone) moved = growth;
      else if (before.top < scrolledBefore + innerHeight) moved = place.top - before.top;
      if (moved < 0) moved = Math.min(0, moved + scrolledBefore - scrollY);
      if (moved !== 0) scrollBy(0, moved);
      scrolled = scrollY;
    };
    const observer = new ResizeObserver(hold);
    observer.observe(page.current);
    // It may grow into room that is kept for it.
    observer.observe(list);
    list.addEventListener('click', calm, true);
    addEventListener('scroll', hold, { passive: true });
    addEventListener('focusin', noteUse);
    addEventListener('click', noteUse);
    return () => {
      observer.disconnect();
      list.removeEventListener('click', calm, true);
      removeEventListener('scroll', hold);
      removeEventListener('focusin', noteUse);
      removeEventListener('click', noteUse);
    };
  }, [page, library]);
}

function follows(library: Element, element: Element): boolean {
  return library.compareDocumentPosition(element) === Node.DOCUMENT_POSITION_FOLLOWING;
}

/** In the page. */
function topOf(element: Element): number {
  return element.getBoundingClientRect().top + scrollY;
}

/** Above the phone's keyboard. */
function seenHeight(): number {
  return visualViewport ? visualViewport.offsetTop + visualViewport.height : innerHeight;
}
