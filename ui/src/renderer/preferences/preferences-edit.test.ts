/*
 * Checks how an edit takes in what was changed elsewhere before it is saved. Each test edits the
 * default settings, passes a later state through takeOutsideChanges and looks at what changesOf
 * would still write.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../../../src/domain/settings/default-settings.ts';
import { changesOf, type PreferencesEdit, takeOutsideChanges } from './preferences-edit.ts';

const edited = (patch: Partial<PreferencesEdit['draft']>): PreferencesEdit => ({
  baseline: DEFAULT_SETTINGS,
  draft: { ...DEFAULT_SETTINGS, ...patch },
});

test('only what was edited is saved, whatever else has changed meanwhile', () => {
  // An empty songBlacklist equals the default by value, so it isn't counted as a change.
  const edit = edited({ autoApprove: false, metadataTemplates: ['Title'], songBlacklist: [] });
  const now = { ...DEFAULT_SETTINGS, masterVolume: 0.2, autoApprove: true };
  const following = takeOutsideChanges(edit, DEFAULT_SETTINGS, now);
  expect(changesOf(following)).toEqual({ autoApprove: false, metadataTemplates: ['Title'] });
});

test('what the menu changes replaces the edit of it, a layout as a whole', () => {
  const edit = edited({ accentColor: 'pink', appearance: 'day', hostPreviewPosition: 'below' });
  // Only layout differs in its row, yet hostPreviewPosition goes back to 'above' with it.
  const now = { ...DEFAULT_SETTINGS, accentColor: 'purple', layout: 'library' } as const;
  const following = takeOutsideChanges(edit, DEFAULT_SETTINGS, now);
  expect(following.draft).toMatchObject({ accentColor: 'purple', layout: 'library', hostPreviewPosition: 'above' });
  expect(changesOf(following)).toEqual({ appearance: 'day' });
});
