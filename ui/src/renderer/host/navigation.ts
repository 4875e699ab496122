import type { LiveRecord } from '../../components/live-record.ts';
import { dialogsThat, type OpenDialogAbout, type PreferencesSection, withoutDialogs } from './dialogs.ts';
import { type HostState, isBusy } from './host-state.ts';
import type { Notices } from './notices.ts';
import type { PageSettings } from './page-settings.ts';
import type { View } from './shell-state.ts';

/** Dialogs about one thing, which give way when the host turns to something else. */
const PASSING_DIALOGS = dialogsThat({
  hostSetup: false,
  preferences: false,
  saveView: true,
  visiblePanels: true,
  editRequest: true,
  addToQueue: true,
  addToPlaylist: true,
  editSong: true,
  missingFiles: false,
  libraryFiles: false,
  question: false,
});

export interface Navigation {
  /** Shows the main panel too, if it was hidden. */
  openView(view: View): void;
  /** Brings the search field into view and gives it the focus. */
  focusLibrarySearch(): void;
  /** While the window is busy, it waits for the end of that action. */
  openPreferences(section: PreferencesSection): void;
}

export function createNavigation(
  state: LiveRecord<HostState>,
  settings: PageSettings,
  notices: Notices,
  openDialog: OpenDialogAbout,
): Navigation {
  /** Asked for while the window was busy. */
  let waitingSection: PreferencesSection | null = null;
  let preferencesRequests = 0;

  const showPanels = async (view: View, revealNavigation: boolean) => {
    state.change({ view });
    const { hostVisiblePanels: panels } = state.current.settings;
    const navigation = panels.navigation || revealNavigation;
    if (panels.library && navigation === panels.navigation) return;
    try {
      await settings.write({ hostVisiblePanels: { ...panels, library: true, navigation } });
    } catch {
      notices.show('Could not open the workspace. Check that Melvane can save preferences.', 'error');
    }
  };

  const openPreferences = (section: PreferencesSection) => {
    if (isBusy(state.current)) {
      waitingSection = section;
      notices.show('Preferences will open when the current action finishes.', 'info');
      return;
    }
    waitingSection = null;
    state.change({ dialogs: withoutDialogs(state.current.dialogs, PASSING_DIALOGS) });
    openDialog('preferences', { section, request: ++preferencesRequests });
  };
  state.subscribe(() => {
    if (waitingSection !== null && !isBusy(state.current)) openPreferences(waitingSection);
  });

  return {
    openPreferences,
    openView: (view) => void showPanels(view, false),
    focusLibrarySearch() {
      waitingSection = null;
      const dialogs = withoutDialogs(state.current.dialogs, [...PASSING_DIALOGS, 'preferences', 'libraryFiles']);
      state.change({ dialogs, searchFocusWanted: true });
      void showPanels('library', true);
    },
  };
}
