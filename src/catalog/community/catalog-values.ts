import { libraryDate } from '../../domain/library/track-facts.ts';
import { isYouTubeId } from '../../domain/songs/streaming-source.ts';

const LONGEST_ADDRESS = 4096;
const END_OF_TIME = 253_402_300_799_999;

/** The video that a catalog's link leads to. Null: to none that can be played here. */
export function watchedVideo(link: string): string | null {
  const url = link.length <= LONGEST_ADDRESS ? URL.parse(link) : null;
  if (url?.protocol !== 'https:' || url.username || url.password || url.port) return null;
  const id = idIn(url);
  return isYouTubeId(id) ? id : null;
}

function idIn({ hostname, pathname, searchParams }: URL): string | null {
  switch (hostname) {
    case 'youtu.be':
    case 'www.youtu.be':
      return pathname.slice(1).replace(/\/$/, '');
    case 'youtube.com':
    case 'www.youtube.com':
    case 'm.youtube.com': {
      const [id = null, ...others] = searchParams.getAll('v');
      return pathname === '/watch' && others.length === 0 ? id : null;
    }
    default:
      return null;
  }
}

/** The day of a "Created" value: a date, or "/Date(…)/" with milliseconds. */
export function addedDay(created: string | null): string | null {
  const [, milliseconds] = /^\/Date\((-?\d{1,15})(?:[+-]\d{4})?\)\/$/.exec(created ?? '') ?? [];
  if (milliseconds === undefined) return libraryDate(created);
  const time = Number(milliseconds);
  return time >= 0 && time <= END_OF_TIME ? new Date(time).toISOString().slice(0, 10) : null;
}
