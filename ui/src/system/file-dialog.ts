import type { DrawnFileDialog, FileAnswer, FileChoice, FolderRequest } from '../../../src/shared/drawn-files.ts';
import { connection } from './connection.ts';
import { create, icon, onPress } from './elements.ts';
import { createFileList, type FileList } from './file-list.ts';
import { askFolderName } from './file-new-folder.ts';
import { drawPlaces } from './file-places.ts';
import { emptySentence, type FileRow, rowsOf, sortFolder } from './file-rows.ts';
import { drawTrail } from './file-trail.ts';
import type { LayerRoot } from './layer-root.ts';
import { showMessageBox } from './message-box.ts';
import { focusedIn, openBox } from './modal.ts';

/** Longer than this, and the dialog says what it waits for. */
const noticedDelay = 200;

/** Completes when it closes. What was chosen is known to the main process already. */
export function showFileDialog(root: LayerRoot, dialog: DrawnFileDialog): Promise<void> {
  return new Promise((closed) => {
    const { task } = dialog;
    const saves = task === 'save-as';
    let view = sortFolder(dialog.view);
    let filter = 0;
    /** The field holds what the user typed, not the name of the selected row. */
    let isTyped = saves;
    /** Counts the questions to the main process: only the last one's answer is shown. */
    let lastQuestion = 0;

    const field = create('input', { id: 'name', type: 'text', spellcheck: 'false', autocomplete: 'off', dir: 'auto' });
    const status = create('p', { class: 'status', role: 'status' });
    const trail = create('nav', { class: 'trail', 'aria-label': 'Path' });
    const submit = create('button', { class: 'button primary' }, dialog.button);
    const cancel = create('button', { class: 'button' }, 'Cancel');

    const say = (text: string, kind: 'plain' | 'waiting' | 'refused') => {
      status.textContent = text;
      status.className = `status ${kind}`;
    };
    const ask = async (kind: string, question: unknown, waitingFor: string): Promise<void> => {
      const number = ++lastQuestion;
      const timer = setTimeout(() => say(waitingFor, 'waiting'), noticedDelay);
      const answer = (await connection.ask(kind, question).finally(() => clearTimeout(timer))) as FileAnswer;
      if (number !== lastQuestion) return;
      say('', 'plain');
      await take(answer);
    };
    const take = async (answer: FileAnswer): Promise<void> => {
      if (answer.kind === 'folder') enter(answer.view);
      else if (answer.kind === 'refused') say(answer.sentence, 'refused');
      else if (answer.kind === 'done') finish();
      else if (await mayReplace(root, answer.name)) await choose(true);
    };

    const go = (to: Omit<FolderRequest, 'dialog'>) => {
      const name = to.name ?? to.typed ?? to.folder;
      return ask('files:open-folder', { dialog: dialog.dialog, ...to }, `Opening “${name}”…`);
    };
    const goTo = (folder: string) => go({ folder, name: null, typed: null });
    const goUp = () => {
      const above = view.trail.at(-2);
      return above ? goTo(above.path) : null;
    };
    const choose = (replace: boolean): Promise<void> => {
      const names = list.chosen().map(({ name }) => name);
      const choice: FileChoice = {
        dialog: dialog.dialog,
        folder: view.path,
        names: task === 'choose-folder' && names.length === 0 ? [''] : names,
        typed: isTyped ? field.value : null,
        filter,
        replace,
      };
      return ask('files:choose', choice, 'Looking for it…');
    };

    const showRows = (selected: string) => {
      const kind = dialog.filters[filter] ?? null;
      list.show(rowsOf(view, task, kind), selected, emptySentence(view, task, kind));
    };
    const enter = (next: DrawnFileDialog['view']) => {
      // Coming up from a folder, that folder is selected.
      const left = next.trail.length < view.trail.length ? (view.trail[next.trail.length]?.name ?? '') : '';
      view = sortFolder(next);
      if (!saves) isTyped = false;
      say('', 'plain');
      drawWay();
      showRows(left);
    };
    const drawWay = () => {
      trail.replaceChildren(...drawTrail(view.trail, (path) => void goTo(path)));
      places.mark(view.path);
      up.disabled = view.trail.length < 2;
    };

    const selectionChanged = () => {
      const chosen = list.chosen();
      const [first] = chosen;
      if (saves) {
        if (first && !first.isFolder) field.value = first.name;
      } else if (task === 'choose-folder') {
        field.value = first ? below(view.path, first.name) : view.path;
      } else field.value = chosen.length === 1 ? (first?.name ?? '') : '';
      if (!saves) isTyped = false;
      field.placeholder = chosen.length > 1 ? `${chosen.length} files` : '';
      say('', 'plain');
      updateSubmit();
    };
    const updateSubmit = () => {
      submit.disabled = task !== 'choose-folder' && field.value.trim() === '' && list.chosen().length === 0;
    };
    const openRow = (row: FileRow) =>
      row.isFolder ? go({ folder: view.path, name: row.name, typed: null }) : choose(false);

    const list: FileList = createFileList(task === 'open-files', selectionChanged, (row) => void openRow(row));
    const places = drawPlaces(dialog.places, (path) => void goTo(path));
    const up = create(
      'button',
      { class: 'button bare', title: 'Up one folder', 'aria-label': 'Up one folder' },
      icon('up'),
    );
    onPress(up, () => void goUp());

    const tools = create('div', { class: 'way' }, up, trail);
    if (saves || task === 'choose-folder') {
      const add = create(
        'button',
        { class: 'button bare', title: 'New folder', 'aria-label': 'New folder' },
        icon('newFolder'),
      );
      onPress(add, () => {
        const request = (name: string) =>
          connection.ask('files:new-folder', { dialog: dialog.dialog, parent: view.path, name }) as Promise<FileAnswer>;
        void askFolderName(root, request).then((answer) => answer && take(answer));
      });
      tools.append(add);
    }

    const label = create('label', { for: 'name' }, task === 'choose-folder' ? 'Folder' : 'Name');
    const line = create('div', { class: 'line' }, label, field);
    if (dialog.filters.length > 1) line.append(drawFilters(dialog, changeFilter));
    function changeFilter(index: number): void {
      filter = index;
      showRows('');
    }
    onPress(submit, () => void choose(false));
    onPress(cancel, () => finish());

    const box = openBox(
      root,
      { class: 'box files-box', role: 'dialog', 'aria-labelledby': 'title' },
      [
        create('h2', { id: 'title' }, dialog.title),
        places.element,
        create('section', {}, tools, list.element),
        line,
        create('footer', {}, status, cancel, submit),
      ],
      {
        typed() {
          isTyped = true;
          if (!saves) list.clear();
          say('', 'plain');
          updateSubmit();
        },
        keyDown(event) {
          const focused = focusedIn(root);
          const inList = focused === list.element;
          if (event.key === 'Escape') finish();
          else if ((event.altKey && event.key === 'ArrowUp') || (inList && event.key === 'Backspace')) void goUp();
          else if (inList && event.key === 'Enter' && !event.repeat) pressEnterInList();
          else if (inList && (event.key === '/' || event.key === '~')) beginTyping();
          else if (inList) list.keyDown(event);
          else if (focused === field && event.key === 'Enter' && !event.repeat) pressEnterInField();
          else if (focused === field && event.key === 'ArrowDown') list.element.focus();
          else places.keyDown(event);
        },
      },
    );
    const pressEnterInList = () => {
      const [first, ...others] = list.chosen();
      if (first && others.length === 0) void openRow(first);
      else void choose(false);
    };
    const pressEnterInField = () => {
      // A typed folder is looked into first; the next Enter takes it.
      if (task === 'choose-folder' && isTyped) void go({ folder: view.path, name: null, typed: field.value });
      else if (!submit.disabled) void choose(false);
    };
    const beginTyping = () => {
      field.value = '';
      field.focus();
    };
    const finish = () => {
      lastQuestion++;
      box.close();
      closed();
    };

    drawWay();
    showRows(dialog.name);
    if (saves) {
      field.value = dialog.name;
      updateSubmit();
      field.focus();
      field.setSelectionRange(0, stemLength(dialog.name));
    } else list.element.focus();
  });
}

/** Only for the user to read: the main process makes its own paths. */
function below(path: string, name: string): string {
  const separator = path.includes('\\') ? '\\' : '/';
  return path.endsWith(separator) ? path + name : path + separator + name;
}

/** The part of a proposed name that the user will want to change: all before its endings. */
function stemLength(name: string): number {
  return /^.+?(?=(\.[a-z]{2,5})+$)/i.exec(name)?.[0].length ?? name.length;
}

function drawFilters(dialog: DrawnFileDialog, changed: (index: number) => void): HTMLElement {
  const options = dialog.filters.map(({ name }, index) => create('option', { value: index }, name));
  const select = create('select', { 'aria-label': 'Kind of files' }, ...options);
  select.addEventListener('change', () => changed(select.selectedIndex));
  return create('span', { class: 'choice' }, select);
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
