/*
 * Turns patterns for file names, such as "{artist} - {title}", into ordered lists of literal text
 * and named fields. `compileTemplate` checks the text as a whole, lets `templateParts` cut it at
 * its braces, and then asks that one part be the title. Names pass through `fieldName` before both
 * lookups, so spelling variants meet on one key. `validateMetadataTemplates` compiles a whole list
 * just to have faulty entries refused, and hands back the texts rather than the parts.
 */
import { Refusal } from '../../shared/refusal.ts';
import { validMetadataFieldName } from './captured-metadata.ts';

/** The placeholder names that hosts are offered. Any other name makes a field of its own. */
export const METADATA_TEMPLATE_FIELDS = [
  'Artist',
  'Title',
  'Track Name',
  'DJ Code',
  'Track Number',
  'Brand',
  'Key',
  'BPM',
  'Duration',
  'Source',
  'Date Added',
  'Filename',
  'Catalog Number',
] as const;

const MAX_TEMPLATES = 32;
const MAX_TEMPLATE_LENGTH = 512;

export type TemplateFieldKind = 'title' | 'artist' | 'djCode' | 'trackNumber' | 'custom';

export type TemplatePart =
  { readonly kind: 'literal'; readonly text: string } | { readonly kind: TemplateFieldKind; readonly label: string };

/**
 * Keys must be written as `fieldName` leaves them: lower case, without spaces, underscores or
 * hyphens. A key such as "track name" would never be found.
 */
const FIELD_KINDS: ReadonlyMap<string, TemplateFieldKind> = new Map([
  ['artist', 'artist'],
  ['name', 'title'],
  ['nametitle', 'title'],
  ['title', 'title'],
  ['track', 'title'],
  ['trackname', 'title'],
  ['djcode', 'djCode'],
  ['tracknumber', 'trackNumber'],
]);

/**
 * The offered names come last, so they win over an alias with the same key. A label doesn't decide
 * the kind: {tempo} is labelled "BPM" but stays a custom field.
 */
const CAPTURE_LABELS: ReadonlyMap<string, string> = new Map([
  ['initialkey', 'Key'],
  ['musicalkey', 'Key'],
  ['tempo', 'BPM'],
  ...METADATA_TEMPLATE_FIELDS.map((label) => [fieldName(label), label] as const),
]);

/** {DJ Code}, {dj_code} and {djCode} mean the same. */
function fieldName(name: string): string {
  return name.replace(/[\s_-]+/g, '').toLowerCase();
}

export function compileTemplate(template: string): TemplatePart[] {
  // The length is that of the whole text, a trailing ".mp4" included.
  if (!template || template.length > MAX_TEMPLATE_LENGTH || template !== template.trim() || template.includes('\\')) {
    throw new Refusal(
      'Each template must be 1–512 characters, without surrounding whitespace or backslashes. Use / between folders.',
    );
  }
  // With or without ".mp4" at its end, in any case, a template gives the same parts.
  const parts = templateParts(template.replace(/\.mp4$/i, ''));
  if (!parts.some((part) => part.kind === 'title')) {
    throw new Refusal('Each template must include {title} or {trackName}.');
  }
  // Slashes are looked at last, so a template that also lacks a title is refused for the title.
  if (template.startsWith('/') || template.endsWith('/') || template.includes('//')) {
    throw new Refusal('Templates must describe complete path components separated by single slashes.');
  }
  return parts;
}

function templateParts(pattern: string): TemplatePart[] {
  const parts: TemplatePart[] = [];
  let position = 0;
  while (position < pattern.length) {
    const open = pattern.indexOf('{', position);
    if (open === -1) {
      parts.push(...literalPart(pattern.slice(position)));
      break;
    }
    // One "$" right before a brace is dropped: "${title}" reads like "{title}", while "$${title}"
    // keeps a literal "$".
    parts.push(...literalPart(pattern.slice(position, open).replace(/\$$/, '')));
    const close = pattern.indexOf('}', open);
    if (close === -1) throw new Refusal(UNMATCHED_BRACE);
    const field = fieldPart(pattern.slice(open + 1, close));
    // Empty literals leave no part, so in "{artist}{title}" the part before the title is the
    // artist field. Nothing would show where one value ends and the next begins.
    // "{artist}${title}" fails too, as its "$" is gone by now.
    const before = parts.at(-1);
    if (before !== undefined && before.kind !== 'literal') {
      throw new Refusal('Metadata fields must be separated by a literal.');
    }
    parts.push(field);
    position = close + 1;
  }
  return parts;
}

const UNMATCHED_BRACE = 'Unmatched brace in metadata template.';

function literalPart(text: string): TemplatePart[] {
  // The caller has cut out each complete placeholder, so a closing brace in the remaining text has
  // no partner.
  if (text.includes('}')) throw new Refusal(UNMATCHED_BRACE);
  return text === '' ? [] : [{ kind: 'literal', text }];
}

function fieldPart(name: string): TemplatePart {
  if (!validMetadataFieldName(name)) {
    throw new Refusal('Metadata placeholders need a nonempty name without braces, slashes or control characters.');
  }
  const field = fieldName(name);
  // "{dj_code}" becomes the key "djcode", hence kind "djCode" and label "DJ Code". "{Mood Note}"
  // is in neither map and becomes a custom field that keeps its spelling.
  return { kind: FIELD_KINDS.get(field) ?? 'custom', label: CAPTURE_LABELS.get(field) ?? name.trim() };
}

export function validateMetadataTemplates(value: unknown): string[] {
  if (!Array.isArray(value) || value.length > MAX_TEMPLATES || !value.every((entry) => typeof entry === 'string')) {
    throw new Refusal('Metadata templates must be a list of at most 32 strings.');
  }
  // The first faulty template throws and so refuses the whole list; an empty list passes.
  for (const template of value) compileTemplate(template);
  return [...value];
}
