import { engagedVersionIds } from '../../../../src/domain/library/engaged-songs.ts';
import { latestTrackDay } from '../../../../src/domain/library/latest-tracks.ts';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { derived } from '../../components/live-record.ts';
import type { HostState } from '../shell/host-state.ts';

/** `addedDate` is that of its file. */
export type IsNewTrack = (row: SearchResultRow, addedDate: string | undefined) => boolean;

/** Tells of a song whether it is one of the latest, and nobody has sung it or put it on a playlist yet. */
export const isNewTrack = derived(
  ({ show, collections, missingMedia, settings }: HostState) => [
    show?.requests,
    collections,
    missingMedia,
    settings.latestTrackDays,
  ],
  (requests = [], collections, missingMedia, days): IsNewTrack => {
    const engaged = engagedVersionIds(collections, requests);
    return (row, addedDate) =>
      !engaged.has(row.id) && !missingMedia.has(row.id) && latestTrackDay(row, addedDate, days, Date.now()) !== null;
  },
);
