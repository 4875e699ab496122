import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { DEFAULT_SHORTCUTS, parseShortcuts, type ShortcutMap } from '../../domain/settings/shortcuts.ts';
import { layAside } from '../../machine/lay-aside.ts';
import { readSmallFileNow } from '../../machine/read-file.ts';
import { replaceFileNow } from '../../machine/replace-file.ts';
import { errorCode, reasonOf } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';

const MAX_SHORTCUTS_BYTES = 1024 * 1024;

export function readShortcuts(path: string): ShortcutMap {
  return readExisting(path) ?? writeShortcuts(path, DEFAULT_SHORTCUTS);
}

/**
 * The host may have edited the file by hand. What can't be read any more is never written over, but laid aside, so that
 * the work of an evening isn't lost to a comma.
 */
export function writeShortcuts(path: string, value: unknown): ShortcutMap {
  const shortcuts = parseShortcuts(value);
  mkdirSync(dirname(path), { recursive: true });
  replaceFileNow(path, `${JSON.stringify(shortcuts, null, 2)}\n`, () => layUnreadableAside(path));
  return shortcuts;
}

/** Null: there is no file. */
function readExisting(path: string): ShortcutMap | null {
  try {
    return parseShortcuts(JSON.parse(readSmallFileNow(path, MAX_SHORTCUTS_BYTES).toString()));
  } catch (cause) {
    if (errorCode(cause) === 'ENOENT') return null;
    throw new Refusal(`Could not read keyboard shortcuts at ${path}: ${reasonOf(cause)}`, { cause });
  }
}

function layUnreadableAside(path: string): void {
  try {
    readExisting(path);
  } catch {
    layAside(path);
  }
}
