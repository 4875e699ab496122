import { endInAnyCase } from '../machine/start-program.ts';
import type { Application, ApplicationFacts, Launch } from './application.ts';
import { showSystemErrorBox } from './application-error-box.ts';
import { createQuitOrder } from './application-quit.ts';
import { type Relaunch, startAfterThisProcess, takeOwnVariables } from './application-relaunch.ts';
import { isWithoutMonitor } from './browser.ts';
import { reportFault } from './faults.ts';
import type { Desktop, Refusable } from './platform.ts';
import { claimProfile, type ProfileLock } from './profile-lock.ts';
import { createSignal, isRefused } from './signal.ts';
import { ensureTemporaryFolder } from './temporary-folder.ts';

const LONGEST_STEP_MS = 5_000;
const PLAIN_ERROR = { kind: 'error', picture: null, detail: '', buttons: ['OK'], default: 0, cancel: 0 } as const;

type RunningDesktop = Pick<Desktop, 'closeWindows' | 'close' | 'showMessage'>;

export interface ApplicationLife extends Application {
  /** To be called as soon as the desktop runs: from then on quitting closes it, and error boxes look like ours. */
  attachDesktop(desktop: RunningDesktop): void;
}

export function createApplication(facts: ApplicationFacts): ApplicationLife {
  const ownVariables = takeOwnVariables();
  ensureTemporaryFolder();
  const laterLaunch = createSignal<Launch & Refusable>(reportFault);
  const quitRequested = createSignal<Refusable>(reportFault);
  const finalNotice = createSignal<Refusable>(reportFault);
  let desktop: RunningDesktop | null = null;
  let lock: ProfileLock | null = null;
  let nextLaunch: Relaunch | null = null;
  let ending = false;

  const releaseProfile = () => {
    const held = lock;
    lock = null;
    held?.release();
  };

  const quit = createQuitOrder({
    quitRequested,
    closeWindows: async () => (desktop ? await settled(desktop.closeWindows(), true) : true),
    finalNotice,
    async end() {
      ending = true;
      if (desktop) await settled(desktop.close(), undefined);
      try {
        releaseProfile();
        if (nextLaunch) startAfterThisProcess(nextLaunch, ownVariables);
      } catch (error) {
        reportFault(error);
      }
      // With the status that somebody may have set before.
      process.exit();
    },
  });

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, quit);
  process.on('exit', () => {
    releaseProfile();
    endInAnyCase();
  });
  // Whoever read our output may be gone: that it can't be written must not be the next fault to write about.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
  process.on('uncaughtException', (error) => {
    reportFault(error);
    // A failure in a timer or a child process must not end the show. Before there is one, the process would live on
    // unseen and keep the profile from the next start.
    if (!desktop) process.exit(1);
  });

  return {
    facts,
    async claimProfile(profileFolder) {
      const launch = { arguments: facts.arguments, workingFolder: facts.workingFolder };
      lock = await claimProfile(profileFolder, launch, (later) => !ending && !isRefused(laterLaunch, later));
      return lock !== null;
    },
    laterLaunch,
    quit,
    quitRequested,
    finalNotice,
    exit(status) {
      process.exit(status);
    },
    relaunch(launch) {
      nextLaunch = launch;
    },
    async showErrorBox(title, text) {
      // Without a monitor the user could neither see the box nor answer it.
      const seen = isWithoutMonitor() ? null : desktop;
      const answer = await seen?.showMessage(null, { ...PLAIN_ERROR, title, message: text }).catch(reportFault);
      if (answer === undefined) await showSystemErrorBox(title, text);
    },
    attachDesktop(running) {
      desktop = running;
    },
  };
}

/** By now the show is closed: what fails or takes too long must not keep the process alive. */
async function settled<T>(work: Promise<T>, otherwise: T): Promise<T> {
  const tooLate = Promise.withResolvers<T>();
  const timer = setTimeout(() => {
    reportFault(new Error('A step of quitting took too long.'));
    tooLate.resolve(otherwise);
  }, LONGEST_STEP_MS);
  const result = work.catch((error: unknown) => {
    reportFault(error);
    return otherwise;
  });
  return Promise.race([result, tooLate.promise]).finally(() => clearTimeout(timer));
}
