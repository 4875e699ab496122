/*
 * Runs the real error box on Linux against a program of the test's own and checks both what it is
 * given and what reaches the error output.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { showSystemErrorBox } from './application-error-box.ts';

const folder = mkdtempSync(join(tmpdir(), 'error-box-'));

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

test.runIf(process.platform === 'linux')(
  'an error reaches the box that this desktop has, and the error output',
  async () => {
    const said = vi.spyOn(console, 'error').mockReturnValue();
    // Writes a bar after each argument, so that the result shows where one ends.
    writeFileSync(join(folder, 'kdialog'), `#!/bin/sh\nprintf '%s|' "$@" > '${folder}/shown'\n`);
    chmodSync(join(folder, 'kdialog'), 0o755);
    vi.stubEnv('DISPLAY', ':0');
    // Only this folder is searched: zenity isn't found, and kdialog is tried next.
    vi.stubEnv('PATH', folder);
    // The text looks like an option and holds a variable, and must arrive unchanged.
    await showSystemErrorBox('Unable to start', '--help "$HOME"');
    expect(readFileSync(join(folder, 'shown'), 'utf8')).toBe('--title=Unable to start|--error|--help "$HOME"|');
    expect(said).toHaveBeenCalledWith('Unable to start\n--help "$HOME"');
  },
);
