import { DEFAULT_SHORTCUTS, type ShortcutMap } from '../../domain/settings/shortcuts.ts';
import { reasonOf } from '../../shared/failure.ts';
import { readShortcuts, writeShortcuts } from './shortcuts-file.ts';

/** The keys of this run and their file. */
export interface KeyboardShortcuts {
  readonly current: ShortcutMap;
  readonly path: string;
  /** Why the file couldn't be read, for the host who edits it by hand; empty: it could. */
  readonly error: string;
  write(next: unknown): void;
}

export function openKeyboardShortcuts(path: string): KeyboardShortcuts {
  let current = DEFAULT_SHORTCUTS;
  let error = '';
  try {
    current = readShortcuts(path);
  } catch (failure) {
    error = reasonOf(failure);
  }
  return {
    get current() {
      return current;
    },
    path,
    get error() {
      return error;
    },
    write(next) {
      current = writeShortcuts(path, next);
      error = '';
    },
  };
}
