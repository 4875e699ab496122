/*
 * Takes a session file from the choice to the restart that installs it. The file is first staged
 * as a separate copy; then the host is asked, and only a yes hands the copy to the restart, which
 * backs up and replaces the current show. Every wait may let playback, a shutdown or another
 * restart slip in, so the conditions are checked again after it. Until the handover the staged
 * copy is discarded here on every way out; afterwards the restart owns it.
 */
import type { ShowRestoreResult } from '../../bridges/sessions.ts';
import type { MessageBox } from '../../platform/dialogs.ts';
import { isSystemTrouble } from '../../shared/failure.ts';
import { restartArguments } from '../launch-arguments.ts';
import type { Restart, RestoredShow } from '../restart.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import type { ShowSnapshotSummary } from '../store/show-inspection.ts';
import type { SessionDialogs } from './session-dialogs.ts';
import { type StagedRestore, stageRestore } from './staged-restore.ts';

const STOPPED = 'Show restore stopped';

/** Lets the host load a session. The current show is replaced when everything has ended, and the application starts anew. */
export class ShowRestore {
  readonly #running: Running;
  readonly #services: Uses<'localShowPresence' | 'showReports' | 'underWay'>;
  readonly #dialogs: SessionDialogs;
  readonly #isBlocked: () => boolean;
  /**
   * This and the next promise never reject: they only tell when something is over, and errors take
   * the way through `start`.
   */
  #choice: Promise<unknown> = Promise.resolve();
  #preparation: Promise<unknown> = Promise.resolve();

  /** `isBlocked`: something goes on that a restore would interrupt. */
  constructor(
    running: Running,
    services: Uses<'localShowPresence' | 'showReports' | 'underWay'>,
    dialogs: SessionDialogs,
    isBlocked: () => boolean,
  ) {
    this.#running = running;
    this.#services = services;
    this.#dialogs = dialogs;
    this.#isBlocked = isBlocked;
  }

  /** Null: the host chooses the file. */
  async start(file: string | null): Promise<ShowRestoreResult> {
    const { underWay } = this.#services;
    if (this.#isTooLate()) return { status: 'unavailable' };
    // No wait lies between this check and the mark set below, so a second call can't slip in
    // between.
    if (underWay.has('sessionChoice', 'restart') || this.#isBlocked()) return { status: 'busy' };
    const choice = underWay.during('sessionChoice', () => this.#choose(file));
    // A separate branch for those who wait for the end; the error itself is still caught and
    // reported below.
    this.#choice = choice.catch(() => {});
    try {
      return { status: await choice };
    } catch (error) {
      this.#running.reportFault(error);
      return { status: 'failed' };
    }
  }

  /** Resolves when nobody is choosing any more. */
  async ended(): Promise<void> {
    await this.#choice;
  }

  /** Resolves when no file is being read any more: the host is asked about it, if it is a session. */
  async prepared(): Promise<void> {
    await this.#preparation;
  }

  #isTooLate(): boolean {
    return this.#running.shuttingDown || this.#running.hostWindow === null;
  }

  /** To be asked after every wait. Null: go on. */
  #interruption(): 'cancelled' | 'busy' | null {
    if (this.#isTooLate()) return 'cancelled';
    // Unlike in `start`, the choice under way isn't asked for here: it is this very one.
    return this.#services.underWay.has('restart') || this.#isBlocked() ? 'busy' : null;
  }

  async #choose(given: string | null): Promise<ShowRestoreResult['status']> {
    const file = given ?? (await this.#dialogs.chooseSaved());
    // The dialog may have been open for long, and the window may be gone by now.
    if (file === null || this.#isTooLate()) return 'cancelled';
    let staged: StagedRestore;
    try {
      const preparation = stageRestore(file, this.#running.profileFolder);
      this.#preparation = preparation.catch(() => {});
      staged = await preparation;
    } catch (error) {
      // Trouble with the system ends as 'failed' and is reported; anything else is blamed on the
      // file and only answered with 'invalid-backup'.
      if (isSystemTrouble(error)) throw error;
      return 'invalid-backup';
    }
    let isAccepted = false;
    try {
      // Spares the host a question whose answer could no longer be followed.
      const interruption = this.#interruption();
      if (interruption !== null) return interruption;
      const question = review(staged.summary, this.#running.application.facts.systemLanguage);
      if ((await this.#running.askHost(question)) !== RESTORE) return 'cancelled';
      // Playback or an import may have begun while the question was open.
      const laterInterruption = this.#interruption();
      if (laterInterruption !== null) return laterInterruption;
      this.#restart(staged);
      // Stands after the handover: if `#restart` throws, the copy is still discarded.
      isAccepted = true;
      return 'restarting';
    } finally {
      if (!isAccepted) await staged.discard().catch(this.#running.reportFault);
    }
  }

  #restart(staged: StagedRestore): void {
    this.#services.localShowPresence.stopShow();
    // Writes the last progress and ends the report, so that the restored show doesn't continue it.
    this.#services.showReports.finish();
    const restart: Restart = {
      arguments: restartArguments(this.#running.application.facts, true),
      installsUpdate: false,
      restoredShow: this.#restoredShow(staged),
      failure: {
        title: STOPPED,
        text: 'Melvane could not finish shutting down. Your current show is unchanged. Reopen Melvane, end any active sessions and imports, then try again.',
      },
    };
    this.#running.restart(restart);
  }

  #restoredShow(staged: StagedRestore): RestoredShow {
    const { application, store, reportFault } = this.#running;
    return {
      discard: () => staged.discard(),
      async install(closeCurrent) {
        try {
          // The current show is saved through the first function; the second lets the installation
          // close it at the right moment.
          await staged.install((path) => store.backupBeforeRestore(path), closeCurrent);
        } catch (error) {
          reportFault(error);
          const text =
            'Melvane kept the current show. Close other tools using its database, check app data permissions and free space, then try again.';
          // A box that can't be shown is only reported, so that the copy below is discarded all
          // the same.
          await application.showErrorBox(STOPPED, text).catch(reportFault);
        }
        // Reached after success and failure alike.
        await staged.discard().catch(reportFault);
      },
    };
  }
}

/** The index of its button. */
const RESTORE = 1;

function review({ singers, songs, requests }: ShowSnapshotSummary, language: string): MessageBox {
  const numbers = new Intl.NumberFormat(language);
  // Only exactly 1 stands without the s: "1 singer, 0 songs and 12 requests". The numbers follow
  // the system's language, the words stay English.
  const count = (number: number, thing: string) => `${numbers.format(number)} ${thing}${number === 1 ? '' : 's'}`;
  const counts = `${count(singers, 'singer')}, ${count(songs, 'song')} and ${count(requests, 'request')}`;
  // Default and cancel both point to button 0, so a hasty key press keeps the current show.
  return {
    kind: 'warning',
    picture: null,
    title: 'Restore Show Backup',
    message: 'Replace the current show with this backup?',
    detail: `This backup contains ${counts}. Melvane will save your current show in the app data folder under show-restore-backups, end remote sessions and restart silently. Media files and preferences stay in place.`,
    buttons: ['Cancel', 'Restore and Restart'],
    default: 0,
    cancel: 0,
  };
}
