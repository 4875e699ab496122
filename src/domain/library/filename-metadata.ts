import { remembered } from '../../shared/remembered.ts';
import type { MetadataFormat } from '../settings/vocabularies.ts';
import type { CapturedMetadataField } from '../songs/library-version.ts';
import { compileTemplate, type TemplatePart } from './metadata-template.ts';
import { type CapturedFields, matches, sameFields } from './template-match.ts';

/** The most versions in one batch of a review of file names. */
export const MAX_FILENAME_METADATA_BATCH = 200;

export interface FilenameMetadata {
  readonly title: string;
  /** May be empty. */
  readonly artist: string;
  readonly djCode?: string;
  readonly trackNumber?: string;
  readonly metadataFields?: readonly CapturedMetadataField[];
  /** Null when no template fitted and the file name was read by the fallback format. */
  readonly matchedTemplate: string | null;
  /** True when the path can be read in more than one way, or not every way was tried. */
  readonly ambiguous: boolean;
}

export function metadataFromPath(
  path: string,
  templates: readonly string[],
  fallback: MetadataFormat,
): FilenameMetadata {
  const components = path.split(/[/\\]/).filter((component) => component !== '');
  const name = (components.pop() ?? '').replace(/\.mp4$/i, '');
  components.push(name);

  let winner: { readonly fields: CapturedFields; readonly template: string } | null = null;
  let ambiguous = false;
  for (const { template, depth, parts } of compiledTemplates(templates)) {
    if (components.length < depth) continue;
    const { results, truncated } = matches(parts, components.slice(-depth).join('/'));
    ambiguous ||= truncated;
    for (const fields of results) {
      winner ??= { fields, template };
      ambiguous ||= !sameFields(winner.fields, fields);
    }
  }
  if (winner === null) return { ...metadataFromFilename(name, fallback), matchedTemplate: null, ambiguous };
  const { title, artist, djCode, trackNumber, custom } = winner.fields;
  return {
    title,
    artist,
    ...(djCode !== '' && { djCode }),
    ...(trackNumber !== '' && { trackNumber }),
    ...(custom.length > 0 && { metadataFields: custom }),
    matchedTemplate: winner.template,
    ambiguous,
  };
}

interface CompiledTemplate {
  readonly template: string;
  /** How many folders and file names it describes. */
  readonly depth: number;
  readonly parts: readonly TemplatePart[];
}

/** An import reads thousands of paths with the same list of templates. */
const compiledTemplates = remembered((templates: readonly string[]): readonly CompiledTemplate[] =>
  templates.map((template) => ({
    template,
    depth: template.split('/').length,
    parts: compileTemplate(template),
  })),
);

export function metadataFromFilename(
  stem: string,
  format: MetadataFormat,
): { readonly title: string; readonly artist: string } {
  const text = stem.trim();
  const separator = text.indexOf(' - ');
  if (format === 'filename' || separator === -1) return { title: text, artist: '' };
  const first = text.slice(0, separator).trim();
  const second = text.slice(separator + 3).trim();
  return format === 'artist-title' ? { artist: first, title: second } : { artist: second, title: first };
}
