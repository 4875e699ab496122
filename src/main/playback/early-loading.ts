import { displayBridge } from '../../bridges/display-bridge.ts';
import { sameIdentity } from '../../machine/file-identity.ts';
import type { MediaIdentity } from '../media/media-identity.ts';
import { identityAt } from '../media/verified-media-file.ts';
import type { Running } from '../running.ts';
import type { ActiveSong } from './active-song.ts';
import { songAddress } from './serve-song.ts';

/** The song that is about to start: its file, as the player reads it. */
export interface EarlySong {
  readonly generation: string;
  readonly path: string;
  readonly identity: MediaIdentity;
}

/**
 * Lets the singer display load a song while its file is being checked, so that it moves sooner. Nothing of it is shown or
 * heard before it has started.
 */
export interface EarlyLoading {
  /** `signal`: the start was given up. */
  begin(generation: string, path: string, signal: AbortSignal): Promise<void>;
  /** What the player has read counts only when it comes from the very file that was checked. */
  checked(identity: MediaIdentity): void;
  /** The song has started, or won't. */
  end(): void;
}

export function createEarlyLoading(running: Running, song: ActiveSong): EarlyLoading {
  const end = () => {
    if (!song.early) return;
    song.early = null;
    running.tellSingerDisplay(displayBridge.onEarlySong, null);
  };
  return {
    async begin(generation, path, signal) {
      // What is wrong with the file is found when it is checked.
      const identity = await identityAt(path).catch(() => null);
      if (!identity || signal.aborted) return;
      song.early = { generation, path, identity };
      const video = { src: songAddress(generation), outputId: running.settings.audioOutputId };
      running.tellSingerDisplay(displayBridge.onEarlySong, video);
    },
    checked(identity) {
      if (song.early && !sameIdentity(song.early.identity, identity)) end();
    },
    end,
  };
}
