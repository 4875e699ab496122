/** The links between songs and their files. */
export interface LibraryFiles {
  /** A song is being relinked, or songs are being removed: the show can't be replaced now. */
  readonly busy: boolean;
}

export const absentLibraryFiles: LibraryFiles = { busy: false };
