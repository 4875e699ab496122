/*
 * Wires the read side for guests. One GuestCatalog answers catalog pages and searches, and the
 * same instance is handed to GuestSnapshots, together with the telemetry callback and what
 * `fulfilledSuggestions` makes of the database. Callers get a plain object whose functions pass
 * their arguments on unchanged, so session, offset, limit and query are still unparsed when they
 * reach those classes.
 */
import type { DatabaseSync } from 'node:sqlite';
import type { GuestCatalogPage, GuestSnapshot } from '../../../remote/guest-records.ts';
import { fulfilledSuggestions } from './fulfilled-suggestions.ts';
import type { GuestAccess } from './guest-access.ts';
import { GuestCatalog } from './guest-catalog.ts';
import { GuestSnapshots } from './guest-snapshots.ts';
import type { GuestStageTelemetry } from './guest-stage.ts';
import type { RemoteCatalog } from './remote-catalog.ts';

/** What guests see. `scope`: of their room. */
export interface GuestReading {
  snapshot(session: unknown, scope: string): GuestSnapshot;
  catalog(session: unknown, offset: unknown, limit: unknown, query: unknown, scope: string): GuestCatalogPage;
  searchCatalog(
    session: unknown,
    offset: unknown,
    limit: unknown,
    query: unknown,
    scope: string,
  ): Promise<GuestCatalogPage>;
}

/**
 * `telemetry` is handed on as a function and not called here, so none has to exist yet at this
 * point.
 */
export function createGuestReading(
  access: GuestAccess,
  db: DatabaseSync,
  remote: RemoteCatalog,
  telemetry: () => GuestStageTelemetry,
): GuestReading {
  const catalog = new GuestCatalog(access, remote);
  const snapshots = new GuestSnapshots({ access, catalog, telemetry, fulfilled: fulfilledSuggestions(db) });
  return {
    snapshot: (session, scope) => snapshots.snapshot(session, scope),
    catalog: (session, offset, limit, query, scope) => catalog.catalog(session, offset, limit, query, scope),
    searchCatalog: (session, offset, limit, query, scope) =>
      catalog.searchCatalog(session, offset, limit, query, scope),
  };
}
