import type { OfferedServices } from '../../../../src/bridges/shell.ts';
import { DEFAULT_SETTINGS } from '../../../../src/domain/settings/default-settings.ts';
import type { HostPanelSizes } from '../../../../src/domain/settings/host-layout.ts';
import type { Settings } from '../../../../src/domain/settings/settings.ts';
import { DEFAULT_SHORTCUTS, type ShortcutMap } from '../../../../src/domain/settings/shortcuts.ts';
import type { NoticeTone } from '../../components/notice.tsx';
import type { OpenDialogs } from './dialogs.ts';

/** What the main panel shows. "remote" is the view of Dada Rorav. */
export type View = 'library' | 'playlists' | 'sources' | 'requests' | 'singers' | 'remote';

export interface ShellState extends OfferedServices {
  readonly settings: Settings;
  /** Empty until the settings are loaded. */
  readonly settingsPath: string;
  readonly systemPrefersDark: boolean;
  /** Null: whatever needs the relay of the internet rooms stays away. */
  readonly relayOrigin: string | null;
  readonly shortcuts: ShortcutMap;
  readonly shortcutsPath: string;
  /** Of the application; empty until it is known. */
  readonly version: string;

  readonly view: View;
  readonly dialogs: OpenDialogs;
  readonly notice: { readonly message: string; readonly tone: NoticeTone } | null;
  /** The newest first. */
  readonly keptProblems: readonly string[];
  /** Actions that the host waits for. */
  readonly actionsRunning: number;
  /** The next accent colour is being saved. */
  readonly accentCycling: boolean;
  /** The search field takes the focus as soon as it is there. */
  readonly searchFocusWanted: boolean;
  /** As the host wants them, also while they are being changed. `panelRanges` says what fits the window. */
  readonly panelSizes: HostPanelSizes;
  /** In page pixels, which grow with the zoom. */
  readonly windowWidth: number;
  readonly windowHeight: number;
}

export const NOTHING_OFFERED: OfferedServices = {
  searchableSources: ['local'],
  providerCatalogs: [],
  hasKaraFunAccounts: false,
  hasPartyTymeAccounts: false,
  hasKaraokeOnDemand: false,
};

export const INITIAL_SHELL_STATE: ShellState = {
  settings: DEFAULT_SETTINGS,
  settingsPath: '',
  systemPrefersDark: true,
  relayOrigin: null,
  ...NOTHING_OFFERED,
  shortcuts: DEFAULT_SHORTCUTS,
  shortcutsPath: '',
  version: '',
  view: 'library',
  dialogs: {},
  notice: null,
  keptProblems: [],
  actionsRunning: 0,
  accentCycling: false,
  searchFocusWanted: false,
  panelSizes: DEFAULT_SETTINGS.hostPanelSizes,
  windowWidth: 1440,
  windowHeight: 900,
};
