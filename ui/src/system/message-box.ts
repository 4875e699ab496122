import type { DrawnMessageBox } from '../../../src/shared/drawn-message-box.ts';
import { create, icon, onPress } from './elements.ts';
import type { LayerRoot } from './layer-root.ts';
import { openBox } from './modal.ts';

/** Shows it and answers the index of the button that was pressed. */
export function showMessageBox(root: LayerRoot, message: DrawnMessageBox): Promise<number> {
  return new Promise((answer) => {
    const finish = (index: number) => {
      box.close();
      answer(index);
    };
    const buttons = message.buttons.map((label, index) => {
      const button = create('button', { class: index === message.default ? 'button primary' : 'button' }, label);
      onPress(button, () => finish(index));
      return button;
    });
    const main = buttons[message.default];
    const inOrder = [...buttons.filter((button) => button !== main), ...(main ? [main] : [])];
    const footer = create('footer', {}, ...inOrder);

    const box = openBox(
      root,
      {
        class: message.alone ? 'box message alone' : 'box message',
        role: 'alertdialog',
        'aria-labelledby': 'title',
        'aria-describedby': 'text',
      },
      [describe(message), footer],
      {
        typed() {},
        keyDown(event) {
          // A key that is still held down from before was not meant for this box.
          if (event.repeat) event.preventDefault();
          else if (event.key === 'Escape') finish(message.cancel);
          else if (event.key === 'ArrowLeft' || event.key === 'ArrowUp') step(-1);
          else if (event.key === 'ArrowRight' || event.key === 'ArrowDown') step(1);
          else if (event.key === 'Enter' && !inOrder.some((button) => button.matches(':focus'))) {
            event.preventDefault();
            finish(message.default);
          }
        },
      },
    );
    const step = (by: number) => {
      const at = inOrder.findIndex((button) => button.matches(':focus'));
      inOrder.at((at + by) % inOrder.length)?.focus();
    };
    // Many or long answers stand below each other.
    footer.classList.toggle('stacked', !standInOneRow(inOrder));
    main?.focus();
  });
}

/** How high a window of its own must be to hold all of it. */
export function measureMessageBox(root: LayerRoot, message: DrawnMessageBox): number {
  const buttons = message.buttons.map((label) => create('button', { class: 'button' }, label));
  const footer = create('footer', {}, ...buttons);
  const element = create('div', { class: 'box message measured' }, describe(message), footer);
  root.content.append(element);
  footer.classList.toggle('stacked', !standInOneRow(buttons));
  const { height } = element.getBoundingClientRect();
  element.remove();
  return height;
}

const standInOneRow = (buttons: readonly HTMLElement[]) =>
  buttons.every((button) => button.offsetTop === buttons[0]?.offsetTop);

function describe(message: DrawnMessageBox): HTMLElement {
  const text = create('div', { id: 'text' }, create('p', {}, message.message));
  if (message.detail) text.append(create('p', { class: 'detail' }, message.detail));
  const words = create('div', { class: 'words' }, create('h2', { id: 'title' }, message.title), text);
  if (message.picture) return create('section', {}, create('img', { src: message.picture, alt: '' }), words);
  if (message.kind === 'none') return create('section', {}, words);
  const sign = icon(message.kind === 'error' ? 'warning' : message.kind);
  sign.classList.add(message.kind);
  const section = create('section', {}, words);
  section.prepend(sign);
  return section;
}
