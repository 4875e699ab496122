import type { ListenerMember } from '../bridges/members.ts';
import type { NoticeTone } from '../bridges/shell.ts';
import type { Settings } from '../domain/settings/settings.ts';
import type { ShortcutMap } from '../domain/settings/shortcuts.ts';
import type { CommandResult } from '../domain/show/apply-command.ts';
import type { ShowCommand } from '../domain/show/commands.ts';
import type { CommandOutcome, ShowState } from '../domain/show/state.ts';
import type { Application } from '../platform/application.ts';
import type { MessageBox } from '../platform/dialogs.ts';
import type { AppWindow, Desktop } from '../platform/platform.ts';
import type { Deployment } from './deployment.ts';
import type { DiagnosticLog } from './diagnostic-log.ts';
import type { SettingsUpdateQueue } from './preferences/settings-updates.ts';
import type { Restart } from './restart.ts';
import type { GivenCommand } from './show/apply-commands.ts';
import type { MediaRecord } from './store/media-rows.ts';
import type { Store } from './store/store.ts';

/**
 * What every service of the main process shares. Each member gives the value of this moment: read it anew after every
 * wait, and keep none.
 */
export interface Running {
  readonly application: Application;
  readonly deployment: Deployment;
  readonly desktop: Desktop;
  readonly profileFolder: string;
  readonly store: Store;
  readonly state: ShowState;
  readonly settings: Settings;
  readonly shortcuts: ShortcutMap;
  /** Every change of the preferences runs in this queue, and what must not meet one. */
  readonly settingsUpdates: SettingsUpdateQueue;
  readonly diagnostics: DiagnosticLog;
  /** Set when quitting begins, for good: nothing new may start. */
  readonly shuttingDown: boolean;
  /** Null once it is gone. */
  readonly hostWindow: AppWindow | null;
  readonly singerDisplay: AppWindow | null;
  /** The id of the one that has the singer display, shown or hidden; it may have been unplugged meanwhile. */
  readonly singerMonitor: number | null;
  /** The singer display's page listens. */
  readonly displayReady: boolean;
  /** Another number whenever other sources of songs are shown: what was found before no longer counts. */
  readonly sourceVisibilityRevision: number;
  /** The venue's logo as a data URL. */
  readonly displayLogo: string | null;
  /** Another number whenever another show, or another run of it, became current. */
  readonly showResetKey: number;

  /** What commands make of a show, all of them or none. Nothing is saved, and no window hears of it. */
  apply(state: ShowState, commands: readonly GivenCommand[]): CommandResult;
  /**
   * Makes a show that was saved the current one, does what else its commands ask for, and tells everybody. It doesn't
   * throw: a change that was saved holds.
   */
  install(next: ShowState, commands: readonly ShowCommand[]): void;
  /** Applies commands, saves the show with the files of new songs, and installs it. Throws when it can't be saved. */
  performAll(commands: readonly GivenCommand[], media: readonly MediaRecord[]): CommandOutcome;
  /** The same for one fresh command of the host, or of the song that plays. */
  perform(command: ShowCommand, role: 'host' | 'engine'): CommandOutcome;
  /** Only makes a show the current one: a part of `install`, and for the start. */
  installShowState(next: ShowState): void;
  /** Tells every window and service of a show that was installed. */
  broadcast(): void;
  /** Tells the singer display, the queue display and the menu; for changes that don't touch the show. */
  publishDisplay(): void;
  /** Opens the singer display where needed and waits until its page listens; fails with a sentence. */
  ensureSingerDisplayReady(visible: boolean): Promise<void>;
  /** Call it when something changed that the menu shows; it compares first. */
  refreshMenu(): void;
  /**
   * The one road for all who change preferences. `change` gets those of its turn, and gives what differs; null: nothing.
   * The change is saved, and whatever runs follows it. Gives the preferences that hold then.
   */
  changeSettings(change: (settings: Settings) => Partial<Settings> | null): Promise<Settings>;
  /** Only writes the record and makes it current: a part of `changeSettings`, and for the start. */
  writeSettings(next: Settings): void;
  /** Heard at once, before it is saved and also when it can't be. */
  setVolume(masterVolume: number): void;
  /** `next`: unparsed. Fails with its sentence, or writes the keys and tells every window. */
  saveShortcuts(next: unknown): ShortcutMap;
  /** Tells the host window and the menu of the current settings. */
  publishSettings(): void;

  /** Skipped when there is no host window. */
  tellHost<Values extends readonly unknown[]>(member: ListenerMember<Values>, ...values: Values): void;
  /** Skipped until the page is ready. */
  tellSingerDisplay<Values extends readonly unknown[]>(member: ListenerMember<Values>, ...values: Values): void;
  showNotice(message: string, tone: NoticeTone): void;
  /** A question or warning on the host window, as soon as its page stands. Answers the index of the button. */
  askHost(box: MessageBox): Promise<number>;
  /** Quits in order and starts again. Not to be called while the application is closing. */
  restart(restart: Restart): void;
  /** For failures that no caller could catch: in timers, callbacks and tasks on the side. */
  reportFault(error: unknown): void;
}
