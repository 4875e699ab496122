/*
 * Builds the one `Running` object that services share, on top of a record of parts that the start
 * fills in step by step. Its getters and methods look a part up at the moment of use, so the
 * object can be handed out while the record is still empty, and a part that is replaced later is
 * seen at the next access. Beside the parts it holds two counters of its own, which move when
 * another show or another source visibility becomes current. Changes of preferences pass through
 * one queue.
 */
import { isDeepStrictEqual } from 'node:util';
import { shell } from '../bridges/shell.ts';
import { shortcuts } from '../bridges/shortcuts.ts';
import type { ShowState } from '../domain/show/state.ts';
import type { Application } from '../platform/application.ts';
import { reportFault } from '../platform/faults.ts';
import type { Desktop } from '../platform/platform.ts';
import type { Deployment } from './deployment.ts';
import type { DiagnosticLog } from './diagnostic-log.ts';
import type { DisplayLogo } from './displays/display-logo.ts';
import type { SingerDisplay } from './displays/singer-display.ts';
import type { ApplicationMenu } from './menu/application-menu.ts';
import type { KeyboardShortcuts } from './preferences/keyboard-shortcuts.ts';
import type { Preferences } from './preferences/preferences.ts';
import { SettingsUpdateQueue } from './preferences/settings-updates.ts';
import type { Restart } from './restart.ts';
import type { Running } from './running.ts';
import type { Services } from './services.ts';
import type { ShowChanges } from './show/show-changes.ts';
import type { Store } from './store/store.ts';
import { tellWindow } from './window-channels.ts';
import type { HostEntrance } from './windows/host-entrance.ts';
import type { HostWindow } from './windows/host-window.ts';

/** What the start builds one after another. Null: not yet. */
export interface RunningParts {
  services: Services | null;
  deployment: Deployment | null;
  desktop: Desktop | null;
  diagnostics: DiagnosticLog | null;
  preferences: Preferences | null;
  shortcuts: KeyboardShortcuts | null;
  logo: DisplayLogo | null;
  store: Store | null;
  state: ShowState | null;
  changes: ShowChanges | null;
  publishDisplay: (() => void) | null;
  menu: ApplicationMenu | null;
  entrance: HostEntrance | null;
  host: HostWindow | null;
  display: SingerDisplay | null;
  restart: ((restart: Restart) => void) | null;
  /**
   * Not nullable like the others: it has a meaning from the first moment, so it can be asked
   * before anything is built.
   */
  shuttingDown: boolean;
}

export function noParts(): RunningParts {
  return {
    services: null,
    deployment: null,
    desktop: null,
    diagnostics: null,
    preferences: null,
    shortcuts: null,
    logo: null,
    store: null,
    state: null,
    changes: null,
    publishDisplay: null,
    menu: null,
    entrance: null,
    host: null,
    display: null,
    restart: null,
    shuttingDown: false,
  };
}

