import { DEFAULT_SETTINGS } from '../../../../src/domain/settings/default-settings.ts';
import type { Settings } from '../../../../src/domain/settings/settings.ts';
import { DEFAULT_SHORTCUTS, type ShortcutMap } from '../../../../src/domain/settings/shortcuts.ts';
import type { ShowState } from '../../../../src/domain/show/state.ts';
import type { NoticeTone } from '../../components/notice.tsx';
import type { OpenDialogs } from './dialogs.ts';

/** What the main panel shows. "remote" is the view of Dada Rorav. */
export type View = 'library' | 'playlists' | 'sources' | 'requests' | 'singers' | 'remote';

/** What the regions of the host window share. What only one capability needs stands in a record of its own folder. */
export interface HostState {
  /** Null until the first one has come. */
  readonly show: ShowState | null;
  readonly settings: Settings;
  /** Empty until the settings are loaded. */
  readonly settingsPath: string;
  readonly systemPrefersDark: boolean;
  readonly shortcuts: ShortcutMap;
  readonly shortcutsPath: string;
  /** Of the application; empty until it is known. */
  readonly version: string;

  readonly view: View;
  readonly dialogs: OpenDialogs;
  readonly notice: { readonly message: string; readonly tone: NoticeTone } | null;
  /** Actions that the host waits for. */
  readonly actionsRunning: number;
  /** Page pixels: at the current zoom. */
  readonly windowWidth: number;
  readonly windowHeight: number;
  /** Epoch milliseconds; moves only while a start or a singer's return lies ahead. */
  readonly now: number;
}

export const INITIAL_HOST_STATE: HostState = {
  show: null,
  settings: DEFAULT_SETTINGS,
  settingsPath: '',
  systemPrefersDark: true,
  shortcuts: DEFAULT_SHORTCUTS,
  shortcutsPath: '',
  version: '',
  view: 'library',
  dialogs: {},
  notice: null,
  actionsRunning: 0,
  windowWidth: 1440,
  windowHeight: 900,
  now: 0,
};

/** An action is running: most buttons and keys wait. */
export const isBusy = (state: HostState): boolean => state.actionsRunning > 0;
