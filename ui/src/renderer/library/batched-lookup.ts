import { useEffect, useRef, useState } from 'react';

/** The most ids in one question. */
const BATCH = 32;
/** After this long a reader that was busy is asked again. */
const BUSY_MS = 300;

/** By id. An id that nothing is known of has an empty record. */
export type Details<Facts> = ReadonlyMap<string, Partial<Facts>>;

/** Null: too much is being read; ask again later. */
export type DetailsReader<Facts> = (ids: readonly string[]) => Promise<Readonly<Record<string, Facts>> | null>;

interface Published<Facts> {
  readonly revision: string;
  readonly values: Details<Facts>;
}

const NOTHING: ReadonlyMap<string, never> = new Map<string, never>();

/** What is read of each id once, as long as the revision stays the same. Told when all of them are known. */
export function useBatchedLookup<Facts>(
  ids: readonly string[],
  revision: string,
  read: DetailsReader<Facts>,
): { readonly values: Details<Facts>; readonly loading: boolean } {
  const wanted = useSteadyList(ids);
  const cache = useRef({ revision, known: new Map<string, Partial<Facts>>() });
  const [published, publish] = useState<Published<Facts>>({ revision, values: NOTHING });
  const [loading, setLoading] = useState(false);

  useEffect(() => {
    if (cache.current.revision !== revision) cache.current = { revision, known: new Map() };
    const { known } = cache.current;
    const missing = wanted.filter((id) => !known.has(id));
    const stopped = new AbortController();
    const finish = () => {
      publish((last) =>
        last.revision === revision && last.values.size === known.size ? last : { revision, values: new Map(known) },
      );
      setLoading(false);
    };
    if (missing.length === 0) {
      finish();
    } else {
      setLoading(true);
      void readInBatches(missing, read, known, stopped.signal).then(() => stopped.signal.aborted || finish());
    }
    return () => stopped.abort();
  }, [wanted, revision, read]);

  return { values: published.revision === revision ? published.values : NOTHING, loading };
}

/** The same list for as long as it holds the same ids. */
function useSteadyList(ids: readonly string[]): readonly string[] {
  const steady = useRef(ids);
  const last = steady.current;
  if (last !== ids && (last.length !== ids.length || ids.some((id, place) => id !== last[place]))) steady.current = ids;
  return steady.current;
}

/** Puts the details into `known`. A failure ends it quietly: the rest is asked for again with the next change. */
export async function readInBatches<Facts>(
  ids: readonly string[],
  read: DetailsReader<Facts>,
  known: Map<string, Partial<Facts>>,
  stopped: AbortSignal,
): Promise<void> {
  for (let start = 0; start < ids.length && !stopped.aborted; ) {
    const batch = ids.slice(start, start + BATCH);
    const answer = await read(batch).catch(() => undefined);
    if (answer === undefined) return;
    if (answer === null) {
      await pause(BUSY_MS, stopped);
      continue;
    }
    for (const id of batch) known.set(id, answer[id] ?? {});
    start += BATCH;
  }
}

function pause(milliseconds: number, stopped: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const over = () => {
      clearTimeout(timer);
      stopped.removeEventListener('abort', over);
      resolve();
    };
    const timer = setTimeout(over, milliseconds);
    stopped.addEventListener('abort', over);
  });
}
