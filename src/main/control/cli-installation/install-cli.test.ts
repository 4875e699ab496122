/*
 * Installs the command line tool from a made-up application into a temporary home folder and
 * checks what a terminal then finds. The programs are small shell scripts that print what they
 * were given, so real shells can run the installed command. Several tests compare the whole home
 * folder before and after, because a refused installation must leave nothing behind. The last
 * tests pass another platform or a broken application to `installCli`.
 */
import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { readdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { editHomeFiles, readHomeFile } from './home-files.ts';
import { type DeliveredApplication, installCli } from './install-cli.ts';

let folder = '';
let home = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'delivered-'));
  home = join(folder, 'home');
  mkdirSync(home);
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const program = (path: string, line: string) => {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, `#!/bin/sh\n${line}\n`);
  chmodSync(path, 0o755);
};

/** Its launcher says its own name and what it was given. */
function deliver(platform: NodeJS.Platform, launcher: string): DeliveredApplication {
  // The spaces, quotes and apostrophe show whether the path survives being written into shell
  // scripts.
  const place = join(folder, 'The host’s "own" application');
  const executable = join(place, 'node');
  const resourcesFolder = join(place, 'resources');
  // The installer runs this executable to verify the tool; a test below makes it fail.
  program(executable, 'echo "Control the running Melvane desktop app."');
  program(join(resourcesFolder, 'control/cli.mjs'), '');
  // The copy in `started` lets a test see the arguments when the installer itself runs the
  // launcher.
  program(join(place, launcher), `echo ${launcher} "$@" | tee "${folder}/started"`);
  return { platform, packaged: true, executable, resourcesFolder, appImage: '' };
}

const userOf = (shell: string) => ({ home, shell, searchPath: '/usr/bin:/bin', zshFolder: '' });
/**
 * The environment holds only these two variables, so the tester's own search path can't help to
 * find the command. `a b` is one argument and must arrive as one.
 */
const inBash = (...options: string[]) =>
  execFileSync('bash', [...options, '-c', 'melvane-cli "a b"'], {
    encoding: 'utf8',
    env: { HOME: home, PATH: '/usr/bin:/bin' },
  });
const inHome = (name: string) => join(home, name);

