import { isAbsolute, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Launch } from '../platform/application.ts';

/** Carried by the launch that follows a restored show or an imported configuration. */
export const AFTER_RESTORE_SWITCH = 'after-show-restore';

/** What the host window shows first. */
export type LaunchIntent = 'keybindings' | 'preferences';

export function hasSwitch(launchArguments: readonly string[], name: string): boolean {
  return launchArguments.includes(`--${name}`);
}

/** Null: the switch is missing or empty. */
export function switchValue(launchArguments: readonly string[], name: string): string | null {
  const start = `--${name}=`;
  return launchArguments.findLast((argument) => argument.startsWith(start))?.slice(start.length) || null;
}

export function parseLaunchIntent(launchArguments: readonly string[]): LaunchIntent | null {
  const end = launchArguments.indexOf('--');
  const switches = end < 0 ? launchArguments : launchArguments.slice(0, end);
  if (switches.includes('--keybindings')) return 'keybindings';
  return switches.includes('--settings') ? 'preferences' : null;
}

/** The absolute path of a session file, or null when the argument names none. */
export function sessionLaunchFile(argument: string, workingFolder: string): string | null {
  if (argument.startsWith('-')) return null;
  const path = /^file:/i.test(argument) ? pathOfAddress(argument) : argument;
  if (!path || !/\.zsn$/i.test(path)) return null;
  return isAbsolute(path) ? path : join(workingFolder, path);
}

export function launchSession({ arguments: launchArguments, workingFolder }: Launch): string | null {
  for (const argument of launchArguments) {
    const file = sessionLaunchFile(argument, workingFolder);
    if (file) return file;
  }
  return null;
}

/** What this process was given, for the one that follows it. A session that was opened once isn't opened again. */
export function restartArguments(launch: Launch, isAfterRestore: boolean): readonly string[] {
  const mark = `--${AFTER_RESTORE_SWITCH}`;
  const same = launch.arguments.filter(
    (argument) => argument !== mark && sessionLaunchFile(argument, launch.workingFolder) === null,
  );
  return isAfterRestore ? [...same, mark] : same;
}

function pathOfAddress(address: string): string | null {
  try {
    return fileURLToPath(address);
  } catch {
    return null;
  }
}
