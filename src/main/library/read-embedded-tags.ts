/*
 * Reads title and artist from an MP4 between two looks at the file. Its fingerprint must first
 * equal the stored one, and after the probe its path and real path must both still have the
 * identity found then. One signal joins the caller's cancelling with a limit of 12 seconds, and
 * failures on the way become a status.
 */
import { realpath } from 'node:fs/promises';
import { extname, isAbsolute } from 'node:path';
import type { EmbeddedMetadataResult } from '../../bridges/library.ts';
import { ProgramError } from '../../machine/run-program.ts';
import { isWholeText } from '../../shared/control-characters.ts';
import { isRecord } from '../../shared/record.ts';
import type { CheckSongFile } from '../media/check-song-file.ts';
import { mediaIdentityMatches } from '../media/verified-media-file.ts';
import { probeSongTags } from '../programs/container-probe.ts';
import type { MediaRow } from '../store/media-rows.ts';
import { isInside } from './files/is-inside.ts';

const LONGEST_MS = 12_000;
const MAX_TAG_LENGTH = 500;

/**
 * Title and artist in the host's own video, as long as it is the very file that was imported. What the application made
 * itself, in its profile folder, is never read. Doesn't fail.
 */
export async function readEmbeddedTags(
  { path, fingerprint }: MediaRow,
  profileFolder: string,
  check: CheckSongFile,
  cancelled: AbortSignal,
): Promise<EmbeddedMetadataResult> {
  if (!isAbsolute(path) || extname(path).toLowerCase() !== '.mp4') return { status: 'unsupported' };
  const signal = AbortSignal.any([cancelled, AbortSignal.timeout(LONGEST_MS)]);
  try {
    const realPath = await realpath(path);
    const ownFolders = [profileFolder, await realpath(profileFolder)];
    // A link on either side could hide that the file lies inside, so both forms of its path are
    // compared with both forms of the folder.
    if (ownFolders.some((folder) => isInside(folder, path) || isInside(folder, realPath))) {
      return { status: 'unsupported' };
    }
    const found = await check(path, signal);
    if (found.fingerprint !== fingerprint) return { status: 'changed' };
    const probed = await probeSongTags(realPath, signal);
    signal.throwIfAborted();
    if (probed === null) return { status: 'tool-missing' };
    const tags = tagsIn(probed);
    const isUnchanged = await Promise.all([realPath, path].map((one) => mediaIdentityMatches(one, found.identity)));
    if (isUnchanged.includes(false)) return { status: 'changed' };
    signal.throwIfAborted();
    return { status: 'ready', ...tags };
  } catch (error) {
    // Asks the caller's signal, not the joined one: running out of time is "unavailable", not
    // "cancelled".
    if (cancelled.aborted) return { status: 'cancelled' };
    const isGone = error instanceof ProgramError && error.reason === 'not-started';
    return { status: isGone ? 'tool-missing' : 'unavailable' };
  }
}

function tagsIn(probed: unknown): { readonly title: string | null; readonly artist: string | null } {
  const format = isRecord(probed) ? probed.format : null;
  // A container without tags gives null for both, but one without a format throws and ends as
  // "unavailable".
  const tags = isRecord(format) ? (format.tags ?? {}) : null;
  if (!isRecord(tags)) throw new Error('Invalid container tag data.');
  return { title: usableTag(tags.title), artist: usableTag(tags.artist) };
}

function usableTag(tag: unknown): string | null {
  const text = typeof tag === 'string' ? tag.trim() : '';
  return isWholeText(text, MAX_TAG_LENGTH) ? text : null;
}
