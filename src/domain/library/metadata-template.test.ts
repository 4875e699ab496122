/*
 * Checks how compileTemplate breaks a file name template into literals and fields, which message a
 * malformed template gets, and that validateMetadataTemplates applies the same rules to a whole
 * list.
 */
import { expect, test } from 'vitest';
import { compileTemplate, validateMetadataTemplates } from './metadata-template.ts';

/**
 * Kept in a constant because a dollar sign right before a brace would start an interpolation in
 * these template strings.
 */
const DOLLAR = '$';

test('a template is literals and fields, whatever way its placeholders are written', () => {
  // The dollar sign before a brace belongs to the placeholder, and the closing ".MP4" is dropped.
  // Spaces at the rim of a name go, those inside stay, as in "Mood  x".
  expect(compileTemplate(`${DOLLAR}{djCode}-{dj_code} [{ Mood  x }]/{Track Name}.MP4`)).toEqual([
    { kind: 'djCode', label: 'DJ Code' },
    { kind: 'literal', text: '-' },
    { kind: 'djCode', label: 'DJ Code' },
    { kind: 'literal', text: ' [' },
    { kind: 'custom', label: 'Mood  x' },
    { kind: 'literal', text: ']/' },
    { kind: 'title', label: 'Track Name' },
  ]);
  const labels = compileTemplate('{title} {Initial Key} {tempo} {catalog-number}').map((part) =>
    part.kind === 'literal' ? part.text : part.label,
  );
  expect(labels).toEqual(['Title', ' ', 'Key', ' ', 'BPM', ' ', 'Catalog Number']);
});

const FORM =
  'Each template must be 1–512 characters, without surrounding whitespace or backslashes. Use / between folders.';
const BRACE = 'Unmatched brace in metadata template.';
const NAME = 'Metadata placeholders need a nonempty name without braces, slashes or control characters.';
const SEPARATED = 'Metadata fields must be separated by a literal.';
const TITLE = 'Each template must include {title} or {trackName}.';
const SLASHES = 'Templates must describe complete path components separated by single slashes.';

// The long one has 7 characters for {Title} plus 506, so 513, one over the limit. With the dollar
// sign read as part of the placeholder for the title, nothing separates it from {Artist}.
test.each([
  ['', FORM],
  [' {Title}', FORM],
  ['{Artist}\\{Title}', FORM],
  [`{Title}${'x'.repeat(506)}`, FORM],
  ['{Title', BRACE],
  ['}{Title}', BRACE],
  ['{Title} }', BRACE],
  ['{Title} { }', NAME],
  ['{Title} {a{b}', NAME],
  ['{Title} {a／b}', NAME],
  ['{Artist}{Title}', SEPARATED],
  [`{Artist}${DOLLAR}{Title}`, SEPARATED],
  ['{Artist} - {Song}', TITLE],
  ['/{Title}', SLASHES],
  ['{Title}/', SLASHES],
  ['{Artist}//{Title}', SLASHES],
])('%s is refused', (template, message) => {
  expect(() => compileTemplate(template)).toThrow(message);
  expect(() => validateMetadataTemplates(['{Title}', template])).toThrow(message);
});

test('the list of templates is copied and has at most 32', () => {
  const templates = Array(32).fill('{Title}');
  expect(validateMetadataTemplates(templates)).toEqual(templates);
  expect(validateMetadataTemplates(templates)).not.toBe(templates);
  const message = 'Metadata templates must be a list of at most 32 strings.';
  expect(() => validateMetadataTemplates([...templates, '{Title}'])).toThrow(message);
  // The 7 must be noticed before any template is compiled, or the lone brace would give its own
  // message.
  expect(() => validateMetadataTemplates(['{', 7])).toThrow(message);
  expect(() => validateMetadataTemplates('{Title}')).toThrow(message);
});
