import { useRef, useState } from 'react';
import type { CatalogPage, CatalogTrack } from '../../../../../src/domain/library/online-songs.ts';

/** Takes the place of an answer that never came. */
export const UNAVAILABLE_CATALOG: CatalogPage = {
  status: 'unavailable',
  tracks: [],
  limited: false,
  lastSuccess: null,
};

export interface CatalogPages {
  /** All that has come so far, as one page; null until the first has. */
  readonly page: CatalogPage | null;
  readonly loading: boolean;
  /** The next page didn't come. */
  readonly hasFailed: boolean;
  loadMore(): void;
}

/** What follows a first page, as the host asks for it. `next` is given the cursor of the page before. */
export function useCatalogPages(
  first: CatalogPage | null,
  next: (cursor: string) => Promise<CatalogPage>,
): CatalogPages {
  const [later, setLater] = useState<{ readonly first: CatalogPage | null } & Omit<CatalogPages, 'loadMore'>>();
  const { page, loading, hasFailed } =
    later?.first === first && later ? later : { page: first, loading: false, hasFailed: false };
  // Two clicks may come before the next drawing.
  const asked = useRef<CatalogPage>(null);
  return {
    page,
    loading,
    hasFailed,
    loadMore() {
      const cursor = page?.status === 'ready' && page.nextCursor;
      if (!cursor || loading || asked.current === page) return;
      asked.current = page;
      setLater({ first, page, loading: true, hasFailed: false });
      const take = (answer: CatalogPage) => {
        asked.current = null;
        const joined = joinCatalogPages(page, answer);
        const result = { first, page: joined ?? page, loading: false, hasFailed: joined === null };
        setLater((current) => (current?.first === first ? result : current));
      };
      next(cursor).then(take, () => take(UNAVAILABLE_CATALOG));
    },
  };
}

const REFUSALS: readonly CatalogPage['status'][] = ['forbidden', 'unauthorized', 'configuration-error'];

/** Null: the answer doesn't go on where the shown songs end. Who may no longer read the catalog sees none of them. */
function joinCatalogPages(shown: CatalogPage, next: CatalogPage): CatalogPage | null {
  if (REFUSALS.includes(next.status)) return next;
  if (next.status !== 'ready' || next.revision !== shown.revision || next.nextCursor === shown.nextCursor) return null;

  const tracks = new Map<string | number, CatalogTrack>();
  for (const track of [...shown.tracks, ...next.tracks]) {
    const key = track.youtubeId ?? track.id;
    if (!tracks.has(key)) tracks.set(key, track);
  }
  const saved = [shown, next].filter(({ source }) => source === 'offline-cache');
  const savedAt = saved.flatMap(({ fetchedAt }) => fetchedAt ?? []);
  return {
    ...next,
    tracks: [...tracks.values()],
    ...(saved.length > 0 && { source: 'offline-cache' }),
    ...(savedAt.length > 0 && { fetchedAt: Math.min(...savedAt) }),
    ...((shown.stale || next.stale) && { stale: true }),
    ...(shown.cachePersisted === false && { cachePersisted: false }),
  };
}
