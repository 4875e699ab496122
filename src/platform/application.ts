import type { Refusable } from './platform.ts';
import type { Signal } from './signal.ts';

export interface ApplicationFacts {
  /** False for a development run (`npm start`). */
  readonly packaged: boolean;
  readonly version: string;
  /** The package's name, before the application names itself. */
  readonly packageName: string;
  /** Where package.json lies. */
  readonly applicationFolder: string;
  /** What is delivered beside the program; in a development run `assets` in the application's folder. */
  readonly resourcesFolder: string;
  /** The system's folder for application data. */
  readonly applicationDataFolder: string;
  readonly defaultProfileFolder: string;
  /** On this computer's own drive: for what can be made anew. */
  readonly cacheFolder: string;
  /** Where the user keeps his videos. */
  readonly videosFolder: string;
  /** What was given to the application itself, without the runtime and its script. */
  readonly arguments: readonly string[];
  /** Where relative paths on the command line count from. */
  readonly workingFolder: string;
  readonly systemLanguage: string;
}

export interface Launch {
  readonly arguments: readonly string[];
  readonly workingFolder: string;
}

/** The life of the process: it stands before any window and outlives them all. */
export interface Application {
  readonly facts: ApplicationFacts;
  /** One holder a profile. False: another process holds it and has been given this launch. */
  claimProfile(profileFolder: string): Promise<boolean>;
  /**
   * Subscribe before claiming the profile. Refuse while the show is closing: the later process then waits for this one
   * to end and starts itself, so that a host who closes and opens again in one breath is not left with nothing.
   */
  readonly laterLaunch: Signal<Launch & Refusable>;
  /** Raises `quitRequested`; unless it is refused, closes all windows, then raises `finalNotice`, then ends. */
  quit(): void;
  /** Before any window closes, at each new `quit`, on every path. */
  readonly quitRequested: Signal<Refusable>;
  /** All windows are gone. Refusing it keeps the process alive until the next `quit`. */
  readonly finalNotice: Signal<Refusable>;
  /** At once, without notices; drops a relaunch that was asked for. */
  exit(status: number): never;
  /** Starts the application anew once this process has ended. */
  relaunch(launch: { readonly executable: string | null; readonly arguments: readonly string[] }): void;
  /** Works before any window exists and while quitting. Resolves when the user has closed it. */
  showErrorBox(title: string, text: string): Promise<void>;
}
