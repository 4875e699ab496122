import type { DrawnMessageBox } from '../../../src/shared/drawn-message-box.ts';
import { create, icon, onPress } from './elements.ts';
import type { LayerRoot } from './layer-root.ts';
import { type BoxWords, openBox } from './modal.ts';

/** Who types on has not read what came up meanwhile. */
const REST_MS = 700;
/** Of all boxes: the key that answers one must not take away the one below. */
let lastKey = new Event('none');

/** Shows it and answers the index of the button that was pressed. */
export function showMessageBox(root: LayerRoot, message: DrawnMessageBox): Promise<number> {
  return new Promise((answer) => {
    const finish = (index: number) => {
      box.close();
      answer(index);
    };
    const { content, words, buttons } = drawMessage(message, finish);
    const step = (by: number) => {
      const at = standing.findIndex((button) => button.matches(':focus'));
      standing.at((at + by) % standing.length)?.focus();
    };
    lastKey = new Event('open');
    /** Where there is nothing to choose, the next key of a word would take the warning away. */
    const isTyping = (event: KeyboardEvent) => {
      const hasRested = event.timeStamp - lastKey.timeStamp >= REST_MS;
      lastKey = event;
      return buttons.length === 1 && !hasRested;
    };
    const kind = { role: 'alertdialog', class: message.alone ? 'message alone' : 'message' } as const;
    const box = openBox(root, kind, words, content, {
      typed() {},
      keyDown(event) {
        // A key that is still held down from before was not meant for this box.
        if (isTyping(event) || event.repeat) event.preventDefault();
        else if (event.key === 'Escape') finish(message.cancel);
        else if (event.key === 'ArrowLeft' || event.key === 'ArrowUp') step(-1);
        else if (event.key === 'ArrowRight' || event.key === 'ArrowDown') step(1);
        else if (event.key === 'Enter' && !buttons.some((button) => button.matches(':focus'))) finish(message.default);
      },
    });
    if (message.alone) document.title = message.title;
    const standing = arrange(buttons, message.default);
    buttons[message.default]?.focus();
  });
}

/** The height that a window of its own needs to hold all of it. */
export function measureMessageBox(root: LayerRoot, message: DrawnMessageBox): number {
  const { content, buttons } = drawMessage(message, () => {});
  const element = create('div', { class: 'box message measured' }, ...content);
  root.content.append(element);
  arrange(buttons, message.default);
  const { height } = element.getBoundingClientRect();
  element.remove();
  return Math.ceil(height);
}

interface MessageParts {
  readonly content: readonly HTMLElement[];
  readonly words: BoxWords;
  readonly buttons: readonly HTMLButtonElement[];
}

function drawMessage(message: DrawnMessageBox, press: (index: number) => void): MessageParts {
  const title = create('h2', {}, message.title);
  const text = create('div', {}, create('p', {}, message.message));
  if (message.detail) text.append(create('p', { class: 'detail' }, message.detail));
  const body = create('div', { class: 'body' }, create('div', { class: 'words' }, title, text));
  const sign = drawSign(message);
  if (sign) body.prepend(sign);

  const buttons = message.buttons.map((label, index) => {
    const button = create('button', { class: index === message.default ? 'button primary' : 'button' }, label);
    onPress(button, () => press(index));
    return button;
  });
  const footer = create('div', { class: 'buttons' }, ...buttons);
  return { content: [body, footer], words: { title, text }, buttons };
}

function drawSign({ kind, picture }: DrawnMessageBox): Element | null {
  if (picture) return create('img', { src: picture, alt: '' });
  if (kind === 'none') return null;
  const sign = icon(kind === 'error' ? 'warning' : kind);
  sign.classList.add(kind);
  return sign;
}

/**
 * Yes and no stand in one row, with the main button last. Several answers keep the order of the question, below each
 * other when they are too long for a row. Returns them as they stand.
 */
function arrange(buttons: readonly HTMLElement[], main: number): readonly HTMLElement[] {
  const [first] = buttons;
  const inOneRow = buttons.every((button) => button.offsetTop === first?.offsetTop);
  first?.parentElement?.classList.toggle('stacked', !inOneRow);
  const last = buttons[main];
  if (!inOneRow || !last || buttons.length > 2) return buttons;
  last.parentElement?.append(last);
  return [...buttons.filter((button) => button !== last), last];
}
