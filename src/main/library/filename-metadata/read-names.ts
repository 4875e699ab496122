import { createHash } from 'node:crypto';
import type { FilenameMetadataProposal } from '../../../bridges/filename-metadata.ts';
import { proposeMetadata } from '../../../domain/library/metadata-proposal.ts';
import type { MetadataFormat } from '../../../domain/settings/vocabularies.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { isRecord } from '../../../shared/record.ts';
import { filenameOf } from '../../store/media-rows.ts';

export interface NamedSong {
  readonly version: LibraryVersion;
  /** Of the host's own file. */
  readonly path: string;
}

export interface NamesToRead {
  readonly songs: readonly NamedSong[];
  readonly templates: readonly string[];
  readonly fallback: MetadataFormat;
  /** Also lists what stays as it is. */
  readonly includeUnchanged: boolean;
}

export interface ReadName {
  readonly proposal: FilenameMetadataProposal;
  readonly next: LibraryVersion;
}

/** A name with many separators can be read in thousands of ways, so this belongs into a thread. */
export function readNames({ songs, templates, fallback, includeUnchanged }: NamesToRead): readonly ReadName[] {
  return songs.flatMap(({ version, path }) => {
    const proposed = proposeMetadata(version, path, templates, fallback);
    if (proposed === null) return [];
    const { next, ambiguous } = proposed;
    const changes = proposed.fields.filter(({ before, after }) => before !== after);
    const changed = changes.length > 0;
    if (!changed && !includeUnchanged) return [];
    const proposal = {
      id: version.id,
      filename: filenameOf(path),
      oldArtist: version.artist,
      oldTitle: version.title,
      artist: next.artist,
      title: next.title,
      ambiguous,
      token: tokenOf([path, templates, fallback, version, next]),
      changed,
      fields: includeUnchanged ? proposed.fields : changes,
    };
    return [{ proposal, next }];
  });
}

/** The same values give the same token, in whichever order a record has its fields. */
function tokenOf(values: readonly unknown[]): string {
  const inOrder = (_: string, value: unknown) =>
    isRecord(value)
      ? Object.fromEntries(Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1)))
      : value;
  return createHash('sha256').update(JSON.stringify(values, inOrder)).digest('hex');
}
