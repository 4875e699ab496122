/*
 * Runs the file dialogs of the platform: it opens one in a window, answers the requests that the
 * window sends meanwhile, and returns the chosen paths. Each open dialog has a number and a record
 * in a shared map; the handlers find the record by that number, and a successful choice is written
 * into it. When the dialog has ended, the waiting call reads the choice from there and remembers
 * its folder for the next question.
 */
import { mkdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import type { DrawnFileDialog, FileAnswer, FileTask } from '../shared/drawn-files.ts';
import { errorCode } from '../shared/failure.ts';
import { Refusal } from '../shared/refusal.ts';
import type { FileDialogs, FileFilter, FileQuestion } from './dialogs.ts';
import type { WindowDialogs } from './dialogs-asking.ts';
import { decide, typedPath } from './files-choice.ts';
import { nameOf, readFolder, refusalFor } from './files-folder.ts';
import { findPlaces } from './files-places.ts';
import { parseFileChoice, parseFolderRequest, parseNewFolderRequest } from './files-requests.ts';
import type { AppWindow } from './platform.ts';
import type { SystemLayer } from './system-layer.ts';

/** A dialog that is open. Its window names files; only this side makes paths of them and lets them count. */
interface OpenDialog {
  readonly window: AppWindow;
  readonly task: FileTask;
  readonly filters: readonly FileFilter[];
  readonly mayReplace: boolean;
  /**
   * Stays null until a choice is accepted, which is also what the caller gets when the user gives
   * up.
   */
  chosen: readonly string[] | null;
}

export function createFileDialogs(layer: SystemLayer, dialogs: WindowDialogs): FileDialogs {
  const home = homedir();
  const open = new Map<number, OpenDialog>();
  let lastDialog = 0;
  // Shared by all dialogs made here, whichever window asks; it begins as home and changes only
  // after a choice.
  let lastFolder = home;

  const dialogOf = (window: AppWindow, dialog: number): OpenDialog => {
    const found = open.get(dialog);
    // A number that is unknown or already closed fails here too, because nothing found is no
    // window either.
    if (found?.window !== window) throw new Error('The window asks for a file dialog that it does not show.');
    return found;
  };

  layer.handle('files:open-folder', (window, value) => {
    const { dialog, folder, name, typed } = parseFolderRequest(value);
    dialogOf(window, dialog);
    // Without typed text the name is a row in the folder; without a name as well, the folder
    // itself is shown.
    return answerWith(() => showFolder(typed === null ? join(folder, name ?? '') : typedPath(folder, typed, home)));
  });
  layer.handle('files:new-folder', (window, value) => {
    const { dialog, parent, name } = parseNewFolderRequest(value);
    dialogOf(window, dialog);
    return answerWith(() => createFolder(parent, name));
  });
  layer.handle('files:choose', (window, value) => {
    const { dialog, folder, names, typed, filter, replace } = parseFileChoice(value);
    // The task and the filters come from the record made when the dialog opened, not from the
    // request, which only gives the index of a filter.
    const asked = dialogOf(window, dialog);
    return answerWith(async () => {
      const paths = typed === null ? names.map((name) => join(folder, name)) : [typedPath(folder, typed, home)];
      // Replacing is allowed either by the question from the start or by this one request, after
      // the user has agreed. An index without a filter becomes null, and then no ending is added.
      const decision = await decide({
        task: asked.task,
        paths,
        filter: asked.filters[filter] ?? null,
        mayReplace: asked.mayReplace || replace,
      });
      if (decision.kind === 'enter') return showFolder(decision.path);
      if (decision.kind === 'exists') return { kind: 'exists', name: nameOf(decision.path) };
      // The window learns only that it is done; the paths wait in the record for the call that
      // opened the dialog.
      asked.chosen = decision.paths;
      return { kind: 'done' };
    });
  });

  const ask = async (window: AppWindow, task: FileTask, question: FileQuestion, mayReplace: boolean) => {
    const { title, button, filters } = question;
    const start = await findStart(question.startAt, lastFolder, home);
    const dialog = ++lastDialog;
    const asked: OpenDialog = { window, task, filters, mayReplace, chosen: null };
    // The record must be there before the dialog is drawn, as its first request would otherwise be
    // refused.
    open.set(dialog, asked);
    try {
      const places = await findPlaces(home);
      const drawn: DrawnFileDialog = { dialog, task, title, button, filters, places, ...start };
      await dialogs.ask(window, 'files', drawn);
    } finally {
      // Runs also when the places or the dialog fail, so that no later request can use this
      // number.
      open.delete(dialog);
    }
    const [first] = asked.chosen ?? [];
    // A chosen folder is remembered itself, a file by the folder around it: "/songs/Fog.mp4"
    // leaves "/songs".
    if (first !== undefined) lastFolder = task === 'choose-folder' ? first : dirname(first);
    return asked.chosen;
  };
  const askForOne = async (...question: Parameters<typeof ask>) => (await ask(...question))?.[0] ?? null;

  return {
    openFile: (parent, question) => askForOne(parent, 'open-file', question, false),
    openFiles: (parent, question) => ask(parent, 'open-files', question, false),
    chooseFolder: (parent, question) => askForOne(parent, 'choose-folder', { ...question, filters: [] }, false),
    saveAs: (parent, question) => askForOne(parent, 'save-as', question, !question.askBeforeOverwrite),
  };
}

async function showFolder(path: string): Promise<FileAnswer> {
  return { kind: 'folder', view: await readFolder(path) };
}

async function createFolder(parent: string, name: string): Promise<FileAnswer> {
  const path = resolve(parent, name.trim());
  // Slashes and ".." are caught by where the path ends up: "a/b" in "/songs" has the parent
  // "/songs/a", and ".." leads out of "/songs".
  if (name.trim() === '' || dirname(path) !== parent) throw new Refusal('Enter a name without slashes.');
  try {
    await mkdir(path);
  } catch (error) {
    const code = errorCode(error);
    if (code === 'EEXIST') throw new Refusal(`“${nameOf(path)}” exists already.`);
    // These get a sentence of their own that names the parent, where the permission is lacking,
    // and not the new folder.
    if (code === 'EACCES' || code === 'EPERM' || code === 'EROFS') {
      throw new Refusal(`You have no permission to create a folder in “${nameOf(parent)}”.`);
    }
    throw refusalFor(error, path);
  }
  return showFolder(path);
}

/**
 * Turns a refusal into an answer that the dialog can show while it stays open. Any other error
 * goes on to the caller.
 */
async function answerWith(work: () => Promise<FileAnswer>): Promise<FileAnswer> {
  try {
    return await work();
  } catch (error) {
    if (error instanceof Refusal) return { kind: 'refused', sentence: error.message };
    throw error;
  }
}

/** The first folder and the name in it: where the question wants to begin, else the nearest that can be read. */
async function findStart(
  startAt: string | null,
  lastFolder: string,
  home: string,
): Promise<Pick<DrawnFileDialog, 'view' | 'name'>> {
  // Null adds nothing, which leaves the last folder; a relative path is taken from there.
  const wanted = resolve(lastFolder, startAt ?? '');
  const isFolder = await stat(wanted).then(
    (status) => status.isDirectory(),
    () => false,
  );
  // What is no folder, or doesn't exist, counts as a file name: "/songs/New.mp4" shows "/songs"
  // with "New.mp4" filled in.
  const name = isFolder ? '' : basename(wanted);
  for (const folder of [isFolder ? wanted : dirname(wanted), home]) {
    try {
      return { view: await readFolder(folder), name };
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
    }
  }
  // Reached when neither the wanted folder nor home can be read. A refusal of the root is not
  // caught here.
  return { view: await readFolder(resolve('/')), name };
}
