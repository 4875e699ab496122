/*
 * Answers the display's requests for the current bumper track with the bytes of its file, whole or
 * in the range asked for. The request must name the current generation, so an address from an
 * earlier start gets a 404. The file is examined before it is opened, and failures also end in a
 * 404.
 */
import { open, stat } from 'node:fs/promises';
import { extname } from 'node:path';
import { lookOnce } from '../../machine/look-once.ts';
import type { ServeMedia } from '../../platform/platform.ts';
import { errorCode } from '../../shared/failure.ts';
import { emptyAnswer, rangedAnswer } from '../media/ranged-answer.ts';
import { BUMPER_TYPES, type BumperFile } from './bumper-list.ts';

/** Gives the singer display the track that is current, by its generation. */
export function createBumperServer(
  current: () => { readonly generation: string; readonly track: BumperFile } | null,
  reportFault: (error: unknown) => void,
): ServeMedia {
  // Music is wanted after each song.
  const lookAt = lookOnce((path) => stat(path));
  return async ({ path, headers }) => {
    const playing = current();
    const type = playing && BUMPER_TYPES.get(extname(playing.track.path).toLowerCase());
    // Nothing plays, the file type is unknown, or the address is out of date. The path is compared
    // in its encoded form: generation `a b` is asked for as `a%20b`.
    if (!type || path !== encodeURIComponent(playing.generation)) return emptyAnswer(404);
    try {
      // Opening a pipe could take for ever.
      const found = await lookAt(playing.track.path);
      if (!found.isFile() || found.size === 0) return emptyAnswer(404);
      const file = await open(playing.track.path);
      return await rangedAnswer(file, found.size, type, headers.range ?? null);
    } catch (error) {
      // A file that has been moved or deleted is an ordinary case and isn't reported.
      if (errorCode(error) !== 'ENOENT') reportFault(error);
      return emptyAnswer(404);
    }
  };
}
