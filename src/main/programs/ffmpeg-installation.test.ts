/*
 * Tries the installation with a shell script in place of the package manager and a new temporary
 * folder for each test. A tool counts as found as soon as a file of its name exists there, so a
 * script installs it with `touch`.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { FfmpegInstallation, type PackageManager } from './ffmpeg-installation.ts';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'ffmpeg-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

const findTool = async (name: string) => (existsSync(join(folder, name)) ? join(folder, name) : null);

/** A package manager that runs these lines in the tools' folder. */
function installation(script: string, name: PackageManager['name'] = 'Homebrew'): FfmpegInstallation {
  // The installation runs a package manager in the folder where its program lies. That is why the
  // script can name the tools without a path.
  const program = join(folder, 'brew');
  writeFileSync(program, `#!/bin/sh\necho >> runs\n${script}\n`, { mode: 0o755 });
  return new FfmpegInstallation(findTool, async () => ({
    ...{ name, program, arguments: [], environment: null },
  }));
}

test('only what can be found afterwards counts, whatever the package manager says', async () => {
  const works = installation('touch ffmpeg ffprobe; exit 3');
  expect(await works.status()).toEqual({ ffmpeg: false, ffprobe: false, installWith: 'Homebrew' });
  // Both calls wait for one run, and its exit code 3 doesn't matter because both tools exist
  // afterwards.
  await Promise.all([works.installMissing(), works.installMissing()]);
  expect(await works.status()).toEqual({ ffmpeg: true, ffprobe: true, installWith: null });
  // With one tool gone the installation is incomplete again. Otherwise the calls below would
  // return before they look for a package manager.
  rmSync(join(folder, 'ffprobe'));
  await expect(installation('exit 0').installMissing()).rejects.toThrow('FFmpeg is still unavailable. Open Homebrew');
  // There the search path of a running program stays as it was.
  await expect(installation('exit 0', 'WinGet').installMissing()).rejects.toThrow('start again from a new terminal');
  await expect(new FfmpegInstallation(findTool, async () => null).installMissing()).rejects.toThrow(
    'Install FFmpeg with your system package manager, then check again.',
  );
});
