/*
 * Writes a small shell script that starts the given target into a folder below the user's home,
 * and a marked block into his shell profiles that puts this folder on PATH. The folder is made and
 * the profiles are chosen first; then the edits are worked out from what the files hold now, and
 * editHomeFiles gets them all in one call. A refusal over a foreign command or a changed block
 * therefore comes before any script or profile is edited, though new folders may remain. A
 * repeated run recognises its own script and block and makes no edit for what is already current.
 */
import { access, constants, mkdir } from 'node:fs/promises';
import { basename, delimiter, join } from 'node:path';
import type { CliInstallResult } from '../../../bridges/local-control.ts';
import { isOwnFolder } from '../../../machine/private-file.ts';
import { errorCode } from '../../../shared/failure.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { editHomeFiles, type HomeFile, type HomeFileEdit, readHomeFile } from './home-files.ts';

const COMMAND = 'melvane-cli';
/** What hosts of earlier versions may have in their scripts. */
const EARLIER_COMMANDS = ['qmr-karaoke-melvane', 'qmr-karaoke'];
/**
 * These lines are how launcherEdits knows a script as its own. If they change, scripts installed
 * with the present text will look like foreign commands and be refused.
 */
const LAUNCHER_HEAD = '#!/bin/sh\n# Managed by Tarnwick Melvane CLI installer\n';

const BIN = '.local/bin';
/** When the usual folder isn't the user's alone. */
const PRIVATE_BIN = '.melvane-cli/bin';

/**
 * withBlock finds an installed block by these two marks. With different ones, the old block would
 * stay in the profile and a second would be appended.
 */
const START = '# >>> Tarnwick Karaoke CLI >>>';
const END = '# <<< Tarnwick Karaoke CLI <<<';

export interface CliUser {
  readonly home: string;
  /** His login shell; empty: unknown. */
  readonly shell: string;
  /**
   * A list in the form of PATH. It decides only which closing message the user gets, not what is
   * written.
   */
  readonly searchPath: string;
  /** Where zsh reads its files; empty: in the home folder. */
  readonly zshFolder: string;
}

/** A launcher for `target` in the user's own folder, which his shells then look through. */
export async function installOnPath(target: string, user: CliUser): Promise<CliInstallResult> {
  const { home, searchPath } = user;
  // PATH separates its folders with this character, so /home/a:b would be read as /home/a and b,
  // and no quoting helps.
  if (home.includes(delimiter)) {
    throw new Refusal('Your home directory cannot be safely added to PATH because it contains a colon.');
  }
  await checkFolder(home);
  const bin = await makeBinFolder(home);
  const folder = join(home, bin);
  const launcher = join(folder, COMMAND);
  const profiles = await shellProfiles(user);

  const edits = [
    ...(await launcherEdits(folder, launcher, `${LAUNCHER_HEAD}exec ${quoted(target)} "$@"\n`)),
    ...(await profileEdits(profiles, bin)),
  ];
  await editHomeFiles(edits);

  // The launcher is named first even if it was already current and needed no edit; the filter
  // keeps it from appearing twice.
  const files = [launcher, ...edits.map(({ path }) => path).filter((path) => path !== launcher)];
  // With no profile to edit, nothing puts the folder on PATH. Unless it is there already, the full
  // path is returned as the command, because the bare name wouldn't be found.
  if (profiles.length === 0 && !searchPath.split(delimiter).includes(folder)) {
    const message = `CLI installed. Add ${folder} to your shell PATH, then open a new terminal. Remove ${launcher} to uninstall it.`;
    return { ok: true, command: launcher, files, message };
  }
  const blocks = profiles.length > 0 ? ` and the managed QMR blocks in ${profiles.join(' and ')}` : '';
  const message = `CLI installed. Open a new terminal and run melvane-cli --help. To uninstall, remove ${launcher}${blocks}.`;
  return { ok: true, command: COMMAND, files, message };
}

/**
 * A class of its own, so that makeBinFolder can tell a folder that isn't the user's alone from
 * other failures.
 */
class UnsafeFolder extends Refusal {}

async function checkFolder(path: string): Promise<void> {
  if (!(await isOwnFolder(path))) throw new UnsafeFolder(`Refusing unsafe or shared directory: ${path}`);
  // A folder without write permission fails with the system's error, not UnsafeFolder, so it
  // doesn't lead to the private folder.
  await access(path, constants.W_OK);
}

/** Relative to the home folder. */
async function makeBinFolder(home: string): Promise<string> {
  try {
    await makeFolders(home, BIN);
    return BIN;
  } catch (error) {
    if (!(error instanceof UnsafeFolder)) throw error;
    await makeFolders(home, PRIVATE_BIN);
    return PRIVATE_BIN;
  }
}

/**
 * Goes down one level at a time, .local and then .local/bin, so that each folder is checked before
 * anything is made inside it. A recursive mkdir would skip these checks.
 */
async function makeFolders(home: string, relative: string): Promise<void> {
  let folder = home;
  for (const name of relative.split('/')) {
    folder = join(folder, name);
    await mkdir(folder, { mode: 0o700 }).catch((error: unknown) => {
      // An existing entry keeps its mode and need not even be a folder; checkFolder judges it
      // next.
      if (errorCode(error) !== 'EEXIST') throw error;
    });
    await checkFolder(folder);
  }
}

