import type { CapturedMetadataField } from '../songs/library-version.ts';
import { isCapturedValue, MAX_CAPTURED_METADATA_FIELDS, metadataFieldKey } from './captured-metadata.ts';
import type { TemplateFieldKind, TemplatePart } from './metadata-template.ts';

/** What a template read from a path. A field that it doesn't have is empty. */
export interface CapturedFields {
  readonly title: string;
  readonly artist: string;
  readonly djCode: string;
  readonly trackNumber: string;
  readonly custom: readonly CapturedMetadataField[];
}

export interface TemplateMatches {
  /** At most two, all different: two are enough to know that a path can be read in more than one way. */
  readonly results: readonly CapturedFields[];
  /** True when the search ended before it had tried everything. */
  readonly truncated: boolean;
}

const MAX_RESULTS = 2;
const MAX_STEPS = 4096;
const NOTHING_CAPTURED: CapturedFields = { title: '', artist: '', djCode: '', trackNumber: '', custom: [] };

export function matches(parts: readonly TemplatePart[], input: string): TemplateMatches {
  const results: CapturedFields[] = [];
  let steps = 0;

  const isOver = () => steps > MAX_STEPS || results.length === MAX_RESULTS;

  const visit = (index: number, position: number, captured: CapturedFields): void => {
    steps += 1;
    if (isOver()) return;
    const part = parts[index];
    if (part === undefined) {
      const isNew = position === input.length && !results.some((result) => sameFields(result, captured));
      if (isNew) results.push(captured);
    } else if (part.kind !== 'literal') {
      visitField(index, position, captured, part);
    } else if (input.startsWith(part.text, position)) {
      visit(index + 1, position + part.text.length, captured);
    }
  };

  const visitField = (index: number, position: number, captured: CapturedFields, field: TemplateField): void => {
    for (const end of candidateEnds(input, position, parts[index + 1])) {
      const text = input.slice(position, end).trim();
      if (text === '') continue;
      // What makes a text unfit stays in every longer one.
      if (!isCapturedValue(text) || (field.kind === 'trackNumber' && !/^\d+$/.test(text))) return;
      const next = capture(captured, field, text);
      if (next !== null) visit(index + 1, end, next);
      if (isOver()) return;
    }
  };

  visit(0, 0, NOTHING_CAPTURED);
  return { results, truncated: steps > MAX_STEPS };
}

interface TemplateField {
  readonly kind: TemplateFieldKind;
  readonly label: string;
}

/** A field ends where the next literal can begin, or with the input. */
function* candidateEnds(input: string, position: number, next: TemplatePart | undefined): Generator<number> {
  if (next?.kind !== 'literal') {
    yield input.length;
    return;
  }
  for (let end = input.indexOf(next.text, position); end !== -1; end = input.indexOf(next.text, end + 1)) yield end;
}

/** Null when the template names a field twice and the path holds two different texts for it. */
function capture(captured: CapturedFields, field: TemplateField, text: string): CapturedFields | null {
  if (field.kind === 'custom') {
    const key = metadataFieldKey(field.label);
    const isKnown = captured.custom.some((known) => metadataFieldKey(known.name) === key);
    if (isKnown || captured.custom.length === MAX_CAPTURED_METADATA_FIELDS) return captured;
    return { ...captured, custom: [...captured.custom, { name: field.label, value: text }] };
  }
  const known = captured[field.kind];
  if (known === '') return { ...captured, [field.kind]: text };
  return known.toLowerCase() === text.toLowerCase() ? captured : null;
}

export function sameFields(left: CapturedFields, right: CapturedFields): boolean {
  return (
    left.title === right.title &&
    left.artist === right.artist &&
    left.djCode === right.djCode &&
    left.trackNumber === right.trackNumber &&
    left.custom.length === right.custom.length &&
    left.custom.every(({ name, value }) => {
      const key = metadataFieldKey(name);
      return right.custom.some((field) => field.value === value && metadataFieldKey(field.name) === key);
    })
  );
}
