import { songSearchIdentity } from '../songs/song-identity.ts';
import type { YouTubeSong } from './online-songs.ts';
import type { SearchResultRow } from './result-row.ts';

const remembered = new WeakMap<SearchResultRow, string>();

/** Empty for a row without an artist or a title: such a one is like no other. */
function looseIdentity(row: SearchResultRow): string {
  const known = remembered.get(row);
  if (known !== undefined) return known;
  const identity = songSearchIdentity(row.artist, row.title) ?? '';
  remembered.set(row, identity);
  return identity;
}

/**
 * Leaves out the videos of songs that another source has too, and the finds of a YouTube search that are in the library
 * as another video. `songs` are those finds.
 */
export function withoutRepeatedVideos(
  rows: readonly SearchResultRow[],
  songs: readonly YouTubeSong[],
): readonly SearchResultRow[] {
  const videos = rows.filter(({ resultProvider }) => resultProvider === 'youtube');
  if (videos.length === 0) return rows;
  const elsewhere = new Set<string>();
  const saved = new Set<string>();
  for (const row of rows) {
    if (row.resultProvider !== 'youtube') elsewhere.add(looseIdentity(row));
    else if (!row.youtubeSearchReceipt) saved.add(looseIdentity(row));
  }
  // Read from a video's title, the artist may be the title and the title the artist.
  const unsure = new Set(songs.filter(({ metadataSource }) => metadataSource === 'video-title').map(videoIdOf));

  return rows.filter((row) => {
    if (row.resultProvider !== 'youtube') return true;
    const isKnown = (identity: string) =>
      identity !== '' && (elsewhere.has(identity) || (row.youtubeSearchReceipt !== undefined && saved.has(identity)));
    if (isKnown(looseIdentity(row))) return false;
    const isUnsure = row.youtubeSearchReceipt && unsure.has(row.youtubeSearchReceipt.videoId);
    return !(isUnsure && isKnown(songSearchIdentity(row.title, row.artist) ?? ''));
  });
}

const videoIdOf = ({ videoId }: YouTubeSong) => videoId;
