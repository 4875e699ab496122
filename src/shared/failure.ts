import { Refusal } from './refusal.ts';

/** The system's word for a failure, such as "ENOENT"; empty when it has none. */
export function errorCode(error: unknown): string {
  return error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : '';
}

const FULL = 'The disk is full. Make room on it, then try again.';
const DENIED = 'Access was denied. Check the permissions of the file and its folder, then try again.';
const PROTECTED = 'The file or its disk is write-protected. Remove the protection, then try again.';
const MISSING = 'The file or its folder can’t be found. Check that its drive is connected, then try again.';
const UNREADABLE = 'The drive could not be read or written. Check its connection, then try again.';
const IN_USE = 'Another program is using the file. Close that program, then try again.';
const DAMAGED = 'The file is damaged. Put a backup in its place, then try again.';
const CROWDED = 'Too many files are open. Close other programs, then try again.';
const UNOPENED = 'The database can’t be opened. Check its folder and the permissions, then try again.';

const SYSTEM_FAILURES: ReadonlyMap<string | number, string> = new Map<string | number, string>([
  ['ENOSPC', FULL],
  ['EDQUOT', FULL],
  ['EACCES', DENIED],
  ['EPERM', DENIED],
  ['EROFS', PROTECTED],
  ['ENOENT', MISSING],
  ['ENOTDIR', MISSING],
  ['EISDIR', 'A folder stands where the file should be. Move the folder away, then try again.'],
  ['EEXIST', 'Something else with this name is in the way. Move it away, then try again.'],
  ['EIO', UNREADABLE],
  ['ENXIO', UNREADABLE],
  ['ENODEV', UNREADABLE],
  ['EBUSY', IN_USE],
  ['EMFILE', CROWDED],
  ['ENFILE', CROWDED],
  // The database has numbers of its own.
  [5, IN_USE],
  [6, IN_USE],
  [8, PROTECTED],
  [10, UNREADABLE],
  [11, DAMAGED],
  [13, FULL],
  [14, UNOPENED],
  [26, DAMAGED],
]);

const NOT_THE_FILES_FAULT = new Set([FULL, DENIED, PROTECTED, UNREADABLE, IN_USE, CROWDED, UNOPENED]);

/** The computer couldn't do it this time. It says nothing about what a file holds. */
export function isSystemTrouble(error: unknown): boolean {
  return !(error instanceof Refusal) && NOT_THE_FILES_FAULT.has(adviceOn(error));
}

/** What the user reads of a failure: what to do, and with which file. Empty when only a developer could use the reason. */
export function sentenceOf(error: unknown): string {
  const advice = adviceOn(error);
  return advice && error instanceof Error && 'path' in error ? `${advice} File: ${error.path}` : advice;
}

/** The reason without the file, where something must be said in any case. */
export function reasonOf(error: unknown): string {
  return adviceOn(error) || (error instanceof Error ? error.message : String(error));
}

/** The failure with the file that it is about: the system often names none, or one that stood there for a moment. */
export function failureWith(path: string | null, error: unknown): unknown {
  return error instanceof Error && path !== null ? Object.assign(error, { path }) : error;
}

/** The same without the file. */
export function adviceOn(error: unknown): string {
  if (error instanceof Refusal) return error.message;
  if (!(error instanceof Error)) return '';
  if ('syscall' in error && String(error.syscall).startsWith('spawn')) {
    return 'A program that is needed can’t be started. Install it, then try again.';
  }
  // The database's numbers say more than anybody needs above their lowest byte.
  const code = 'errcode' in error ? Number(error.errcode) & 0xff : errorCode(error);
  return SYSTEM_FAILURES.get(code) ?? '';
}
