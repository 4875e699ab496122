/*
 * Brings library results, online finds and catalog songs into the one row shape of a search
 * result. A provider's answer gives rows only if its status is ok and it has a search id, because
 * the receipt of each row names that search. Optional facts go through present, so an unknown one
 * is a missing key and not null. withFacts relies on this when it lays the facts of a find over a
 * row.
 */
import { remembered } from '../../shared/remembered.ts';
import { sourceForVersion } from '../songs/version-source.ts';
import type {
  KaraFunSong,
  PartyTymeSong,
  ProviderCatalogSong,
  ProviderSearchResult,
  YouTubeSearchResult,
} from './online-songs.ts';
import type { LibraryResult, SearchResultRow } from './result-row.ts';

/** The same one for as long as the result is the same. */
export const rowOf = remembered(
  (result: LibraryResult): SearchResultRow => ({
    ...result,
    persisted: !result.catalogTrack,
    resultProvider: sourceForVersion(result),
  }),
);

/** `found` is the same recording, found online. */
export function withFacts(row: SearchResultRow, found: SearchResultRow): SearchResultRow {
  // A video of the community catalog isn't the find of a YouTube search.
  if (found.resultProvider !== row.resultProvider) return row;
  // For these four the find wins if it knows them. For the date and the duet flag below it is the
  // other way round: the row's own value stays and the find only fills a gap.
  const { durationSeconds, channelName, bpm, musicalKey } = found;
  const dateAdded = row.dateAdded ?? found.dateAdded;
  const isDuet = row.isDuet ?? found.isDuet;
  // Unknown facts are dropped before the spread, or they would wipe out what the row knows: a row
  // with a bpm of 120 keeps it when the find has null.
  return { ...row, ...present({ durationSeconds, channelName, bpm, musicalKey, dateAdded, isDuet }) };
}

export function partyTymeRows(result: ProviderSearchResult<PartyTymeSong>): readonly SearchResultRow[] {
  const { searchId, songs } = result;
  if (result.status !== 'ok' || !searchId) return [];
  return songs.map(({ videoId, title, artist, durationSeconds }) => ({
    id: `partytyme-search:consumer:${videoId}`,
    title,
    artist,
    rating: 'unrated',
    source: { provider: 'partytyme', catalog: 'consumer', videoId },
    resultProvider: 'partytyme',
    persisted: false,
    ...present({ durationSeconds }),
    receipt: { kind: 'partytyme', searchId, videoId },
  }));
}

/**
 * The catalog is part of the id, the source and the receipt, so the same songId in two catalogs
 * gives two separate rows.
 */
export function karaFunRows(result: ProviderSearchResult<KaraFunSong>): readonly SearchResultRow[] {
  const { searchId, songs } = result;
  if (result.status !== 'ok' || !searchId) return [];
  return songs.map(({ catalog, songId, title, artist, explicit, ...facts }) => {
    // The facts are picked by name, so that other fields of the song don't slip into the row.
    const { durationSeconds, dateAdded, bpm, musicalKey, isDuet } = facts;
    return {
      id: `karafun-search:${catalog}:${songId}`,
      title,
      artist,
      rating: ratingOf(explicit),
      source: { provider: 'karafun', catalog, songId },
      resultProvider: 'karafun',
      persisted: false,
      ...present({ durationSeconds, dateAdded, bpm, musicalKey, isDuet }),
      receipt: { kind: 'karafun', searchId, songId, catalog },
    };
  });
}

export function youTubeRows({ status, searchId, songs }: YouTubeSearchResult): readonly SearchResultRow[] {
  if (status !== 'ok' || !searchId) return [];
  // A video without an artist gets an empty one, and nothing here tells of explicit words, so the
  // rating is "unrated".
  return songs.map(({ videoId, title, artist, durationSeconds, channelName, dateAdded }) => ({
    id: `youtube-search:${videoId}`,
    title,
    artist: artist ?? '',
    rating: 'unrated',
    source: { provider: 'youtube', videoId },
    resultProvider: 'youtube',
    persisted: false,
    ...present({ durationSeconds, channelName, dateAdded }),
    receipt: { kind: 'youtube', searchId, videoId },
  }));
}

/**
 * Such a row has neither source nor receipt. The song itself goes along as catalogOnly.
 */
export function catalogRow(song: ProviderCatalogSong): SearchResultRow {
  // A provider that leaves `explicit` out is treated like one that says null, which ratingOf turns
  // into "unrated".
  const { provider, id, title, artist, durationSeconds, explicit = null } = song;
  return {
    id: `catalog:${provider}:${id}`,
    title,
    artist: artist ?? '',
    rating: ratingOf(explicit),
    resultProvider: provider,
    persisted: false,
    catalogOnly: song,
    ...present({ durationSeconds }),
  };
}

/** From what a provider says of a song; null: nothing. */
export function ratingOf(explicit: boolean | null): 'clean' | 'explicit' | 'unrated' {
  return explicit === null ? 'unrated' : explicit ? 'explicit' : 'clean';
}

type Present<Facts> = { readonly [Name in keyof Facts]?: NonNullable<Facts[Name]> };

/** Without those that nobody knows. */
function present<Facts extends object>(facts: Facts): Present<Facts> {
  // Only undefined and null go: false and 0 are known facts, so `isDuet: false` stays. The cast is
  // needed because Object.fromEntries loses the names of the keys.
  return Object.fromEntries(
    Object.entries(facts).filter(([, value]) => value !== undefined && value !== null),
  ) as Present<Facts>;
}
