/*
 * Checks how typed search words are matched with a topic and how local times are turned into UTC
 * and back.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { fromLocalDateTimeInput, toLocalDateTimeInput } from './local-date-time.ts';
import { matchesPreferenceTerms, preferenceSearchTerms } from './preferences-search.ts';

// The expected times hold in one zone only: in summer Berlin is two hours ahead, so 23:30 is 21:30
// UTC.
beforeAll(() => void vi.stubEnv('TZ', 'Europe/Berlin'));
afterAll(() => void vi.unstubAllEnvs());

// Stop words drop out, leaving "color" and "window". "ÁCCENT-color" folds to "accent color". Empty
// text has no terms, so nothing can fail to match.
test.each([
  ['the color of my window', true],
  ['Couleur', false],
  ['ÁCCENT-color', true],
  ['accent volume', false],
  ['', true],
])('%j finds the accent colour: %j', (text, found) => {
  expect(matchesPreferenceTerms(preferenceSearchTerms(text), 'Appearance', 'Accent color', 'window')).toBe(found);
});

test('a local time comes back as it was written', () => {
  expect(fromLocalDateTimeInput('2026-07-01T23:30')).toBe('2026-07-01T21:30:00.000Z');
  expect(toLocalDateTimeInput('2026-07-01T21:30:00.000Z')).toBe('2026-07-01T23:30');
  expect([fromLocalDateTimeInput(''), toLocalDateTimeInput(''), toLocalDateTimeInput('soon')]).toEqual(['', '', '']);
});

// In the night of 29 March 2026 the clocks in Berlin go from 2 to 3.
test.each(['2026-03-29T02:30', '2026-02-30T10:00', '2026-07-01', 'tomorrow'])('%s is no local time', (value) => {
  expect(() => fromLocalDateTimeInput(value)).toThrow('Choose a valid local banner stop time.');
});