describe.skipIf(process.platform === 'win32')('on the search path', () => {
  test('new terminals of bash find the command, and a second installation changes nothing', async () => {
    // Without a line break at its end: the installer has to add one, or its block would join the
    // user's last line.
    writeFileSync(inHome('.bash_login'), 'export KEPT=1');
    const leftByKill = inHome('.qmr-cli-.bashrc.tmp');
    // A draft left by a killed installation has the name that the next one needs.
    writeFileSync(leftByKill, 'half');
    const application = deliver('linux', 'melvane-cli');
    const installed = await installCli(application, userOf('/bin/bash'));
    expect(installed).toMatchObject({
      command: 'melvane-cli',
      files: ['.local/bin/melvane-cli', '.bashrc', '.bash_login'].map(inHome),
    });
    expect(existsSync(leftByKill)).toBe(false);
    // A login bash reads the first of `.bash_profile`, `.bash_login` and `.profile` that it can,
    // here the second.
    expect(inBash('--login')).toBe('melvane-cli a b\n');
    expect(readFileSync(inHome('.bash_login'), 'utf8')).toMatch(/^export KEPT=1\n# >>>/);
    expect(statSync(inHome('.bashrc')).mode & 0o777).toBe(0o600);

    // The change time moves with a new content, mode or name, so equal times mean that no file was
    // touched.
    const times = () => installed.files.map((file) => statSync(file).ctimeMs);
    const before = times();
    const again = await installCli(application, userOf('/bin/bash'));
    // The shell files already hold the block, so only the launcher is listed.
    expect(again).toEqual({ ...installed, files: installed.files.slice(0, 1) });
    expect(times()).toEqual(before);
  });

  test('a shared folder is left alone; once it is private, the command moves there', async () => {
    const application = deliver('darwin', 'resources/control/melvane-cli');
    mkdirSync(join(folder, 'shared'));
    // The link leads `.local` out of the home folder, so the command goes to its own folder
    // instead.
    symlinkSync(join(folder, 'shared'), inHome('.local'));
    await installCli(application, userOf('zsh'));
    expect(readFileSync(inHome('.zshrc'), 'utf8')).toContain('.melvane-cli/bin');
    // Removes the link, not the folder it leads to.
    rmSync(inHome('.local'));
    await installCli(application, userOf('zsh'));
    // Counts opening markers and mentions of the earlier folder together. One match means a single
    // block that no longer names that folder.
    expect(readFileSync(inHome('.zshrc'), 'utf8').match(/>>>.*\n|\.melvane-cli/g)).toHaveLength(1);
    expect(await readdir(inHome('.local/bin'))).toEqual(['melvane-cli']);
  });

  // The command is given with its full path, since a new terminal wouldn't find it by name.
  test('for a shell that we don’t know the user learns what to add', async () => {
    const launcher = inHome('.local/bin/melvane-cli');
    expect(await installCli(deliver('linux', 'melvane-cli'), userOf('/usr/bin/fish'))).toEqual({
      ok: true,
      command: launcher,
      files: [launcher],
      message: `CLI installed. Add ${dirname(launcher)} to your shell PATH, then open a new terminal. Remove ${launcher} to uninstall it.`,
    });
  });

  const START = '# >>> Tarnwick Karaoke CLI >>>\n';
  const END = '# <<< Tarnwick Karaoke CLI <<<\n';
  // In turn: a block without an end, an end before its start, a block whose lines were edited, a
  // zero character, and a foreign command under the same name.
  test.each([
    ['.profile', START, 'malformed'],
    ['.profile', END + START, 'malformed'],
    ['.profile', `${START}PATH=/mine\n${END}`, 'was changed'],
    ['.profile', '\u0000', 'not valid text'],
    ['.local/bin/melvane-cli', '#!/bin/sh\n', 'A different command already exists'],
  ])('nothing is written when %s holds %j', async (name, content, sentence) => {
    // Made beforehand, so that the foreign command has a place and the two listings can be equal.
    mkdirSync(inHome('.local/bin'), { recursive: true });
    writeFileSync(inHome(name), content);
    // The recursive listing would also show a forgotten draft.
    const before = await readdir(home, { recursive: true });
    await expect(installCli(deliver('linux', 'melvane-cli'), userOf('bash'))).rejects.toThrow(sentence);
    expect(await readdir(home, { recursive: true })).toEqual(before);
    expect(readFileSync(inHome(name), 'utf8')).toBe(content);
  });

  test('what was written is taken back when the user saves the next file meanwhile', async () => {
    const [first, second] = [inHome('first'), inHome('second')];
    writeFileSync(first, 'old');
    writeFileSync(second, 'old');
    // Both files are read before the user saves the second, so its remembered identity is out of
    // date when its turn comes.
    const [one, other] = [await readHomeFile(first), await readHomeFile(second)];
    writeFileSync(second, 'of the user');
    const edit = { content: Buffer.from('new'), mode: 0o600 };
    await expect(
      editHomeFiles([
        { ...edit, path: first, previous: one },
        { ...edit, path: inHome('third'), previous: null },
        { ...edit, path: second, previous: other },
      ]),
    ).rejects.toThrow(`The file changed during installation: ${second}`);
    expect(await readdir(home)).toEqual(['first', 'second']);
    expect([first, second].map((file) => readFileSync(file, 'utf8'))).toEqual(['old', 'of the user']);
  });

  test('on Windows the launcher registers itself', async () => {
    // Runs on other systems too: the platform is only a value, and the launcher is a shell script
    // despite its name.
    const application = deliver('win32', 'melvane-cli.exe');
    const quotes = 'The application directory cannot safely be added to PATH.';
    await expect(installCli(application, userOf(''))).rejects.toThrow(quotes);
    // The same application under a path without quotes, which can be added to the search path.
    const plain = join(folder, 'plain');
    execFileSync('cp', ['-r', dirname(application.executable), plain]);
    const moved = { ...application, executable: join(plain, 'node'), resourcesFolder: join(plain, 'resources') };
    expect(await installCli(moved, userOf(''))).toMatchObject({ command: 'melvane-cli', files: [] });
    expect(readFileSync(join(folder, 'started'), 'utf8')).toBe('melvane-cli.exe --register-windows-path\n');
  });

  // Each row spoils one property of an application that could otherwise be installed. The mount
  // folder gives an AppImage away even when `appImage` is empty, and on darwin the launcher is
  // expected below the resources, where this one has none.
  test.each([
    [{ packaged: false }, 'Install a packaged version'],
    [{ appImage: '/home/ann/Melvane.AppImage' }, 'not available for AppImage'],
    [{ executable: '/tmp/.mount_Melv/node' }, 'not available for AppImage'],
    [{ platform: 'freebsd' }, 'not supported on this platform'],
    [{ resourcesFolder: 'resources' }, 'path is invalid'],
    [{ platform: 'darwin' }, 'missing or is not a regular file'],
  ] as const)('an application with %j has no command to install', async (changes, sentence) => {
    const application = { ...deliver('linux', 'melvane-cli'), ...changes };
    await expect(installCli(application, userOf('bash'))).rejects.toThrow(sentence);
    expect(await readdir(home)).toEqual([]);
  });

  test('a tool that doesn’t answer isn’t installed', async () => {
    const application = deliver('linux', 'melvane-cli');
    // Replaces the program that answered with one that prints nothing and exits with 3.
    program(application.executable, 'exit 3');
    await expect(installCli(application, userOf('bash'))).rejects.toThrow('did not pass its verification check');
  });
});
