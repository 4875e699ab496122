import { randomUUID } from 'node:crypto';
import { displayBridge } from '../../bridges/display-bridge.ts';
import { sameIdentity } from '../../machine/file-identity.ts';
import { lookOnce } from '../../machine/look-once.ts';
import { inTurn } from '../../shared/in-turn.ts';
import type { MediaIdentity } from '../media/media-identity.ts';
import { identityAt } from '../media/verified-media-file.ts';
import type { Running } from '../running.ts';
import type { ActiveSong } from './active-song.ts';
import { songAddress } from './serve-song.ts';

/** The song that may start next: its file, as the player reads it. */
export interface EarlySong {
  readonly generation: string;
  readonly path: string;
  readonly identity: MediaIdentity;
}

/**
 * Lets the singer display load the next song before anybody presses Play, so that it moves sooner. Nothing of it is shown
 * or heard before it has started.
 */
export interface EarlyLoading {
  /** After each change of the show: the file of the staged song while no other one is active; null: there is none. */
  follow(path: string | null): void;
  /** This song is about to start, and its file is being checked. `signal`: the start was given up. */
  begin(path: string, signal: AbortSignal): Promise<void>;
  /**
   * What the player has read counts only when it comes from the very file that was checked. Gives the generation with which
   * the song then starts; null: nothing is loaded.
   */
  checked(identity: MediaIdentity): string | null;
  /** The song has started, or won't. */
  end(): void;
}

export function createEarlyLoading(running: Running, song: ActiveSong): EarlyLoading {
  /** A drive that hangs holds up one look, not one for each staged song. */
  const lookInTurn = inTurn();
  /** The host may press Play again and again. */
  const lookAt = lookOnce(identityAt);
  let staged: string | null = null;
  let isStarting = false;
  /** Raised with each song: whoever waited and finds it changed gives up. */
  let turn = 0;

  const tell = () => {
    const { early } = song;
    const { audioOutputId: outputId } = running.settings;
    const video = early && { src: songAddress(early.generation), outputId, isStarting };
    running.tellSingerDisplay(displayBridge.onEarlySong, video);
  };
  const drop = () => {
    turn += 1;
    if (!song.early) return;
    song.early = null;
    tell();
  };
  const load = async (path: string, look: typeof identityAt) => {
    turn += 1;
    const own = turn;
    // What is wrong with the file is found when it is checked.
    const identity = await look(path).catch(() => null);
    if (own !== turn) return;
    const { early } = song;
    const isLoaded = early?.path === path && identity !== null && sameIdentity(early.identity, identity);
    // The browser remembers what it has read at an address: no other song, and no other file, may have the same one.
    if (!isLoaded) song.early = identity && { generation: randomUUID(), path, identity };
    tell();
  };
  const loadStaged = () => {
    if (staged === null) return drop();
    load(staged, (path) => lookInTurn(() => identityAt(path))).catch(running.reportFault);
  };

  return {
    follow(path) {
      const isKnown = path === staged;
      staged = path;
      if (isStarting) return;
      if (!isKnown) loadStaged();
      // The display's page may have begun anew.
      else if (song.early) tell();
    },
    async begin(path, signal) {
      isStarting = true;
      if (!signal.aborted) await load(path, lookAt);
    },
    checked(identity) {
      if (song.early && !sameIdentity(song.early.identity, identity)) drop();
      return song.early?.generation ?? null;
    },
    end() {
      if (!isStarting) return;
      isStarting = false;
      loadStaged();
    },
  };
}
