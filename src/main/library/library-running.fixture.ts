/*
 * Sets up what library code needs to run in a test: a Store on a database in a temporary folder,
 * state and settings in memory, and dialogs answered by functions of the trial. The running object
 * reads through getters, so when a test assigns a new state or calls restart, the code under test
 * sees it at its next look. What that code sends out is gathered in arrays and a counter. A test
 * ends with close, which deletes the folder.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DEFAULT_SETTINGS } from '../../domain/settings/default-settings.ts';
import type { Settings } from '../../domain/settings/settings.ts';
import { createInitialState } from '../../domain/show/initial-state.ts';
import type { ShowState } from '../../domain/show/state.ts';
import type { MessageBox } from '../../platform/dialogs.ts';
import type { AppWindow } from '../../platform/platform.ts';
import { createSignal } from '../../platform/signal.ts';
import { applyCommands } from '../show/apply-commands.ts';
import { Store } from '../store/store.ts';
import type { LibraryRunning } from './library-running.ts';

/** A real show on disk, and a host who answers the dialogs. */
export interface LibraryTrial {
  readonly folder: string;
  readonly running: LibraryRunning;
  state: ShowState;
  settings: Settings;
  shuttingDown: boolean;
  /** What the host chooses in the next file or folder dialog; null: the host gives up. */
  choose: () => readonly string[] | null;
  /** Presses a button of a message box. */
  press: (box: MessageBox) => number | Promise<number>;
  readonly pushed: { readonly channel: string; readonly values: readonly unknown[] }[];
  readonly revealed: string[];
  readonly faults: unknown[];
  /**
   * Goes up with install as well as with broadcast.
   */
  broadcasts: number;
  /** Closes the show and opens it again from the disk. */
  restart(): void;
  close(): void;
}

export function libraryTrial(): LibraryTrial {
  const folder = mkdtempSync(join(tmpdir(), 'library-'));
  const database = join(folder, 'show.sqlite');
  let store = new Store(database);
  // Looks up choose at each call, so a test may replace it at any time. It may name trial before
  // that constant is set, because it runs only when a dialog opens. Null and an empty choice both
  // give null.
  const first = async () => trial.choose()?.[0] ?? null;
  // Only closed exists. The casts satisfy the compiler, but any other member of this window is
  // undefined when a test runs.
  const hostWindow = { closed: createSignal<void>(() => {}) } as Partial<AppWindow> as AppWindow;
  const trial: LibraryTrial = {
    folder,
    state: createInitialState('show', 'epoch'),
    settings: DEFAULT_SETTINGS,
    shuttingDown: false,
    // Until a test says otherwise, the host gives up in file dialogs and presses the cancel button
    // in message boxes.
    choose: () => null,
    press: (box) => box.cancel,
    pushed: [],
    revealed: [],
    faults: [],
    broadcasts: 0,
    restart() {
      store.close();
      store = new Store(database);
      // Changes that were never written to the store are lost here, as in a real restart. If load
      // gives null, the state in memory stays.
      trial.state = store.load() ?? trial.state;
    },
    close() {
      // The database is closed first, since Windows doesn't delete a file that is still open.
      store.close();
      rmSync(folder, { recursive: true });
    },
    running: {
      application: { facts: { resourcesFolder: folder } },
      profileFolder: folder,
      // A getter, because restart puts another Store in the variable and a plain property would
      // keep the closed one.
      get store() {
        return store;
      },
      get state() {
        return trial.state;
      },
      get settings() {
        return trial.settings;
      },
      get shuttingDown() {
        return trial.shuttingDown;
      },
      hostWindow,
      desktop: {
        files: {
          openFile: first,
          openFiles: async () => trial.choose(),
          chooseFolder: first,
          saveAs: first,
        },
        programs: {
          async openFile() {},
          async openFolder() {},
          // Does nothing to the disk, so the file is still there afterwards.
          async moveToTrash() {},
          async openAddress() {},
          async revealFile(path) {
            trial.revealed.push(path);
          },
          async startDetached() {},
        },
        showMessage: async (_window, box) => trial.press(box),
      },
      apply: (state, commands) =>
        applyCommands(state, commands, {
          settings: trial.settings,
          nowMs: Date.now(),
          history: null,
          localRecordingFor: null,
          isLost: null,
        }),
      // Replaces the state in memory only; nothing is written to the store, so restart doesn't
      // find it there.
      install(next) {
        trial.state = next;
        trial.broadcasts += 1;
      },
      broadcast() {
        trial.broadcasts += 1;
      },
      tellHost({ channel }, ...values) {
        trial.pushed.push({ channel, values });
      },
      reportFault(error) {
        trial.faults.push(error);
      },
    },
  };
  return trial;
}
