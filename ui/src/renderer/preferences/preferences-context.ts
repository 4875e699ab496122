import { createContext, useContext } from 'react';
import type { Settings, SettingsPatch } from '../../../../src/domain/settings/settings.ts';

/** What every control of Preferences works with. */
export interface Preferences {
  /** Not saved yet. */
  readonly draft: Settings;
  change(patch: SettingsPatch): void;
  /** What a button couldn't do; empty: nothing is wrong. */
  tell(failure: string): void;
}

export const PreferencesContext = createContext<Preferences | null>(null);

export function usePreferences(): Preferences {
  const preferences = useContext(PreferencesContext);
  if (!preferences) throw new Error('This control stands outside Preferences.');
  return preferences;
}
