/*
 * Checks the step from stored switches to the sources shown, and back from a chosen set of sources
 * to the switches that must be stored.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SETTINGS, DEFAULT_SOURCE_VISIBILITY } from './default-settings.ts';
import { applySourceVisibility, effectiveSourceVisibility } from './source-visibility.ts';

const ALL = DEFAULT_SOURCE_VISIBILITY;

test('YouTube is shown when both of its switches are on, and one change sets both', () => {
  const settings = { ...DEFAULT_SETTINGS, youtubeSearchEnabled: false };
  const shown = effectiveSourceVisibility(settings);
  expect(shown).toEqual({ ...ALL, youtube: false });
  // `shown` already has YouTube off because of its search switch, so passing it back stores false
  // in both places.
  expect(applySourceVisibility(settings, { ...shown, local: false })).toMatchObject({
    sourceVisibility: { local: false, youtube: false },
    youtubeSearchEnabled: false,
  });
  expect(applySourceVisibility(settings, { ...shown, youtube: true }).youtubeSearchEnabled).toBe(true);
});

test('showing a service anew switches the catalogs on, and nothing here switches them off', () => {
  const withoutSunfly = { ...ALL, sunfly: false };
  const settings = { ...DEFAULT_SETTINGS, providerCatalogEnabled: false, sourceVisibility: withoutSunfly };
  expect(applySourceVisibility(settings, ALL).providerCatalogEnabled).toBe(true);
  // Sunfly stays hidden and only `local` changes, so no catalog service goes from hidden to shown
  // and the switch stays off.
  expect(applySourceVisibility(settings, { ...withoutSunfly, local: false }).providerCatalogEnabled).toBe(false);
  expect(applySourceVisibility(DEFAULT_SETTINGS, withoutSunfly).providerCatalogEnabled).toBe(true);
});
