import { engagedVersionIds } from '../../../../src/domain/library/engaged-songs.ts';
import { latestTrackDay } from '../../../../src/domain/library/latest-tracks.ts';
import { resultIdentity, type SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import { derived } from '../../components/live-record.ts';
import type { HostState } from '../host/host-state.ts';

/** The day, as YYYY-MM-DD, since which a song is one of the latest; null: it is none. `addedDate` is that of its file. */
export type NewTrackDay = (row: SearchResultRow, addedDate: string | undefined) => string | null;

const NONE: readonly never[] = [];

/** Nobody has sung them or put them on a playlist yet, nor another entry of the same recording. */
export const newTrackDay = derived(
  ({ show, collections, missingMedia, settings }: HostState) => [
    show?.versions,
    show?.requests,
    collections,
    missingMedia,
    settings.latestTrackDays,
  ],
  (versions = NONE, requests = NONE, collections, missingMedia, days): NewTrackDay => {
    const engaged = new Set<string>();
    for (const id of engagedVersionIds(collections, requests)) {
      const { source } = byId.find(versions, id) ?? {};
      engaged.add(resultIdentity({ id, ...(source && { source }) }));
    }
    return (row, addedDate) => {
      // Few songs of a large library are that new.
      const day = latestTrackDay(row, addedDate, days, Date.now());
      return day === null || missingMedia.has(row.id) || engaged.has(resultIdentity(row)) ? null : day;
    };
  },
);
