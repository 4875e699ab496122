/*
 * Reads a file as a playlist and keeps two kinds of failure apart: whatever rules the file out,
 * from its name to its content, ends as null, while other errors reach the caller.
 */
import { isAbsolute } from 'node:path';
import { MAX_PLAYLIST_FILE_BYTES, type PlaylistFile, parsePlaylistFile } from '../../domain/library/playlist-file.ts';
import { readUnchangedFile } from '../../machine/read-file.ts';
import { Refusal } from '../../shared/refusal.ts';

/** Null: the file is no playlist. Fails when the system can't read it. */
export async function readPlaylistFile(path: string): Promise<PlaylistFile | null> {
  if (!isAbsolute(path) || !isPlaylistFilename(path)) return null;
  try {
    const bytes = await readUnchangedFile(path, MAX_PLAYLIST_FILE_BYTES);
    return parsePlaylistFile(parseJson(bytes));
  } catch (error) {
    if (error instanceof Refusal) return null;
    throw error;
  }
}

export function isPlaylistFilename(path: string): boolean {
  return path.toLowerCase().endsWith('.json');
}

/** Undefined is no JSON. */
function parseJson(bytes: Buffer): unknown {
  try {
    // `fatal` makes invalid UTF-8 throw instead of turning into replacement characters, so damaged
    // text ends as undefined like broken JSON.
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
  } catch {
    return undefined;
  }
}
