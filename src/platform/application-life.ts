import type { Application, ApplicationFacts, Launch } from './application.ts';
import { createQuitOrder } from './application-quit.ts';
import { type Relaunch, startAfterThisProcess } from './application-relaunch.ts';
import type { Refusable } from './platform.ts';
import { claimProfile, type ProfileLock } from './profile-lock.ts';
import { createSignal, isRefused } from './signal.ts';

const LONGEST_CLOSE_MS = 5_000;

/** What the desktop runtime does for the end of the process. */
export interface RunningDesktop {
  /** Closes every window, asking `closeRequested` of each. False: one refused, and the quit is off. */
  closeWindows(): Promise<boolean>;
  /** Ends the browser and the page server. Called last, just before the process ends. */
  close(): Promise<void>;
  showErrorBox(title: string, text: string): Promise<void>;
}

export interface ApplicationLife extends Application {
  attachDesktop(desktop: RunningDesktop): void;
}

export function createApplication(facts: ApplicationFacts): ApplicationLife {
  const reportFault = (error: unknown) => console.error(error);
  const laterLaunch = createSignal<Launch & Refusable>(reportFault);
  const quitRequested = createSignal<Refusable>(reportFault);
  const finalNotice = createSignal<Refusable>(reportFault);
  let desktop: RunningDesktop | null = null;
  let lock: ProfileLock | null = null;
  let nextLaunch: Relaunch | null = null;
  let ending = false;

  const quit = createQuitOrder({
    quitRequested,
    closeWindows: async () => desktop?.closeWindows() ?? true,
    finalNotice,
    async end() {
      ending = true;
      if (desktop) await settledWithin(desktop.close(), LONGEST_CLOSE_MS, reportFault);
      lock?.release();
      lock = null;
      if (nextLaunch) startAfterThisProcess(nextLaunch);
      process.exit(0);
    },
    reportFault,
  });

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, quit);
  process.on('exit', () => lock?.release());
  // A failure in a timer or a child process must not end the show.
  process.on('uncaughtException', reportFault);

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
      if (desktop) await desktop.showErrorBox(title, text);
      else console.error(`${title}\n${text}`);
    },
    attachDesktop(running) {
      desktop = running;
    },
  };
}

async function settledWithin(
  work: Promise<void>,
  milliseconds: number,
  reportFault: (error: unknown) => void,
): Promise<void> {
  const { promise: tooLate, resolve } = Promise.withResolvers<void>();
  const timer = setTimeout(resolve, milliseconds);
  await Promise.race([work.catch(reportFault), tooLate]);
  clearTimeout(timer);
}
