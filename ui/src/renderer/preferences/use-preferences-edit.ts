/*
 * Keeps an editable draft beside the baseline it started from, so that saving sends only the
 * changes, and merges in settings that change elsewhere while the dialog is open.
 */
import { useMemo, useState } from 'react';
import type { SettingsPatch } from '../../../../src/domain/settings/settings.ts';
import { useHostState } from '../host/host.ts';
import type { Preferences } from './preferences-context.ts';
import { changesOf, type PreferencesEdit, takeOutsideChanges } from './preferences-edit.ts';

/** What the controls of an open Preferences dialog share, and what it would save now. */
export function usePreferencesEdit(tell: (failure: string) => void): {
  readonly preferences: Preferences;
  readonly changes: () => SettingsPatch;
} {
  const settings = useHostState((state) => state.settings);
  const [edit, setEdit] = useState<PreferencesEdit>({ baseline: settings, draft: settings });
  const [followed, setFollowed] = useState(settings);
  // Setting state while rendering makes React render again at once, before the children see the
  // old draft. Updating followed ends the repetition.
  if (followed !== settings) {
    setFollowed(settings);
    setEdit(takeOutsideChanges(edit, followed, settings));
  }
  const { draft } = edit;
  const preferences = useMemo(
    () => ({
      draft,
      // Builds on the current edit, so two changes in one event both survive.
      change: (patch: SettingsPatch) => setEdit((current) => ({ ...current, draft: { ...current.draft, ...patch } })),
      tell,
    }),
    [draft, tell],
  );
  return { preferences, changes: () => changesOf(edit) };
}
