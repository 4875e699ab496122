import { engagedVersionIds } from '../../../../src/domain/library/engaged-songs.ts';
import { latestTrackDay } from '../../../../src/domain/library/latest-tracks.ts';
import { resultIdentity, type SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import type { QueueRequest } from '../../../../src/domain/show/state.ts';
import { derived } from '../../components/live-record.ts';
import type { HostState } from '../host/host-state.ts';

/** The day, as YYYY-MM-DD, since which a song is one of the latest; null: it is none. `addedDate` is that of its file. */
export type NewTrackDay = (row: SearchResultRow, addedDate: string | undefined) => string | null;

const NONE: readonly never[] = [];

let lastSung: readonly QueueRequest[] = NONE;

/** The same list until another song was sung: nearly every click changes the queue. */
const sungRequests = derived(
  ({ show }: HostState) => [show?.requests],
  (requests = NONE) => {
    const sung = requests.filter(({ status }) => status === 'completed');
    const isSame = sung.length === lastSung.length && sung.every((request, place) => request === lastSung[place]);
    if (!isSame) lastSung = sung;
    return lastSung;
  },
);

/** Nobody has sung them or put them on a playlist yet, nor another entry of the same recording. */
export const newTrackDay = derived(
  (state: HostState) => [
    state.show?.versions,
    sungRequests(state),
    state.collections,
    state.missingMedia,
    state.settings.latestTrackDays,
  ],
  (versions = NONE, requests, collections, missingMedia, days): NewTrackDay => {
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
