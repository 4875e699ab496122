/*
 * Checks which sections a search, a click or a place name opens, using the real list of sections
 * and their keywords.
 */
import { expect, test } from 'vitest';
import { openAfterClick, openAfterSearch, sectionAt } from './open-sections.ts';
import { preferenceSections } from './preference-sections.ts';
import { preferenceSearchTerms } from './preferences-search.ts';

/**
 * Any address that isn't null will do; it only brings in the topics that need a relay.
 */
const sections = preferenceSections('https://rooms.example');

// An empty result stands for no terms, no match and several matches alike.
test.each([
  ['font', ['appearance']],
  ['Überblendung', []],
  ['headphones', ['audio-display']],
  ['queue', []],
  ['the', []],
])('searching "%s" opens %j', (text, open) => {
  expect(openAfterSearch(sections, preferenceSearchTerms(text))).toEqual(open);
});

test('a section opens alone, or beside the others', () => {
  expect(openAfterClick(['queue'], 'library', true)).toEqual(['queue', 'library']);
  expect(openAfterClick(['queue', 'library'], 'appearance', false)).toEqual(['appearance']);
  expect(openAfterClick(['queue', 'library'], 'queue', false)).toEqual(['library']);
});

test('a topic is opened by its own name', () => {
  expect(['singer-display', 'appearance', 'general'].map((place) => sectionAt(sections, place))).toEqual([
    'audio-display',
    'appearance',
    null,
  ]);
});
