import { resolve } from 'node:path';
import { prepareStarter } from '../machine/start-program.ts';
import type { Launch } from '../platform/application.ts';
import { readApplicationFacts } from '../platform/application-facts.ts';
import { type ApplicationLife, createApplication } from '../platform/application-life.ts';
import type { Desktop } from '../platform/platform.ts';
import { switchValue } from './launch-arguments.ts';
import { profileFolder } from './profile-folder.ts';
import { startApplicationDesktop } from './start-desktop.ts';

export interface FirstSteps {
  readonly application: ApplicationLife;
  readonly profileFolder: string;
  /** Fails when the profile can't be had. Nothing may be read or written there before. */
  readonly claimed: Promise<void>;
  readonly desktop: Promise<Desktop>;
  /** Passes on the launches that came so far, and all that come from now on. */
  hearLaunches(listener: Parameters<ApplicationLife['laterLaunch']['subscribe']>[0]): void;
}

/** Resolves when the browser is coming up. It takes longest, and leaves the time to read the rest of the application. */
export async function takeFirstSteps(): Promise<FirstSteps> {
  const application = createApplication(readApplicationFacts(resolve(import.meta.dirname, '../..')));
  const { facts, laterLaunch } = application;
  const folder = profileFolder(facts, switchValue(facts.arguments, 'user-data-dir'));
  const early: Launch[] = [];
  const endKeeping = laterLaunch.subscribe((launch) => void early.push(launch));

  const claimed = application.claimProfile(folder).then((isOurs) => {
    if (!isOurs) application.exit(0);
  });
  const comingUp = Promise.withResolvers<void>();
  const desktop = claimed.then(() => startApplicationDesktop(application, folder, comingUp.resolve));
  // `startShow` waits for the desktop too, and tells of a failure.
  await Promise.race([comingUp.promise, desktop.catch(() => {})]);
  prepareStarter();
  return {
    application,
    profileFolder: folder,
    claimed,
    desktop,
    hearLaunches(listener) {
      endKeeping();
      for (const launch of early) listener({ ...launch, refuse() {} });
      laterLaunch.subscribe(listener);
    },
  };
}