/** What the user's shell reads at its start: in a terminal, and at a login. Empty: we don't know this shell. */
async function shellProfiles({ home, shell, zshFolder }: CliUser): Promise<readonly string[]> {
  const inHome = (name: string) => join(home, name);
  // Only the last part counts, so /bin/zsh and /usr/local/bin/zsh are the same. An empty shell
  // ends in the default.
  switch (basename(shell)) {
    case 'bash': {
      // Bash reads only the first of them.
      for (const name of ['.bash_profile', '.bash_login']) {
        if (await readHomeFile(inHome(name))) return [inHome('.bashrc'), inHome(name)];
      }
      // A new .bash_profile would keep bash from reading the user's .profile, so the block goes
      // into .profile.
      return [inHome('.bashrc'), inHome('.profile')];
    }
    case 'zsh':
      // With a separate zsh folder no profile is edited, and installOnPath treats it like an
      // unknown shell.
      return zshFolder === '' || zshFolder === home ? [inHome('.zshrc'), inHome('.zprofile')] : [];
    default:
      return [];
  }
}

async function launcherEdits(folder: string, launcher: string, script: string): Promise<readonly HomeFileEdit[]> {
  const content = Buffer.from(script);
  // Latin-1 gives every byte a character, so a binary file can be compared with the head without a
  // decoding error.
  const isManaged = ({ bytes }: HomeFile) => bytes.toString('latin1').startsWith(LAUNCHER_HEAD);
  const isCurrent = ({ bytes, mode }: HomeFile) => bytes.equals(content) && (mode & 0o100) !== 0;

  const previous = await readHomeFile(launcher);
  if (previous && !isManaged(previous)) {
    throw new Refusal(`A different command already exists at ${launcher}. Rename it before installing.`);
  }
  const edits: HomeFileEdit[] = [];
  if (!previous || !isCurrent(previous)) {
    // Keeps the permissions of an existing script and adds execution for the owner: 0o644 becomes
    // 0o744. A new script gets 0o700.
    edits.push({ path: launcher, previous, content, mode: previous ? previous.mode | 0o100 : 0o700 });
  }
  for (const name of EARLIER_COMMANDS) {
    const path = join(folder, name);
    // Earlier names are only brought up to date where they exist, never created. One that can't be
    // read or isn't managed is left alone, whereas the same trouble with the main command stops
    // the installation.
    const earlier = await readHomeFile(path).catch(() => null);
    if (earlier && isManaged(earlier) && !isCurrent(earlier)) {
      edits.push({ path, previous: earlier, content, mode: earlier.mode | 0o100 });
    }
  }
  return edits;
}

async function profileEdits(profiles: readonly string[], bin: string): Promise<readonly HomeFileEdit[]> {
  const edits: HomeFileEdit[] = [];
  for (const path of profiles) {
    const previous = await readHomeFile(path);
    const text = textOf(path, previous);
    const wanted = withBlock(path, text, bin);
    // A profile that already has the right block gets no edit. A missing one counts as empty text
    // and is created for its owner alone.
    if (wanted !== text) edits.push({ path, previous, content: Buffer.from(wanted), mode: previous?.mode ?? 0o600 });
  }
  return edits;
}

function textOf(path: string, file: HomeFile | null): string {
  try {
    // Strict decoding matters because the text is written back: invalid bytes would otherwise be
    // replaced in the user's profile. With ignoreBOM a byte order mark stays in the text and so
    // survives the edit.
    const text = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(file?.bytes ?? Buffer.alloc(0));
    if (!text.includes('\0')) return text;
  } catch {}
  throw new Refusal(`The shell profile is not valid text: ${path}`);
}

function withBlock(path: string, text: string, bin: string): string {
  const wanted = pathBlock(bin);
  // Counts each mark by the pieces around it: a text with two marks splits into three pieces,
  // hence minus one.
  const [starts, ends] = [START, END].map((mark) => text.split(mark).length - 1);
  const start = text.indexOf(START);
  // No block yet: it goes to the end, on a line of its own. A profile that ends in "alias a=b"
  // without a newline gets one first, or the mark would join that line.
  if (starts === 0 && ends === 0) return `${text}${text === '' || text.endsWith('\n') ? '' : '\n'}${wanted}`;
  if (starts !== 1 || ends !== 1 || text.indexOf(END) < start) {
    throw new Refusal(`The existing managed CLI block is malformed: ${path}`);
  }
  // The block must match one of the two texts written here exactly, so a user's changes inside it
  // are never overwritten. Accepting both lets a block for one folder be replaced in place by one
  // for the other.
  const found = [BIN, PRIVATE_BIN].map(pathBlock).find((block) => text.startsWith(block, start));
  if (!found) throw new Refusal(`The existing CLI block was changed. Review ${path} before installing.`);
  return text.slice(0, start) + wanted + text.slice(start + found.length);
}

function pathBlock(bin: string): string {
  // $HOME and $PATH stay as they are for the shell to fill in; only the folder is put in here. The
  // colons around PATH let the first and last entries match too, and an already listed folder is
  // not added twice. With an empty PATH no colon is left at the end, which would mean the current
  // folder.
  return `${START}
case ":$PATH:" in
  *":$HOME/${bin}:"*) ;;
  *) PATH="$HOME/${bin}\${PATH:+:$PATH}"; export PATH ;;
esac
${END}
`;
}

function quoted(path: string): string {
  // Within single quotes the shell changes nothing, but a quote ends them. So it is closed,
  // escaped and opened again: a'b becomes 'a'\''b'.
  return `'${path.replaceAll("'", "'\\''")}'`;
}
