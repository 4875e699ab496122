import type { Answers } from '../../bridges/members.ts';
import { sessions as members } from '../../bridges/sessions.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { SessionBackup, sessionSavePath } from './session-backup.ts';
import { createSessionDialogs } from './session-dialogs.ts';
import { ShowRestore } from './show-restore.ts';

/** Whole shows saved as files, and shows restored from them. */
export interface SessionFiles {
  readonly backup: SessionBackup;
  readonly restore: ShowRestore;
  /** Something goes on that must end before the show, or the application, may be replaced. */
  readonly restoreBusy: boolean;
  /** Opens a session file that was given to the application. */
  open(file: string): void;
  /** Resolves when nothing is saved, and nobody is asked, any more. False: something still has to be cleaned up. */
  shutdown(): Promise<boolean>;
}

const NOT_OPENED: Readonly<Record<string, string>> = {
  busy: 'Finish playback and imports, then open the session again.',
  'invalid-backup': 'Choose a valid Melvane session or a standalone SQLite show backup.',
  failed: 'Check that the session is accessible, then open it again.',
};

export function createSessionFiles(
  running: Running,
  services: Uses<'localShowPresence' | 'showReports' | 'underWay'>,
): SessionFiles {
  const { reportFault } = running;
  const dialogs = createSessionDialogs(running);
  const backup = new SessionBackup({
    async choose() {
      if (running.shuttingDown) return null;
      const path = await dialogs.chooseNew();
      return path === null || running.shuttingDown ? null : sessionSavePath(path);
    },
    snapshot(path) {
      running.tellHost(members.onBackupSaving);
      return running.store.backup(path);
    },
    reportFault,
  });
  const isBusy = () =>
    running.state.playback !== null ||
    services.underWay.has('playbackTransition', 'transportAction', 'import', 'libraryChange') ||
    backup.underWay;
  const restore = new ShowRestore(running, services, dialogs, isBusy);

  const answer = async (file: string) => {
    const { status } = await restore.start(file);
    const message = NOT_OPENED[status];
    if (message === undefined) return;
    // Above the question about another file: below it, the host would take that for the one about this file.
    await restore.prepared();
    if (running.hostWindow === null) return;
    await running.askHost({
      kind: 'warning',
      picture: null,
      title: 'Open Session',
      message,
      detail: '',
      buttons: ['OK'],
      default: 0,
      cancel: 0,
    });
  };
  const beingOpened = new Set<string>();
  const open = async (file: string) => {
    // A hasty hand opened it twice: what is said about it waits on the window, which came forward.
    if (beingOpened.has(file)) return;
    beingOpened.add(file);
    await answer(file).finally(() => beingOpened.delete(file));
  };

  return {
    backup,
    restore,
    get restoreBusy() {
      return isBusy();
    },
    open: (file) => void open(file).catch(reportFault),
    async shutdown() {
      const [isClean] = await Promise.all([backup.shutdown(), restore.ended()]);
      return isClean;
    },
  };
}

export function sessionsAnswers({ sessionFiles }: Uses<'sessionFiles'>): Answers<typeof members> {
  const { backup, restore } = sessionFiles;
  return {
    backupShow: () => backup.start(),
    retryBackupCleanup: () => backup.retryCleanup(),
    restoreShow: () => restore.start(null),
  };
}
