import { askService, ServiceError } from '../../machine/ask-service.ts';

/** On a slow line a whole list takes minutes: only silence ends it. */
const LONGEST_SILENCE_MS = 15_000;

export interface CatalogQuestion {
  readonly address: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly types: readonly string[];
  readonly largest: number;
  readonly signal: AbortSignal | null;
}

/** The text at an address of a catalog. Fails with a `ServiceError`. */
export async function readCatalogText({ address, headers, types, largest, signal }: CatalogQuestion): Promise<string> {
  await using reply = await askService({
    address,
    method: 'GET',
    headers: { accept: types.join(', '), ...headers },
    body: null,
    longestMs: null,
    longestSilenceMs: LONGEST_SILENCE_MS,
    signal,
    redirects: null,
  });
  if (reply.status !== 200) throw new ServiceError('status', reply.status);
  return reply.text({ types, largest });
}