export function createRunning(application: Application, profileFolder: string, parts: RunningParts): Running {
  let showResetKey = 0;
  let sourceVisibilityRevision = 0;
  // Turns a part that is too early into an error with its name, instead of a null that fails
  // somewhere else. Only null counts as missing: `false` passes.
  const part = <Name extends keyof RunningParts>(name: Name): NonNullable<RunningParts[Name]> => {
    const value = parts[name];
    if (value === null) throw new Error(`The start has not come to "${name}" yet.`);
    return value as NonNullable<RunningParts[Name]>;
  };

  const running: Running = {
    application,
    profileFolder,
    settingsUpdates: new SettingsUpdateQueue(),
    get deployment() {
      return part('deployment');
    },
    get desktop() {
      return part('desktop');
    },
    get store() {
      return part('store');
    },
    get state() {
      return part('state');
    },
    get settings() {
      return part('preferences').current;
    },
    get shortcuts() {
      return part('shortcuts').current;
    },
    get diagnostics() {
      return part('diagnostics');
    },
    get shuttingDown() {
      return parts.shuttingDown;
    },
    // This getter and the three below answer null or false instead of throwing, since a window may
    // be absent during the start and again after it has closed.
    get hostWindow() {
      return parts.host?.window ?? null;
    },
    get singerDisplay() {
      return parts.display?.window ?? null;
    },
    get singerMonitor() {
      return parts.display?.monitor ?? null;
    },
    get displayReady() {
      return parts.display?.ready ?? false;
    },
    get displayLogo() {
      return part('logo').current;
    },
    get showResetKey() {
      return showResetKey;
    },
    get sourceVisibilityRevision() {
      return sourceVisibilityRevision;
    },

    installShowState(next) {
      const { state } = parts;
      // With no state yet the left side is undefined, so the first show moves the key from 0 to 1.
      // The same show under a new `hostEpoch` makes it 2; further changes within that run leave it
      // at 2.
      if (state?.showId !== next.showId || state.hostEpoch !== next.hostEpoch) showResetKey += 1;
      // Comes before `observe()`, so that whoever reads `running.state` from there meets the new
      // show. A failure of the observer is only reported: the show stays installed.
      parts.state = next;
      try {
        part('services').showAutomation.observe();
      } catch (error) {
        reportFault(error);
      }
    },
    apply: (state, commands) => part('changes').apply(state, commands),
    install: (next, commands) => part('changes').install(next, commands),
    performAll: (commands, media) => part('changes').performAll(commands, media),
    perform: (command, role) => part('changes').perform(command, role),
    broadcast: () => part('changes').broadcast(),
    publishDisplay: () => part('publishDisplay')(),
    ensureSingerDisplayReady: (visible) => part('display').ensureReady(visible),
    refreshMenu: () => part('menu').refresh(),
    // The settings are read inside the queued task, not when the call is made. Two callers that
    // change different fields therefore build on each other, where a copy taken earlier would undo
    // the first change.
    changeSettings: (change) =>
      running.settingsUpdates.run(() => {
        const { settings } = running;
        // Once quitting has begun, `change` isn't even called. Null leaves everything as it is,
        // but an empty object still goes through `applyPreferences`. The merge is shallow: `{
        // hostZoom: 1.2 }` replaces that field alone, while a nested object replaces the old one
        // whole.
        const changed = parts.shuttingDown ? null : change(settings);
        return changed ? part('services').applyPreferences({ ...settings, ...changed }, null) : settings;
      }),
    writeSettings(next) {
      // Has to be taken before the write, which makes `next` current. The comparison goes by
      // content, so an equal object that was built anew doesn't move the revision.
      const { sourceVisibility } = running.settings;
      part('preferences').write(next);
      if (!isDeepStrictEqual(sourceVisibility, next.sourceVisibility)) sourceVisibilityRevision += 1;
    },
    setVolume(masterVolume) {
      part('preferences').setVolume(masterVolume);
      running.publishDisplay();
    },
    saveShortcuts(next) {
      // Written first: if this throws, no window hears of keys that don't hold. What is told and
      // returned is read back from the part, not taken from `next`, which is unparsed.
      part('shortcuts').write(next);
      running.tellHost(shortcuts.onShortcuts, running.shortcuts);
      running.publishDisplay();
      return running.shortcuts;
    },
    publishSettings() {
      running.refreshMenu();
      parts.host?.zoom(running.settings.hostZoom);
      running.tellHost(shell.onSettings, running.settings);
    },
    tellHost(member, ...values) {
      tellWindow(running.hostWindow, member, values);
    },
    // Messages before the page is ready are dropped, not kept for later.
    tellSingerDisplay(member, ...values) {
      if (running.displayReady) tellWindow(running.singerDisplay, member, values);
    },
    showNotice: (message, tone) => running.tellHost(shell.onShowNotice, message, tone),
    async askHost(box) {
      // The window comes from the entrance, not from `hostWindow`, because the question may be
      // asked before the page stands.
      const window = await part('entrance').whenReady();
      return running.desktop.showMessage(window, box);
    },
    restart: (restart) => part('restart')(restart),
    reportFault,
  };
  return running;
}
