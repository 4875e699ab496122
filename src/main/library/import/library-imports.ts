/*
 * Connects the import job to the host's window: it asks what to import, starts the job and sends
 * progress back, at most once per pause. The `import` mark is set before the first question and
 * taken off when the job has ended, so it covers the dialogs as well as the import itself. After
 * each answer it checks again whether the program is shutting down, since that can begin while a
 * dialog is open.
 */
import { type ImportChoice, type ImportJobProgress, library } from '../../../bridges/library.ts';
import type { AppWindow } from '../../../platform/platform.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { UnderWay } from '../../under-way.ts';
import type { LibraryRunning } from '../library-running.ts';
import { importLibrary } from './commit-imported.ts';
import type { ImportConversion } from './import-batch.ts';
import { ImportJob } from './import-job.ts';
import { paced } from './paced.ts';

/** The one import of songs that can run. */
export interface LibraryImports {
  readonly job: ImportJob;
  /** Lets the host choose and starts the import. Null: the host gave up. */
  importFiles(choice: ImportChoice): Promise<ImportJobProgress | null>;
  /** Cancels the running import and resolves when it has ended. */
  shutdown(): Promise<void>;
}

/** Small files go by faster than anybody can read. */
const PROGRESS_PAUSE_MS = 200;

export function createLibraryImports(
  running: LibraryRunning,
  underWay: UnderWay,
  conversion: ImportConversion,
): LibraryImports {
  const job = new ImportJob({
    ...importLibrary(running),
    publish: paced(PROGRESS_PAUSE_MS, (progress) => {
      // The pause's timer can deliver a held-back value after shutdown has begun, so this is
      // checked at delivery.
      if (!running.shuttingDown) running.tellHost(library.imports.subscribe, progress);
    }),
    conversion,
  });

  return {
    job,
    async importFiles(choice) {
      const { hostWindow } = running;
      if (hostWindow === null || running.shuttingDown) throw new Refusal('Import is unavailable.');
      // The job isn't active yet while a dialog is open, so its own check in `start` would let a
      // second request through to the questions.
      if (underWay.has('import')) throw new Refusal('An import is already in progress.');
      const end = underWay.begin('import');
      try {
        const kind = choice === 'choose' ? await askForKind(running, hostWindow) : choice;
        if (kind === null || running.shuttingDown) return null;
        const paths = await choosePaths(running, hostWindow, kind, conversion.selectedExtensions);
        if (paths === null || paths.length === 0 || running.shuttingDown) return null;
        // Returns once the job has started, not when it is done. `start` has by then replaced the
        // promise that `wait` hands out below, so the mark stays until this import ends.
        return job.start(kind, paths, running.settings);
      } finally {
        // At once, when nothing was chosen.
        void job.wait().finally(end);
      }
    },
    shutdown: () => job.shutdown(),
  };
}

async function askForKind({ desktop }: LibraryRunning, window: AppWindow): Promise<'files' | 'folder' | null> {
  const answer = await desktop.showMessage(window, {
    kind: 'question',
    picture: null,
    title: '',
    message: 'Import Songs',
    detail: 'Choose karaoke files or scan a folder and its subfolders.',
    buttons: ['Choose Files…', 'Choose Folder…', 'Cancel'],
    default: 0,
    cancel: 2,
  });
  // The answer is the button's index: 0 gives files, 1 gives folder, and 2 (Cancel) lies past the
  // list and becomes null.
  return (['files', 'folder'] as const)[answer] ?? null;
}

async function choosePaths(
  { desktop: { files } }: LibraryRunning,
  window: AppWindow,
  kind: 'files' | 'folder',
  convertible: readonly string[],
): Promise<readonly string[] | null> {
  const question = { button: 'Import', startAt: null };
  if (kind === 'folder') {
    const folder = await files.chooseFolder(window, { ...question, title: 'Import karaoke folder' });
    return folder === null ? null : [folder];
  }
  return files.openFiles(window, {
    ...question,
    title: 'Import karaoke files',
    filters: [{ name: 'Karaoke video, paired lyrics and ZIP', extensions: ['mp4', ...convertible] }],
  });
}
