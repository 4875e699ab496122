import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';

/** The dialogs that can be open, each with what it is about. `open-dialogs.tsx` draws them. */
export interface DialogSubjects {
  readonly hostSetup: true;
  readonly preferences: PreferencesPlace;
  readonly saveView: true;
  readonly visiblePanels: true;
  readonly editRequest: { readonly requestId: string };
  readonly addToQueue: { readonly song: SearchResultRow };
  readonly addToPlaylist: { readonly versionId: string };
  readonly editSong: { readonly versionId: string };
  readonly missingFiles: true;
  readonly libraryFiles: true;
  readonly question: Question;
}

export type DialogName = keyof DialogSubjects;
export type OpenDialogs = { readonly [Name in DialogName]?: DialogSubjects[Name] };

export type PreferencesSection = 'general' | 'appearance' | 'keyboard-shortcuts' | 'updates';

export interface PreferencesPlace {
  readonly section: PreferencesSection;
  /** Another number asks for the section again, also when Preferences is open already. */
  readonly request: number;
}

export interface Question {
  readonly text: string;
  /** On the button that says yes. */
  readonly action: string;
  readonly answer: (agreed: boolean) => void;
}

/** Those of which it is true. A new dialog has to be decided on in each such table. */
export function dialogsThat(decided: Readonly<Record<DialogName, boolean>>): readonly DialogName[] {
  return (Object.keys(decided) as DialogName[]).filter((name) => decided[name]);
}

export function isAnyOpen(dialogs: OpenDialogs, names: readonly DialogName[]): boolean {
  return names.some((name) => dialogs[name] !== undefined);
}

export function withoutDialogs(dialogs: OpenDialogs, closed: readonly DialogName[]): OpenDialogs {
  if (!isAnyOpen(dialogs, closed)) return dialogs;
  return Object.fromEntries(Object.entries(dialogs).filter(([name]) => !closed.some((other) => other === name)));
}
