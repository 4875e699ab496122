/*
 * Keeps the search rows from outside the library that count as new tracks in the host state,
 * together with the scope they were found under. Under another scope the reader returns an empty
 * map, so the next write starts afresh instead of mixing finds of two scopes.
 */
import { resultIdentity, type SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import type { Host } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';
import type { RecentFinds } from './library-state.ts';
import { newTrackDay } from './new-tracks.ts';
import { findsScope } from './online/search-scopes.ts';

/**
 * One shared map, so that repeated reads without finds return the same reference.
 */
const NONE: RecentFinds['rows'] = new Map();

/** What searches of this run have found outside the library, as far as it is one of the latest tracks. */
export const recentFinds = (state: HostState): RecentFinds['rows'] =>
  state.recentFinds.scope === findsScope(state) ? state.recentFinds.rows : NONE;

export function rememberFinds({ state }: Host, rows: readonly SearchResultRow[]): void {
  const { current } = state;
  const dayOf = newTrackDay(current);
  const known = recentFinds(current);
  const found = rows
    .filter((row) => !row.persisted && dayOf(row, undefined) !== null)
    .map((row) => [resultIdentity(row), row] as const);
  // Also ends here when nothing was found. A row already known isn't refreshed unless a new one
  // comes with it.
  if (found.every(([identity]) => known.has(identity))) return;
  state.change({ recentFinds: { scope: findsScope(current), rows: new Map([...known, ...found]) } });
}
