import { extname } from 'node:path';

/** File names are read as those of videos: another extension would count as a part of the song's name. */
export function namedAsVideo(path: string): string {
  return `${path.slice(0, path.length - extname(path).length)}.mp4`;
}
