/*
 * Puts the command-line tool that ships with the packaged application within reach of the user's
 * new terminals. A launcher must first be proven: the files it needs are regular files, and a
 * trial run of the tool prints the expected help. Then Windows lets the launcher register itself,
 * Linux stops early if the Debian package already brought the command, and otherwise installOnPath
 * writes into the home folder. Expected obstacles are thrown as a Refusal whose text tells the
 * user what is in the way.
 */
import { access, constants, lstat } from 'node:fs/promises';
import { dirname, isAbsolute, join } from 'node:path';
import type { CliInstallResult } from '../../../bridges/local-control.ts';
import { WRITABLE_BY_OTHERS } from '../../../machine/private-file.ts';
import { readUnchangedFile } from '../../../machine/read-file.ts';
import { ProgramError, readProgramOutput } from '../../../machine/run-program.ts';
import { hasControlCharacters } from '../../../shared/control-characters.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { type CliUser, installOnPath } from './install-on-path.ts';

export interface DeliveredApplication {
  readonly platform: NodeJS.Platform;
  readonly packaged: boolean;
  /** The Node that runs it. */
  readonly executable: string;
  readonly resourcesFolder: string;
  /** Empty unless it runs out of an AppImage. */
  readonly appImage: string;
}

const DEBIAN_COMMAND = '/usr/bin/melvane-cli';
const DEBIAN_TARGET = '/opt/tarnwick-melvane/melvane-cli';
/**
 * hasDebianCommand compares the whole file with this text, so even a missing final newline makes
 * it answer no.
 */
const DEBIAN_LAUNCHER = `#!/bin/sh\nexec ${DEBIAN_TARGET} "$@"\n`;

/** Makes the delivered tool known to new terminals of this user. */
export async function installCli(application: DeliveredApplication, user: CliUser): Promise<CliInstallResult> {
  // Comes first, so that no way below registers or links to a launcher that did not pass.
  const launcher = await provenLauncher(application, user.home);
  if (application.platform === 'win32') return registerOnWindows(launcher);
  // The launcher is compared first, so /usr/bin is looked at only when the application itself runs
  // from the package's folder in /opt.
  if (application.platform === 'linux' && launcher === DEBIAN_TARGET && (await hasDebianCommand())) {
    const message =
      'The Debian package already installed the CLI. Run melvane-cli --help or /usr/bin/melvane-cli --help.';
    // The list of files is empty because this call wrote none.
    return { ok: true, command: 'melvane-cli', files: [], message };
  }
  return installOnPath(launcher, user);
}

/** What runs the tool in a delivered application. */
export function launcherOf({ platform, executable, resourcesFolder }: DeliveredApplication): string {
  if (platform === 'darwin') return join(resourcesFolder, 'control/melvane-cli');
  // Outside macOS the launcher stands beside the executable: /opt/x/app on Linux gives
  // /opt/x/melvane-cli.
  return join(dirname(executable), platform === 'win32' ? 'melvane-cli.exe' : 'melvane-cli');
}

/**
 * The given values are checked first, then the files, and only then is a program started. Each
 * failed check throws a Refusal, so a returned path has passed them all.
 */
async function provenLauncher(application: DeliveredApplication, home: string): Promise<string> {
  const { platform, packaged, executable, resourcesFolder, appImage } = application;
  if (!packaged) throw new Refusal('Install a packaged version of Melvane before installing its CLI.');
  // The home folder is checked here too, although only installOnPath uses it. An empty or relative
  // one is therefore refused on Windows as well.
  if (![executable, resourcesFolder, home].every(isPlainPath)) {
    throw new Refusal('The app installation path is invalid.');
  }
  if (!['win32', 'darwin', 'linux'].includes(platform)) {
    throw new Refusal('CLI installation is not supported on this platform.');
  }
  // It is gone from there when the application ends.
  if (platform === 'linux' && (appImage !== '' || /\/\.mount_[^/]+\//.test(executable))) {
    // Either sign is enough: /tmp/.mount_abc/app is recognised by its path even if appImage is
    // empty.
    throw new Refusal(
      'Automatic CLI installation is not available for AppImage yet. Use the CLI included with a Debian installation.',
    );
  }
  const tool = join(resourcesFolder, 'control/cli.mjs');
  const launcher = launcherOf(application);
  for (const file of [executable, tool, launcher]) {
    // lstat doesn't follow links, so a symbolic link in place of one of the three files is
    // refused. A file that can't be looked at becomes null and gets the same refusal.
    const status = await lstat(file).catch(() => null);
    if (!status?.isFile()) throw new Refusal('The bundled CLI is missing or is not a regular file.');
  }
  const help = await outputOf(executable, [tool, '--help'], 1024 * 1024);
  // The help text is part of the contract: if this sentence is reworded in the tool, installation
  // stops here. Upper and lower case don't matter, and null from a failed run is refused too.
  if (!help?.toLowerCase().includes('control the running melvane desktop app.')) {
    throw new Refusal('The bundled CLI did not pass its verification check.');
  }
  return launcher;
}

function isPlainPath(path: string): boolean {
  return isAbsolute(path) && !hasControlCharacters(path);
}

/** Null: it failed. */
async function outputOf(program: string, words: readonly string[], mostBytes: number): Promise<string | null> {
  const run = { program, arguments: words, environment: null, folder: null, signal: null, longestMs: 15_000 };
  try {
    return await readProgramOutput({ ...run, priority: 'normal' }, mostBytes);
  } catch (error) {
    // Only a failure of the program itself becomes null, which both callers turn into their own
    // Refusal. Other errors pass through unchanged.
    if (error instanceof ProgramError) return null;
    throw error;
  }
}

/** There the launcher itself changes the list of the user's folders. */
async function registerOnWindows(launcher: string): Promise<CliInstallResult> {
  // In the Windows PATH a semicolon separates folders and a percent sign encloses variable names,
  // so a folder such as C:\a;b would be read as two.
  if (/[;%"]/.test(dirname(launcher))) {
    throw new Refusal('The application directory cannot safely be added to PATH.');
  }
  // Compared with null and not just tested for truth, because a launcher that prints nothing has
  // still succeeded.
  if ((await outputOf(launcher, ['--register-windows-path'], 64 * 1024)) === null) {
    throw new Refusal('Could not install the CLI.');
  }
  const message = 'CLI registered in your user PATH. Open a new terminal and run melvane-cli --help.';
  return { ok: true, command: 'melvane-cli', files: [], message };
}

/** The command that the Debian package brings, and nobody but the system can have changed. */
async function hasDebianCommand(): Promise<boolean> {
  try {
    // If either path is missing, the whole Promise.all rejects and the catch below answers false.
    const [folder, command] = await Promise.all(
      [dirname(DEBIAN_COMMAND), DEBIAN_COMMAND].map((path) => lstat(path, { bigint: true })),
    );
    // The folder counts as much as the file: whoever may write to it could put another file in
    // place of the command. The user id is compared with 0n because the status was asked for with
    // bigint.
    const isSystems = [folder, command].every((status) => status?.uid === 0n && !(status.mode & WRITABLE_BY_OTHERS));
    if (!isSystems || !folder?.isDirectory()) return false;
    await access(DEBIAN_COMMAND, constants.X_OK);
    return (await readUnchangedFile(DEBIAN_COMMAND, 1024)).toString() === DEBIAN_LAUNCHER;
  } catch {
    // Any failure just means that the package's command can't be relied on, and installCli goes on
    // to installOnPath.
    return false;
  }
}
