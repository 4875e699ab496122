/*
 * Tells whether both tools can be found and, if one is missing, has the system's package manager
 * install them. An installation looks for the tools, then for the manager, runs it and looks for
 * the tools again; that last look decides between success and a `Refusal`. Nothing found is kept
 * between calls: the only state that changes is the promise of a running installation.
 */
import { lstat } from 'node:fs/promises';
import { dirname, isAbsolute, join } from 'node:path';
import type { MediaToolStatus } from '../../bridges/media-tools.ts';
import { readProgramOutput } from '../../machine/run-program.ts';
import { Refusal } from '../../shared/refusal.ts';
import { findExecutable, findFfmpegTool } from './find-executable.ts';

/**
 * How to start the installation. `program` is a full path, since its folder also becomes the
 * working folder of the run.
 */
export interface PackageManager {
  readonly name: 'Homebrew' | 'WinGet';
  readonly program: string;
  readonly arguments: readonly string[];
  readonly environment: NodeJS.ProcessEnv | null;
}

const LONGEST_MS = 10 * 60 * 1000;
const LARGEST_OUTPUT = 1024 * 1024;

/** ffmpeg and ffprobe, which only the system's package manager installs. */
export class FfmpegInstallation {
  readonly #findTool: typeof findFfmpegTool;
  readonly #findManager: () => Promise<PackageManager | null>;
  /**
   * Null while no installation runs.
   */
  #running: Promise<void> | null = null;

  constructor(findTool = findFfmpegTool, findManager = findPackageManager) {
    this.#findTool = findTool;
    this.#findManager = findManager;
  }

  async status(): Promise<Pick<MediaToolStatus, 'ffmpeg' | 'ffprobe' | 'installWith'>> {
    const [ffmpeg, ffprobe] = await Promise.all([this.#findTool('ffmpeg'), this.#findTool('ffprobe')]);
    const isComplete = ffmpeg !== null && ffprobe !== null;
    // The manager is looked for only when a tool is missing. A null name therefore means either
    // that nothing has to be installed or that no manager was found; the two flags tell which.
    const installWith = isComplete ? null : ((await this.#findManager())?.name ?? null);
    return { ffmpeg: ffmpeg !== null, ffprobe: ffprobe !== null, installWith };
  }

  /** Whoever asks meanwhile waits for the same one. */
  installMissing(): Promise<void> {
    // Cleared after a failure too, so that the next call tries again instead of getting the old
    // rejection. The promise is stored before anything is awaited, so a second call can't start
    // another run.
    this.#running ??= this.#install().finally(() => {
      this.#running = null;
    });
    return this.#running;
  }

  async #install(): Promise<void> {
    // With both tools there, no package manager is looked for or started.
    if (await this.#isComplete()) return;
    const manager = await this.#findManager();
    if (manager === null) throw new Refusal('Install FFmpeg with your system package manager, then check again.');
    const { name, program, environment } = manager;
    const run = { program, arguments: manager.arguments, environment, folder: dirname(program) };
    // Whatever it says, only the tools count.
    await readProgramOutput({ ...run, priority: 'normal', longestMs: LONGEST_MS, signal: null }, LARGEST_OUTPUT).catch(
      () => {},
    );
    if (await this.#isComplete()) return;
    throw new Refusal(
      name === 'WinGet'
        ? 'FFmpeg may be found only by the next start: quit, and start again from a new terminal. If it is still missing then, check it in WinGet.'
        : `FFmpeg is still unavailable. Open ${name} to check the installation and try again.`,
    );
  }

  async #isComplete(): Promise<boolean> {
    const { ffmpeg, ffprobe } = await this.status();
    return ffmpeg && ffprobe;
  }
}

async function findPackageManager(): Promise<PackageManager | null> {
  if (process.platform === 'darwin') {
    // Homebrew's usual places on Apple silicon and on Intel. They are named in full because an
    // application started from the Finder often lacks them in its search path.
    const program = await findExecutable(['/opt/homebrew/bin/brew', '/usr/local/bin/brew']);
    // A copy, so that the variable reaches only Homebrew and not other programs started from here.
    // It keeps Homebrew from updating itself before it installs.
    const environment = { ...process.env, HOMEBREW_NO_AUTO_UPDATE: '1' };
    return program === null ? null : { name: 'Homebrew', program, arguments: ['install', 'ffmpeg'], environment };
  }
  const applications = process.env.LOCALAPPDATA ?? '';
  // Joined to a relative folder, the path would depend on where this process was started.
  if (process.platform !== 'win32' || !isAbsolute(applications)) return null;
  const program = join(applications, 'Microsoft', 'WindowsApps', 'winget.exe');
  // What lies there only stands for the program: it can be run, but not opened.
  if ((await lstat(program).catch(() => null)) === null) return null;
  return {
    name: 'WinGet',
    program,
    arguments: [
      ...['install', '--id', 'Gyan.FFmpeg', '--exact', '--source', 'winget', '--disable-interactivity'],
      ...['--accept-package-agreements', '--accept-source-agreements', '--scope', 'user'],
    ],
    environment: null,
  };
}
