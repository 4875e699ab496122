import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import type { LiveRecord } from '../../components/live-record.ts';

/** The dialogs that can be open, each with what it is about. `open-dialogs.tsx` draws them. */
export interface DialogSubjects {
  readonly hostSetup: object;
  readonly preferences: PreferencesPlace;
  readonly saveView: object;
  readonly visiblePanels: object;
  readonly editRequest: { readonly requestId: string };
  readonly addToQueue: { readonly song: SearchResultRow };
  readonly addToPlaylist: { readonly versionId: string };
  readonly editSong: { readonly versionId: string };
  readonly missingFiles: object;
  readonly libraryFiles: object;
  readonly question: Question;
}

export type DialogName = keyof DialogSubjects;
export type OpenDialogs = { readonly [Name in DialogName]?: OpenDialog<Name> };

export type OpenDialog<Name extends DialogName> = DialogSubjects[Name] & {
  /** Closes this dialog alone: an answer that comes late leaves the next one of the same name open. */
  readonly close: () => void;
};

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

/** Gives what closes the dialog. */
export type OpenDialogAbout = <Name extends DialogName>(name: Name, subject: DialogSubjects[Name]) => () => void;

export function createDialogs(state: LiveRecord<{ readonly dialogs: OpenDialogs }>): OpenDialogAbout {
  return (name, subject) => {
    const close = () => {
      const { dialogs } = state.current;
      if (dialogs[name] === dialog) state.change({ dialogs: withoutDialogs(dialogs, [name]) });
    };
    const dialog = { ...subject, close };
    state.change({ dialogs: { ...state.current.dialogs, [name]: dialog } });
    return close;
  };
}
