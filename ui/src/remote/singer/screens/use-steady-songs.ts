import { type RefObject, useEffect } from 'react';

/** Once songs are in sight they stay where they are, whatever comes or goes above them. */
export function useSteadySongs(page: RefObject<HTMLElement | null>, library: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const songs = library.current;
    if (!page.current || !songs) return;
    let top = songs.offsetTop;
    const observer = new ResizeObserver(() => {
      const before = top;
      top = songs.offsetTop;
      if (top !== before && before < scrollY + innerHeight) scrollBy(0, top - before);
    });
    observer.observe(page.current);
    return () => observer.disconnect();
  }, [page, library]);
}
