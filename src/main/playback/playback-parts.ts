import type { CheckSongFile } from '../media/check-song-file.ts';
import type { Running } from '../running.ts';
import type { UnderWay } from '../under-way.ts';
import { type ActiveSong, noActiveSong } from './active-song.ts';
import { Fences } from './fences.ts';
import { createHostTransport, type HostTransport } from './host-transport.ts';
import { createStartIntents, type StartIntents } from './start-intent.ts';

/** What the services of playback share among themselves alone. */
export interface PlaybackParts {
  readonly song: ActiveSong;
  readonly fences: Fences;
  readonly intents: StartIntents;
  readonly transport: HostTransport;
  readonly checkFile: CheckSongFile;
}

export function createPlaybackParts(running: Running, underWay: UnderWay, checkFile: CheckSongFile): PlaybackParts {
  const fences = new Fences();
  return {
    song: noActiveSong(),
    fences,
    intents: createStartIntents(running),
    transport: createHostTransport(underWay, fences.changed, running.reportFault),
    checkFile,
  };
}
