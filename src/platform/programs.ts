import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { stat } from 'node:fs/promises';
import { dirname, isAbsolute, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { type StartedProgram, startProgram } from '../machine/start-program.ts';
import { Refusal } from '../shared/refusal.ts';
import { findBrowser } from './browser.ts';
import type { SystemPrograms } from './platform.ts';

/** What opens things fails at once, or stays for as long as the program that it opened. */
const FAILS_WITHIN_MS = 10_000;
/** A drive may have to wake up first. */
const LONGEST_TRASHING_MS = 60_000;

/** Nothing here passes through a shell, and whatever is opened begins with "/", a drive or "http": never an option. */
export function createSystemPrograms(): SystemPrograms {
  return {
    async openFile(path) {
      await requireThere(path);
      await open(path);
    },
    async openFolder(path) {
      await requireThere(path);
      await open(path);
    },
    async openAddress(address) {
      const url = URL.parse(address);
      if (url?.protocol !== 'https:' && url?.protocol !== 'http:') {
        throw new Refusal('Only web addresses can be opened.');
      }
      if (process.platform !== 'darwin' || !(await openBesideOurWindows(url.href))) await open(url.href);
    },
    async revealFile(path) {
      await requireThere(path);
      await reveal(path);
    },
    async moveToTrash(path) {
      await requireThere(path);
      try {
        await moveToTrash(path);
      } catch (cause) {
        throw new Refusal(`${path} could not be moved to the trash.`, { cause });
      }
    },
    async startDetached(program, programArguments) {
      try {
        await start(program, programArguments, {});
      } catch (cause) {
        throw new Refusal(`${program} could not be started.`, { cause });
      }
    },
  };
}

async function requireThere(path: string): Promise<void> {
  if (!isAbsolute(path)) throw new Error(`Not an absolute path: ${path}`);
  await stat(path).catch((cause: unknown) => {
    throw new Refusal(`${path} could not be found.`, { cause });
  });
}

async function open(target: string): Promise<void> {
  try {
    if (process.platform === 'win32') await openOnWindows(target);
    else await run(process.platform === 'darwin' ? '/usr/bin/open' : 'xdg-open', [target], {});
  } catch (cause) {
    throw new Refusal(`The system could not open ${target}.`, { cause });
  }
}

/**
 * macOS brings links to a running instance of the user's browser. When the same browser draws our windows, that may be
 * ours, which shows no other page. Its program itself finds the user's own instance, or starts one.
 */
async function openBesideOurWindows(address: string): Promise<boolean> {
  const script = `ObjC.import('AppKit');
    function run([address, ours]) {
      const users = $.NSWorkspace.sharedWorkspace.URLForApplicationToOpenURL($.NSURL.URLWithString(address));
      if (!ours.startsWith(users.path.js + '/')) throw new Error('It is another one.');
    }`;
  try {
    const browser = findBrowser();
    await run('/usr/bin/osascript', ['-l', 'JavaScript', '-e', script, address, browser], {});
    await run(browser, [address], {});
    return true;
  } catch {
    return false;
  }
}

async function reveal(path: string): Promise<void> {
  if (process.platform === 'darwin') return run('/usr/bin/open', ['-R', path], {});
  if (process.platform === 'win32') {
    // Its exit status says nothing, and it reads the quotes in its own way.
    await once(spawn(windowsFile('explorer.exe'), [`/select,"${path}"`], { windowsVerbatimArguments: true }), 'spawn');
    return;
  }
  // A comma would begin the next item of the list.
  const item = pathToFileURL(path).href.replaceAll(',', '%2C');
  const fileManager = 'org.freedesktop.FileManager1';
  const call = ['/org/freedesktop/FileManager1', `${fileManager}.ShowItems`, `array:string:${item}`, 'string:'];
  try {
    await run('dbus-send', ['--session', '--print-reply', `--dest=${fileManager}`, ...call], {});
  } catch {
    // Not every file manager can select a file; every one can show its folder.
    await open(dirname(path));
  }
}

function openOnWindows(target: string): Promise<void> {
  return run(
    ...inPowerShell(target, [
      '$start = New-Object System.Diagnostics.ProcessStartInfo $env:OPEN_TARGET',
      '$start.UseShellExecute = $true',
      '[void][System.Diagnostics.Process]::Start($start)',
    ]),
  );
}

/** Each system has a trash for every drive, and only its own tools know which. */
async function moveToTrash(path: string): Promise<void> {
  const { ended } = await start(...trashCall(path));
  const status = await Promise.race([ended, wait(LONGEST_TRASHING_MS, 'late', { ref: false })]);
  if (status !== 0) throw new Error(`The trash answered ${status}.`);
}

function trashCall(path: string): Call {
  if (process.platform === 'win32') {
    return inPowerShell(path, [
      // Sticks and network drives have no recycle bin: there the call would delete for good.
      "if ([IO.DriveInfo]::new([IO.Path]::GetPathRoot($env:OPEN_TARGET)).DriveType -ne 'Fixed') { exit 1 }",
      'Add-Type -AssemblyName Microsoft.VisualBasic',
      "[Microsoft.VisualBasic.FileIO.FileSystem]::DeleteFile($env:OPEN_TARGET, 'OnlyErrorDialogs', 'SendToRecycleBin')",
    ]);
  }
  if (process.platform === 'darwin') {
    const script = `ObjC.import('Foundation');
      function run([path]) {
        const file = $.NSURL.fileURLWithPath(path);
        const files = $.NSFileManager.defaultManager;
        if (!files.trashItemAtURLResultingItemURLError(file, null, null)) throw new Error('It stays.');
      }`;
    return ['/usr/bin/osascript', ['-l', 'JavaScript', '-e', script, path], {}];
  }
  return ['gio', ['trash', '--', path], {}];
}

type Call = Parameters<typeof run>;

/** The target travels as a variable, so nothing reads it as code. */
function inPowerShell(target: string, script: readonly string[]): Call {
  const text = ["$ErrorActionPreference = 'Stop'", ...script].join('; ');
  return [powerShell(), ['-NoProfile', '-NonInteractive', '-Command', text], { OPEN_TARGET: target }];
}

const powerShell = () => windowsFile('System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe');

function windowsFile(...parts: readonly string[]): string {
  return join(process.env.SystemRoot ?? 'C:\\Windows', ...parts);
}

async function run(
  program: string,
  programArguments: readonly string[],
  variables: Readonly<Record<string, string>>,
): Promise<void> {
  const { ended } = await start(program, programArguments, variables);
  const status = await Promise.race([ended, wait(FAILS_WITHIN_MS, 0, { ref: false })]);
  if (status !== 0) throw new Error(`${program} ended with ${status}`);
}

function start(
  program: string,
  programArguments: readonly string[],
  variables: Readonly<Record<string, string>>,
): Promise<StartedProgram> {
  return startProgram({
    ...{ program, arguments: programArguments, environment: { ...process.env, ...variables } },
    // What outlives us has no console on Windows, and without one PowerShell runs no line. What it opens lives on.
    ...{ folder: null, outlivesUs: program !== powerShell(), hear: null },
  });
}
