import { sameIdentity } from '../../../machine/file-identity.ts';
import { identityAt } from '../../media/verified-media-file.ts';
import { probeContainerFile } from '../../programs/container-probe.ts';
import { readContainerMetadata } from '../container-metadata.ts';
import { mayHaveDateTag } from './date-tags.ts';

/** Null: the file tells none, changed while it was read, or can't be read in time. An import goes on without. */
export async function readImportedVideoReleaseDate(path: string, signal: AbortSignal): Promise<string | null> {
  try {
    const before = await identityAt(path);
    if (before === null || !(await mayHaveDateTag(path))) return null;
    const probed = await probeContainerFile(path, '.mp4', signal);
    if (!sameIdentity(await identityAt(path), before)) return null;
    return readContainerMetadata(probed).releaseDate ?? null;
  } catch {
    return null;
  }
}
