import type { YouTubeSong } from './online-songs.ts';
import { type SearchResultRow, songNumber, songNumberOf } from './result-row.ts';

/**
 * The videos whose song no other source has: first those of the library, then those that a search has just found and the
 * library has not as another video. `finds` tells of the latter.
 */
export function withoutRepeatedVideos(
  videos: readonly SearchResultRow[],
  songs: readonly SearchResultRow[],
  finds: readonly YouTubeSong[],
): readonly SearchResultRow[] {
  if (videos.length === 0) return videos;
  const known = new Set(songs.map(songNumberOf));
  // Songs without an artist or a title are like no other.
  known.delete(0);
  const saved = videos.filter((row) => !row.receipt && !known.has(songNumberOf(row)));
  for (const row of videos) if (!row.receipt && songNumberOf(row) !== 0) known.add(songNumberOf(row));

  // Read from a video's title, the artist may be the title and the title the artist.
  const unsure = new Set(finds.filter(({ metadataSource }) => metadataSource === 'video-title').map(videoIdOf));
  const found = videos.filter(({ receipt, title, artist }) => {
    if (receipt?.kind !== 'youtube' || known.has(songNumber(artist, title))) return false;
    return !(unsure.has(receipt.videoId) && known.has(songNumber(title, artist)));
  });
  return [...saved, ...found];
}

const videoIdOf = ({ videoId }: YouTubeSong) => videoId;
