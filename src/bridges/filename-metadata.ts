import type { ProposedField } from '../domain/library/metadata-proposal.ts';
import type { MetadataFormat } from '../domain/settings/vocabularies.ts';
import { request } from './members.ts';

/** Templates that are still being written. */
export interface FilenameMetadataDraft {
  readonly metadataTemplates: readonly string[];
  readonly metadataFormat: MetadataFormat;
}

/** What the templates would make of one song. */
export interface FilenameMetadataProposal {
  /** Of the version. */
  readonly id: string;
  readonly filename: string;
  readonly oldArtist: string;
  readonly oldTitle: string;
  readonly artist: string;
  readonly title: string;
  /** The name can be read in more than one way. */
  readonly ambiguous: boolean;
  /** Names exactly this change of exactly this song: with it the host agrees. */
  readonly token: string;
  readonly changed: boolean;
  readonly fields: readonly ProposedField[];
}

export interface FilenameMetadataPart {
  readonly proposals: readonly FilenameMetadataProposal[];
  /** Where to go on; null: the whole library has been looked at. */
  readonly next: number | null;
}

export type FilenameMetadataSelection = readonly Pick<FilenameMetadataProposal, 'id' | 'token'>[];

export interface FilenameMetadataApplied {
  /** How many songs. */
  readonly updated: number;
  /** Those that are no longer what the host has seen. */
  readonly failedIds: readonly string[];
}

export const filenameMetadata = {
  /**
   * Reads the songs' file names part by part, from the beginning when `start` isn't given. A draft also lists what
   * stays as it is; null stands for the saved templates and lists only changes.
   */
  previewFilenameMetadata: request<
    readonly [draft: FilenameMetadataDraft | null, start?: number | null],
    FilenameMetadataPart
  >('host:preview-filename-metadata'),
  /** By the saved templates, at most 200 songs at once. */
  applyFilenameMetadata: request<readonly [selected: FilenameMetadataSelection], FilenameMetadataApplied>(
    'host:apply-filename-metadata',
  ),
};
