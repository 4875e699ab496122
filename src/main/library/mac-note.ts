/** A Mac notes what it knows of "Song.mp4" in "._Song.mp4": beside it on a drive, in the folder "__MACOSX" of a ZIP. */
export function isMacNote(name: string): boolean {
  return name.slice(name.lastIndexOf('/') + 1).startsWith('._');
}
