import type { SongSupplier } from './song-supplier.ts';

/** The host's own files. Nobody brings them: where one is gone, he links the song to it again. */
export const localSongs: SongSupplier = {
  needsRight: false,
  obstacle: (_, isHere) =>
    isHere ? null : 'The next song file is missing. Relink it from the song menu, then press Play.',
  delay: () => null,
  prepare: () => null,
  async idle() {},
  authorise: async () => null,
  progress: () => null,
  follow() {},
};
