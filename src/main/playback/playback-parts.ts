/*
 * Makes one set of the objects through which the playback services work together. Whoever takes
 * part must be given the same set: a second call makes another active song and other fences, which
 * know nothing of the first.
 */
import type { CheckSongFile } from '../media/check-song-file.ts';
import type { Running } from '../running.ts';
import type { UnderWay } from '../under-way.ts';
import { type ActiveSong, noActiveSong } from './active-song.ts';
import { createEarlyLoading, type EarlyLoading } from './early-loading.ts';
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
  readonly earlyLoading: EarlyLoading;
}

export function createPlaybackParts(running: Running, underWay: UnderWay, checkFile: CheckSongFile): PlaybackParts {
  // Both are made before the rest, since early loading needs this very song and the transport
  // reports its changes to these very fences.
  const fences = new Fences();
  const song = noActiveSong();
  return {
    song,
    earlyLoading: createEarlyLoading(running, song),
    fences,
    intents: createStartIntents(running),
    transport: createHostTransport(underWay, fences.changed, running.reportFault),
    checkFile,
  };
}
