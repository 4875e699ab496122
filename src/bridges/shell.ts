import type { Settings, SettingsPatch } from '../domain/settings/settings.ts';
import type { ShortcutActionId } from '../domain/settings/shortcuts.ts';
import type { AccentColor, Appearance, AppearanceFont, SourceId } from '../domain/settings/vocabularies.ts';
import type { ProviderCatalogId } from '../shared/provider-catalogs.ts';
import { listener, request } from './members.ts';

/** What this build knows the address of. The rest isn't offered. */
export interface OfferedServices {
  readonly searchableSources: readonly SourceId[];
  /** Those that tell where else a song can be had. */
  readonly providerCatalogs: readonly ProviderCatalogId[];
  readonly hasKaraFunAccounts: boolean;
  readonly hasPartyTymeAccounts: boolean;
  readonly hasKaraokeOnDemand: boolean;
}

export interface HostSettingsReply {
  readonly settings: Settings;
  readonly path: string;
  /** The settings file didn't exist when the application started, and nothing was saved since. */
  readonly created: boolean;
  readonly systemPrefersDark: boolean;
  /** Where the rooms of the internet meet. Null: this build has no relay, and whatever needs one stays away. */
  readonly relayOrigin: string | null;
  readonly offered: OfferedServices;
}

/** What the host window tells of itself, so that the menu enables what would work now. */
export interface WorkspaceMenuContext {
  readonly busy: boolean;
  readonly modal: boolean;
  readonly videoImportBlocked: boolean;
  readonly canPlay: boolean;
  readonly canStop: boolean;
  readonly performanceActive: boolean;
  readonly canSeek: boolean;
}

/** What a key, the application's menu or the main process can ask of the host window. */
export type HostAction =
  | ShortcutActionId
  | 'checkDesktopUpdate'
  | 'chooseVisiblePanels'
  | 'saveWorkspaceView'
  | `appearance:${Appearance}`
  | `accent:${AccentColor}`
  | `font:${AppearanceFont}`;

export type NoticeTone = 'info' | 'error' | 'success';

export type ConfigurationFile = 'settings' | 'shortcuts' | 'log';

export const shell = {
  getAppVersion: request<readonly [], string>('host:app-version'),
  appReady: request<readonly [], void>('host:ui-ready'),
  refreshMenu: request<readonly [], void>('host:refresh-menu'),
  updateMenuContext: request<readonly [context: WorkspaceMenuContext], void>('host:menu-context'),
  onAppAction: listener<readonly [action: HostAction]>('host:app-action'),
  toggleHostFullscreen: request<readonly [], void>('host:toggle-host-fullscreen'),
  toggleDisplayFullscreen: request<readonly [], void>('host:toggle-display-fullscreen'),
  openDisplay: request<readonly [], void>('host:open-display'),
  onSystemDarkMode: listener<readonly [prefersDark: boolean]>('host:system-dark-mode'),
  getSettings: request<readonly [], HostSettingsReply>('host:get-settings'),
  saveSettings: request<readonly [patch: SettingsPatch], Settings>('host:save-settings'),
  onSettings: listener<readonly [settings: Settings]>('host:settings'),
  cycleAccentColor: request<readonly [], AccentColor>('host:cycle-accent-color'),
  revealConfigFile: request<readonly [file: ConfigurationFile], void>('host:reveal-config-file'),
  /** True: a new logo was saved. */
  chooseDisplayLogo: request<readonly [], boolean>('host:choose-display-logo'),
  clearDisplayLogo: request<readonly [], void>('host:clear-display-logo'),
  /** As a data URL. */
  getDisplayLogo: request<readonly [], string | null>('host:get-display-logo'),
  onDisplayLogo: listener<readonly [logo: string | null]>('host:display-logo'),
  onShowNotice: listener<readonly [message: string, tone: NoticeTone]>('host:show-notice'),
};
