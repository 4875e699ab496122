import { open, stat } from 'node:fs/promises';
import { lookOnce } from '../../machine/look-once.ts';
import { READ_WITHOUT_WAITING } from '../../machine/read-file.ts';
import type { ServeMedia } from '../../platform/platform.ts';
import { lyricBackdropPath } from '../library/lyric-pairs/lyric-backdrop.ts';
import { emptyAnswer, rangedAnswer } from '../media/ranged-answer.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';

const LARGEST_BYTES = 512 * 1024 * 1024;

/** Gives the singer display the video that loops behind the words of a song. */
export function createBackdropServer(running: Running, services: Uses<'songOnDisplay'>): ServeMedia {
  // It is wanted with each song.
  const lookAt = lookOnce((path) => stat(path));
  return async ({ headers }) => {
    const path = lyricBackdropPath(running.settings, running.application.facts.resourcesFolder);
    if (!path || !services.songOnDisplay.recording || running.shuttingDown) return emptyAnswer(404);
    // Without it the words stand on a plain ground.
    const file = await lookAt(path)
      .then(() => open(path, READ_WITHOUT_WAITING))
      .catch(() => null);
    if (!file) return emptyAnswer(404);
    const status = await file.stat();
    if (status.isFile() && status.size > 0 && status.size <= LARGEST_BYTES) {
      return rangedAnswer(file, status.size, 'video/mp4', headers.range ?? null);
    }
    await file.close();
    return emptyAnswer(404);
  };
}

/** Null: the host wants none. */
export function backdropAddress({ settings, application }: Running, generation: string): string | null {
  const path = lyricBackdropPath(settings, application.facts.resourcesFolder);
  return path && `qmr-media://lyric-backdrop/${encodeURIComponent(generation)}`;
}
