/*
 * Lets the host window install the command line tool and show it in the file manager. The facts of
 * the application and the environment are read once at creation; each installation adds the home
 * folder and the shell, and leaves the work to `installCli`.
 */
import { existsSync } from 'node:fs';
import { homedir, userInfo } from 'node:os';
import { join } from 'node:path';
import type { CliInstallResult } from '../../../bridges/local-control.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import { type DeliveredApplication, installCli, launcherOf } from './install-cli.ts';

export interface CliInstallation {
  install(): Promise<CliInstallResult>;
  /** In the system's file manager. */
  show(): Promise<void>;
}

export function createCliInstallation(running: Running): CliInstallation {
  const { packaged, resourcesFolder, applicationFolder } = running.application.facts;
  // `SHELL` has no default here, because an unset or empty one is replaced by the login shell
  // during `install`.
  const { APPIMAGE = '', PATH = '', SHELL, ZDOTDIR = '' } = process.env;
  const application: DeliveredApplication = {
    platform: process.platform,
    packaged,
    executable: process.execPath,
    resourcesFolder,
    appImage: APPIMAGE,
  };
  let isInstalling = false;
  return {
    async install() {
      if (running.shuttingDown || isInstalling) throw new Refusal('CLI installation is unavailable right now.');
      // Set before the first await, so a second call during the installation is refused; the
      // `finally` frees it after a failure too.
      isInstalling = true;
      try {
        const shell = SHELL || loginShell();
        return await installCli(application, { home: homedir(), shell, searchPath: PATH, zshFolder: ZDOTDIR });
      } finally {
        isInstalling = false;
      }
    },
    async show() {
      // An unpackaged application has no launcher, so its built script is shown instead.
      const tool = packaged ? launcherOf(application) : join(applicationFolder, 'build/control/cli.mjs');
      if (!existsSync(tool)) throw new Refusal('Build or install the current CLI first.');
      await running.desktop.programs.revealFile(tool);
    },
  };
}

/** Empty: the system doesn't tell. */
function loginShell(): string {
  try {
    // Node gives null where the system has no login shells, and throws for a user without an
    // entry.
    return userInfo().shell ?? '';
  } catch {
    return '';
  }
}
