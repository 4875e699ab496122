/*
 * Builds the answers to the shell channels, through which the host window reaches settings, menu,
 * logo, configuration files and the singer display. Most answers pass the call on to a port or to
 * `running`. The file name and the menu context arrive unchecked and go through the two functions
 * at the end, which throw a refusal for anything unexpected.
 */
import { existsSync } from 'node:fs';
import type { Answers } from '../bridges/members.ts';
import type { shell, WorkspaceMenuContext } from '../bridges/shell.ts';
import { applySettingsPatch } from '../domain/settings/parse-settings.ts';
import { nextAccentColor } from '../domain/settings/vocabularies.ts';
import { isRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import type { DisplayLogo } from './displays/display-logo.ts';
import type { SingerDisplay } from './displays/singer-display.ts';
import type { ApplicationMenu } from './menu/application-menu.ts';
import type { KeyboardShortcuts } from './preferences/keyboard-shortcuts.ts';
import type { Preferences } from './preferences/preferences.ts';
import type { Running } from './running.ts';
import { offeredServices } from './sources/offered-services.ts';

export interface ShellChannelPorts {
  readonly preferences: Preferences;
  readonly shortcuts: KeyboardShortcuts;
  readonly logo: DisplayLogo;
  readonly menu: ApplicationMenu;
  readonly display: SingerDisplay;
  /** Resolves when the host can see the window. */
  hostPageReady(): Promise<void>;
  toggleHostFullscreen(): void;
}

export function shellAnswers(running: Running, ports: ShellChannelPorts): Answers<typeof shell> {
  // Some functions, such as `logo.choose`, `display.openForHost` and `ports.hostPageReady`, are
  // handed on below without their object, so their implementations must not rely on `this`.
  const { preferences, logo, menu, display } = ports;
  const { desktop, application } = running;

  return {
    getAppVersion: () => application.facts.version,
    appReady: ports.hostPageReady,
    // Put together anew for each question, so the window gets the settings and the colour scheme
    // of that moment.
    getSettings: () => ({
      settings: preferences.current,
      path: preferences.path,
      created: preferences.created,
      systemPrefersDark: desktop.colourScheme.prefersDark,
      relayOrigin: running.deployment.relayOrigin,
      offered: offeredServices(running.deployment),
    }),
    // The patch is laid over the settings that `changeSettings` passes in, not over a copy read
    // earlier, which could undo another change.
    saveSettings: (patch) => running.changeSettings((settings) => applySettingsPatch(settings, patch)),
    cycleAccentColor: async () => {
      const changed = await running.changeSettings(({ accentColor }) => ({
        accentColor: nextAccentColor(accentColor),
      }));
      // Answers with the colour from the settings that resulted, not with the one that was asked
      // for.
      return changed.accentColor;
    },
    // The window names a file by a word and never by a path, so nothing but the three known files
    // can be shown. A known file may still be absent from the disk, hence the second check.
    revealConfigFile: async (file) => {
      const path = configurationFile(file, running, ports);
      if (!existsSync(path)) throw new Refusal('Configuration file is unavailable.');
      await desktop.programs.revealFile(path);
    },
    refreshMenu: () => {
      menu.rebuild();
      running.publishSettings();
    },
    updateMenuContext: (context) => menu.setContext(parseMenuContext(context)),
    chooseDisplayLogo: logo.choose,
    clearDisplayLogo: logo.clear,
    getDisplayLogo: () => logo.current,
    toggleHostFullscreen: ports.toggleHostFullscreen,
    toggleDisplayFullscreen: display.toggleFullscreen,
    openDisplay: display.openForHost,
  };
}

function configurationFile(
  file: unknown,
  { diagnostics }: Running,
  { preferences, shortcuts }: ShellChannelPorts,
): string {
  if (file === 'settings') return preferences.path;
  if (file === 'shortcuts') return shortcuts.path;
  if (file === 'log') return diagnostics.path;
  throw new Refusal('Invalid configuration file.');
}

/**
 * Anything but a record counts as an empty one and so fails at the first flag. All seven flags
 * must be booleans: `{ busy: true }` alone is refused at `modal`. Further fields are dropped.
 */
function parseMenuContext(value: unknown): WorkspaceMenuContext {
  const given = isRecord(value) ? value : {};
  const flag = (name: keyof WorkspaceMenuContext): boolean => {
    const on = given[name];
    if (typeof on !== 'boolean') throw new Refusal('Invalid menu context.');
    return on;
  };
  return {
    busy: flag('busy'),
    modal: flag('modal'),
    videoImportBlocked: flag('videoImportBlocked'),
    canPlay: flag('canPlay'),
    canStop: flag('canStop'),
    performanceActive: flag('performanceActive'),
    canSeek: flag('canSeek'),
  };
}
