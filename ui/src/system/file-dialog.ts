/*
 * Runs one open, save or choose-folder dialog from drawing to closing. What the user does becomes
 * a question to the main process, and the answer comes back through take, which enters a folder,
 * shows a refusal, asks about replacing a file or finishes. The handlers share the open folder,
 * the filter, and whether the field was typed in. Selecting a row rewrites the field and typing
 * clears the selection, so that, except when saving, only one of the two counts.
 */
import type { DrawnFileDialog, FileAnswer, FolderView } from '../../../src/shared/drawn-files.ts';
import { onPress } from './elements.ts';
import { arrangeParts, drawParts } from './file-dialog-parts.ts';
import { createFileList } from './file-list.ts';
import { askFolderName } from './file-new-folder.ts';
import { drawPlaces } from './file-places.ts';
import { createFileQuestions } from './file-questions.ts';
import { emptySentence, type FileRow, rowsOf, sortFolder } from './file-rows.ts';
import { drawTrail } from './file-trail.ts';
import type { LayerRoot } from './layer-root.ts';
import { showMessageBox } from './message-box.ts';
import { focusedIn, openBox } from './modal.ts';

/** Completes when it closes. What was chosen is known to the main process already. */
export function showFileDialog(root: LayerRoot, dialog: DrawnFileDialog): Promise<void> {
  const { task } = dialog;
  const saves = task === 'save-as';
  const picksFolder = task === 'choose-folder';
  const parts = drawParts(dialog);
  const { field, status, submit } = parts;
  const closed = Promise.withResolvers<void>();

  let view = sortFolder(dialog.view);
  let filter = 0;
  /** The field holds what the user typed, and not the name of the selected row. */
  let isTyped = saves;
  /** The user has come to this folder by mouse, which draws no frame around a row: he means the folder itself. */
  let isMeant = false;

  const say = (text: string, kind: 'plain' | 'waiting' | 'refused') => {
    status.textContent = text;
    status.className = `status ${kind}`;
  };
  // The last kind of answer is about a file that exists already: if the user agrees, the same
  // choice is sent again with replace set, and if not, the dialog stays open.
  const take = async (answer: FileAnswer) => {
    say('', 'plain');
    if (answer.kind === 'folder') enter(answer.view);
    else if (answer.kind === 'refused') say(answer.sentence, 'refused');
    else if (answer.kind === 'done') finish();
    else if (await mayReplace(root, answer.name)) await choose(true);
  };
  const questions = createFileQuestions(dialog.dialog, (reason) => say(reason, 'waiting'), take);

  const go = (folder: string) => questions.openFolder({ folder, name: null, typed: null });
  const goUp = () => {
    const above = view.trail.at(-2);
    if (above) void go(above.path);
  };
  const openRow = ({ name, isFolder }: FileRow) => {
    if (isFolder) void questions.openFolder({ folder: view.path, name, typed: null });
    else void choose(false);
  };
  // With no row selected, a folder dialog sends one empty name, which stands for the open folder.
  // A null for typed tells that the field only repeats the selection.
  const choose = (replace: boolean): Promise<void> => {
    const chosen = list.chosen().map(({ name }) => name);
    const names = picksFolder && chosen.length === 0 ? [''] : chosen;
    return questions.choose({ folder: view.path, names, typed: isTyped ? field.value : null, filter, replace });
  };

  // A folder dialog can be submitted at any time, since the open folder itself is a possible
  // answer.
  const updateSubmit = () => {
    submit.disabled = !picksFolder && field.value.trim() === '' && list.chosen().length === 0;
  };
  const selectionChanged = () => {
    const chosen = list.chosen();
    const [first] = chosen;
    if (saves) {
      // A folder's name is not copied, so the user can go into it and still save under the name
      // already in the field.
      if (first && !first.isFolder) field.value = first.name;
    } else {
      isTyped = false;
      // Three selected files show “3 files” as a placeholder, while the value stays empty: it can
      // name only one.
      field.placeholder = chosen.length > 1 ? `${chosen.length} files` : '';
      if (picksFolder) field.value = first ? below(view.path, first.name) : view.path;
      else field.value = first && chosen.length === 1 ? first.name : '';
    }
    say('', 'plain');
    updateSubmit();
  };
  // The list calls selectionChanged after each show too, so entering a folder renews the field and
  // the button without further calls here.
  const list = createFileList(task === 'open-files', selectionChanged, openRow);
  const places = drawPlaces(dialog.places, (path) => void go(path));

  const showRows = (selected: string) => {
    const kind = dialog.filters[filter] ?? null;
    list.show(rowsOf(view, task, kind), selected, emptySentence(view, task, kind));
    parts.trail.replaceChildren(...drawTrail(view.trail, (path) => void go(path)));
    parts.up.disabled = view.trail.length < 2;
    places.mark(view.path);
  };
  const noteFrame = () => {
    isMeant = picksFolder && list.element.matches(':focus:not(:focus-visible)');
  };
  list.element.addEventListener('focus', noteFrame);
  const enter = (next: FolderView) => {
    const depth = next.trail.length;
    // Going up selects the folder one came from. With the trail Home, Music, Live and a next trail
    // of Home, Music, depth is 2: view.trail[1] is Music, so cameFrom is Live from view.trail[2].
    // The same folder shown again has nothing at that place, and no row is selected.
    const liesAbove = view.trail[depth - 1]?.path === next.path;
    // The focus and isTyped have to be read before showRows, which can reset isTyped through
    // selectionChanged and replaces the steps of the trail, perhaps the focused one.
    const focused = focusedIn(root);
    // Whoever has typed a folder or gone to a place wants that one, and none in it.
    const isAskedFor = isTyped || (picksFolder && places.element.contains(focused));
    const cameFrom = liesAbove && (saves || !isAskedFor) ? view.trail[depth]?.name : undefined;
    view = sortFolder(next);
    showRows(cameFrom ?? '');
    if (focused !== field) list.element.focus();
    // Focusing a list that has the focus already sends no event, so the frame is looked at once
    // more here.
    noteFrame();
  };

  // A single selected row is opened. Without a selection, Enter goes into the framed folder,
  // except when saving or when the open folder itself is meant. Several selected files are
  // submitted together.
  const pressEnterInList = () => {
    const [first, ...others] = list.chosen();
    const current = list.current();
    if (first && others.length === 0) openRow(first);
    else if (!first && current?.isFolder && !saves && !isMeant) openRow(current);
    else if (!submit.disabled) void choose(false);
  };
  const pressEnterInField = () => {
    // A typed folder is looked into first; the next Enter takes it.
    if (picksFolder && isTyped) void questions.openFolder({ folder: view.path, name: null, typed: field.value });
    else if (!submit.disabled) void choose(false);
  };

  const content = arrangeParts(parts, places.element, list.element);
  const words = { title: parts.title, text: null };
  const box = openBox(root, { role: 'dialog', class: 'files-box' }, words, content, {
    typed() {
      isTyped = true;
      // clear doesn't report back, so selectionChanged can't overwrite what is being typed.
      if (!saves) list.clear();
      say('', 'plain');
      updateSubmit();
    },
    keyDown(event) {
      const focused = focusedIn(root);
      const { key, altKey, repeat } = event;
      if (key === 'Escape') finish();
      else if (altKey && key === 'ArrowUp') goUp();
      else if (focused === field) {
        if (key === 'Enter' && !repeat) pressEnterInField();
        else if (key === 'ArrowDown') list.element.focus();
      } else if (focused === list.element) {
        // Any other key may show the frame.
        if (key !== 'Enter') noteFrame();
        // A key held down counts once; otherwise Enter would go on into folder after folder.
        if (key === 'Enter' && !repeat) pressEnterInList();
        else if (key === 'Backspace') goUp();
        else if (key === '/' || key === '~') beginPath();
        else list.keyDown(event);
      } else places.keyDown(event);
    },
  });
  /** The pressed key then goes into the field. */
  const beginPath = () => {
    field.value = '';
    field.focus();
  };
  const finish = () => {
    questions.end();
    box.close();
    closed.resolve();
  };

  onPress(parts.up, goUp);
  onPress(parts.cancel, finish);
  onPress(submit, () => void choose(false));
  if (parts.newFolder) {
    onPress(parts.newFolder, async () => {
      const answer = await askFolderName(root, (name) => questions.createFolder({ parent: view.path, name }));
      if (answer) await take(answer);
    });
  }
  parts.filters?.addEventListener('change', () => {
    filter = parts.filters?.selectedIndex ?? 0;
    showRows('');
  });

  showRows(dialog.name);
  if (saves) {
    field.value = dialog.name;
    updateSubmit();
    field.focus();
    field.setSelectionRange(0, stemLength(dialog.name));
  } else list.element.focus();
  return closed.promise;
}

/** The part of a proposed name that the user will want to change: all before its endings. */
function stemLength(name: string): number {
  // An ending is a dot with two to five letters, and several may follow each other:
  // “concert.tar.gz” gives 7, the length of “concert”. Without such an ending the whole name is
  // selected.
  return /^.+?(?=(\.[a-z]{2,5})+$)/i.exec(name)?.[0].length ?? name.length;
}

/** Only for the user to read: the main process makes its own paths. */
function below(path: string, name: string): string {
  const separator = path.includes('\\') ? '\\' : '/';
  // “C:\” ends with its separator already and takes “Music” as it is, while “/home” gets one put
  // between.
  return path.endsWith(separator) ? path + name : path + separator + name;
}

async function mayReplace(root: LayerRoot, name: string): Promise<boolean> {
  const answer = await showMessageBox(root, {
    kind: 'warning',
    picture: null,
    title: `Replace “${name}”?`,
    message: 'A file with this name exists already. What it holds now would be lost.',
    detail: '',
    buttons: ['Replace', 'Cancel'],
    default: 1,
    cancel: 1,
    alone: false,
  });
  return answer === 0;
}
