/*
 * Builds the elements of the file dialog and puts them in order, without giving them any
 * behaviour. drawParts makes them from the dialog's description; the caller keeps them to fill and
 * to listen to. arrangeParts then sets them around the places and the list, which are made
 * elsewhere.
 */
import type { DrawnFileDialog } from '../../../src/shared/drawn-files.ts';
import { create, icon } from './elements.ts';
import type { IconName } from './icons.ts';

export interface FileDialogParts {
  readonly title: HTMLElement;
  readonly up: HTMLButtonElement;
  readonly trail: HTMLElement;
  /** Null where there is nothing to put into a new folder. */
  readonly newFolder: HTMLButtonElement | null;
  readonly label: HTMLElement;
  readonly field: HTMLInputElement;
  /** Null: there is nothing to choose from. */
  readonly filters: HTMLSelectElement | null;
  readonly status: HTMLElement;
  readonly cancel: HTMLButtonElement;
  readonly submit: HTMLButtonElement;
}

function tool(name: string, sign: IconName): HTMLButtonElement {
  return create('button', { class: 'button bare', title: name, 'aria-label': name }, icon(sign));
}

function drawFilters({ filters }: DrawnFileDialog): HTMLSelectElement | null {
  // A single kind leaves nothing to choose, so no select is drawn and the caller stays with its
  // first filter.
  if (filters.length < 2) return null;
  // The options must keep the order of the filters, because the dialog looks a filter up by the
  // selected index.
  const options = filters.map(({ name }, index) => create('option', { value: index }, name));
  return create('select', { 'aria-label': 'Kind of files' }, ...options);
}

export function drawParts(dialog: DrawnFileDialog): FileDialogParts {
  const { task, title, button } = dialog;
  return {
    title: create('h2', {}, title),
    up: tool('Up one folder', 'up'),
    trail: create('nav', { class: 'trail', 'aria-label': 'Path' }),
    newFolder: task === 'save-as' || task === 'choose-folder' ? tool('New folder', 'newFolder') : null,
    label: create('label', { for: 'file-name' }, task === 'choose-folder' ? 'Folder' : 'Name'),
    field: create('input', { id: 'file-name', type: 'text', spellcheck: 'false', autocomplete: 'off', dir: 'auto' }),
    filters: drawFilters(dialog),
    status: create('p', { class: 'status', role: 'status' }),
    cancel: create('button', { class: 'button' }, 'Cancel'),
    submit: create('button', { class: 'button primary' }, button),
  };
}

/**
 * The order here is that of the document, which Tab follows by default. Parts that are null become
 * empty arrays first, since append would write a null out as text.
 */
export function arrangeParts(parts: FileDialogParts, places: HTMLElement, list: HTMLElement): readonly HTMLElement[] {
  const { title, up, trail, newFolder, label, field, filters, status, cancel, submit } = parts;
  const way = create('div', { class: 'way' }, up, trail, ...(newFolder ? [newFolder] : []));
  const kinds = filters ? [create('span', { class: 'choice' }, filters)] : [];
  return [
    title,
    places,
    create('div', { class: 'folder' }, way, list),
    create('div', { class: 'line' }, label, field, ...kinds),
    create('div', { class: 'buttons' }, status, cancel, submit),
  ];
}
