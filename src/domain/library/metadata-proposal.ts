import type { MetadataFormat } from '../settings/vocabularies.ts';
import type { CapturedMetadataField, LibraryVersion } from '../songs/library-version.ts';
import { metadataFieldKey, validCapturedMetadata } from './captured-metadata.ts';
import { type FilenameMetadata, metadataFromPath } from './filename-metadata.ts';

const MAX_NAME_LENGTH = 500;

export interface ProposedField {
  readonly name: string;
  /** Both may be empty. */
  readonly before: string;
  readonly after: string;
}

/** What the templates would make of a song that is in the library already. */
export interface MetadataProposal {
  readonly next: LibraryVersion;
  readonly ambiguous: boolean;
  /** All that the file's name says, also what is known. */
  readonly fields: readonly ProposedField[];
}

/** Null: the file's name says nothing that can be used. `path`: of the host's own file. */
export function proposeMetadata(
  version: LibraryVersion,
  path: string,
  templates: readonly string[],
  fallback: MetadataFormat,
): MetadataProposal | null {
  if (version.source !== undefined || version.removedFromLibrary || !/\.mp4$/i.test(path)) return null;
  const found = metadataFromPath(path, templates, fallback);
  const { title, artist, matchedTemplate, ambiguous } = found;
  if (matchedTemplate === null || title.trim() === '') return null;
  if (title.length > MAX_NAME_LENGTH || artist.length > MAX_NAME_LENGTH) return null;
  const metadataFields = mergedFields(version.metadataFields ?? [], found.metadataFields ?? []);
  if (!validCapturedMetadata(metadataFields)) return null;
  const next: LibraryVersion = {
    ...version,
    title,
    artist,
    metadataTemplate: matchedTemplate,
    // The host has looked at it.
    metadataAmbiguous: false,
    ...(found.djCode !== undefined && { djCode: found.djCode }),
    ...(found.trackNumber !== undefined && { trackNumber: found.trackNumber }),
    ...(metadataFields.length > 0 && { metadataFields }),
  };
  return { next, ambiguous, fields: fieldsOf(version, next, found) };
}

/** A field that is known stays in its place, with the name and the value that are new. */
function mergedFields(
  known: readonly CapturedMetadataField[],
  found: readonly CapturedMetadataField[],
): readonly CapturedMetadataField[] {
  const byKey = new Map(known.map((field) => [metadataFieldKey(field.name), field]));
  for (const field of found) byKey.set(metadataFieldKey(field.name), field);
  return [...byKey.values()];
}

function fieldsOf(
  version: LibraryVersion,
  next: LibraryVersion,
  { metadataFields = [] }: FilenameMetadata,
): readonly ProposedField[] {
  const known = new Map(version.metadataFields?.map(({ name, value }) => [metadataFieldKey(name), value]));
  const fields = [
    { name: 'Artist', before: version.artist, after: next.artist },
    { name: 'Title', before: version.title, after: next.title },
    { name: 'DJ Code', before: version.djCode ?? '', after: next.djCode ?? '' },
    { name: 'Track Number', before: version.trackNumber ?? '', after: next.trackNumber ?? '' },
    ...metadataFields.map(({ name, value }) => ({
      name,
      before: known.get(metadataFieldKey(name)) ?? '',
      after: value,
    })),
  ];
  return fields.filter(({ before, after }) => before !== '' || after !== '');
}
