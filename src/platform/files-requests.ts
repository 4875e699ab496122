/*
 * Checks the requests that a dialog's window sends before the platform works with them. Each
 * parser takes an unknown value and returns a new object with just the expected fields, or throws
 * when one has the wrong type. Only types are checked: whether the dialog exists or the filter's
 * index fits is for the caller to settle.
 */
import type { FileChoice, FolderRequest, NewFolderRequest } from '../shared/drawn-files.ts';
import { isRecord } from '../shared/record.ts';

const isText = (value: unknown): value is string => typeof value === 'string';
const isTextOrNull = (value: unknown): value is string | null => value === null || isText(value);
const isNumber = (value: unknown): value is number => typeof value === 'number';

/**
 * It never returns, so it can stand wherever a parsed request is expected.
 */
function senseless(): never {
  throw new TypeError('A file dialog asked for something that makes no sense.');
}

export function parseFolderRequest(value: unknown): FolderRequest {
  if (!isRecord(value)) return senseless();
  const { dialog, folder, name, typed } = value;
  if (!isNumber(dialog) || !isText(folder) || !isTextOrNull(name) || !isTextOrNull(typed)) return senseless();
  return { dialog, folder, name, typed };
}

export function parseNewFolderRequest(value: unknown): NewFolderRequest {
  if (!isRecord(value)) return senseless();
  const { dialog, parent, name } = value;
  return isNumber(dialog) && isText(parent) && isText(name) ? { dialog, parent, name } : senseless();
}

export function parseFileChoice(value: unknown): FileChoice {
  if (!isRecord(value)) return senseless();
  const { dialog, folder, names, typed, filter, replace } = value;
  // The names may be an empty list, which is refused later with a sentence for the user.
  if (!isNumber(dialog) || !isText(folder) || !Array.isArray(names) || !names.every(isText)) return senseless();
  if (!isTextOrNull(typed) || !isNumber(filter) || typeof replace !== 'boolean') return senseless();
  return { dialog, folder, names, typed, filter, replace };
}
