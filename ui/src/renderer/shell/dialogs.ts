/** The dialogs that can be open, each with what it is about. */
export interface DialogSubjects {
  readonly hostSetup: true;
  readonly preferences: PreferencesPlace;
  readonly saveView: true;
  readonly visiblePanels: true;
  readonly editRequest: { readonly requestId: string };
  readonly addToQueue: { readonly versionId: string };
  readonly addToPlaylist: { readonly versionId: string };
  readonly editSong: { readonly versionId: string };
  readonly missingFiles: true;
  readonly libraryFiles: true;
}

export type DialogName = keyof DialogSubjects;
export type OpenDialogs = { readonly [Name in DialogName]?: DialogSubjects[Name] };

export interface PreferencesPlace {
  readonly section: string;
  /** Another number asks for the section again, also when Preferences is open already. */
  readonly request: number;
}

export function isAnyDialogOpen(dialogs: OpenDialogs): boolean {
  return Object.keys(dialogs).length > 0;
}

export function withoutDialogs(dialogs: OpenDialogs, closed: readonly DialogName[]): OpenDialogs {
  if (!closed.some((name) => name in dialogs)) return dialogs;
  return Object.fromEntries(Object.entries(dialogs).filter(([name]) => !closed.some((other) => other === name)));
}
