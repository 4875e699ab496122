/*
 * Asks for the name of a new folder in a box and settles its promise when that box closes. A
 * submitted name goes to `request`: a refusal is written into the open box, so that the user can
 * change the name and try again, and a different answer closes it. Typing clears the refusal and
 * decides whether Create can be pressed.
 */
import type { FileAnswer } from '../../../src/shared/drawn-files.ts';
import { create, onPress } from './elements.ts';
import type { LayerRoot } from './layer-root.ts';
import { focusedIn, openBox } from './modal.ts';

/** Stays open until the folder stands or the user gives up; null: gave up. */
export function askFolderName(
  root: LayerRoot,
  request: (name: string) => Promise<FileAnswer>,
): Promise<FileAnswer | null> {
  return new Promise((answer) => {
    const field = create('input', { id: 'folder-name', type: 'text', spellcheck: 'false', autocomplete: 'off' });
    const refusal = create('p', { class: 'status refused', role: 'alert' });
    const cancel = create('button', { class: 'button' }, 'Cancel');
    const add = create('button', { class: 'button primary', disabled: true }, 'Create');

    const finish = (result: FileAnswer | null) => {
      box.close();
      answer(result);
    };
    const submit = async () => {
      // Enter gets here even while Create is disabled, so a blank name is stopped once more.
      // Trimming serves this test alone: the name is sent with its spaces.
      if (field.value.trim() === '') return;
      const result = await request(field.value);
      if (result.kind === 'refused') refusal.textContent = result.sentence;
      else finish(result);
    };
    onPress(cancel, () => finish(null));
    onPress(add, () => void submit());

    const title = create('h2', {}, 'New folder');
    const label = create('label', { for: 'folder-name' }, 'Name');
    const box = openBox(
      root,
      { role: 'dialog', class: 'name-box' },
      { title, text: null },
      [
        title,
        create('div', { class: 'line' }, label, field),
        create('div', { class: 'buttons' }, refusal, cancel, add),
      ],
      {
        typed() {
          refusal.textContent = '';
          add.disabled = field.value.trim() === '';
        },
        keyDown(event) {
          // A held Enter repeats and would send the same name again. With the focus on Cancel,
          // Enter must not submit.
          if (event.key === 'Escape') finish(null);
          else if (event.key === 'Enter' && !event.repeat && focusedIn(root) === field) void submit();
        },
      },
    );
    field.focus();
  });
}
