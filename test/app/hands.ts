import { sep } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';

/** How somebody works with the host window. */
export interface Hands {
  chooseFromMenu(host: Page, menu: string, item: string): Promise<void>;
  press(host: Page, button: string): Promise<void>;
  goInto(host: Page, field: string): Promise<void>;
  choose(host: Page, field: string, option: string): Promise<void>;
  /** In the file dialog that opens, from the home folder on. */
  chooseFile(host: Page, path: string, button: string): Promise<void>;
}

/** Also in the menu and the file dialog, which the page can't look into. */
const place = (name: string, role: string) => `>>> ::-p-aria([name="${name}"][role="${role}"])`;
/** What is off for a moment would swallow a press. */
const pressable = (name: string, role: string) => `${place(name, role)}:not([aria-disabled="true"])`;

export async function find(host: Page, name: string, role: string): Promise<void> {
  await host.waitForSelector(place(name, role));
}

/** It may be drawn anew meanwhile. */
export async function click(host: Page, name: string, role: string, count = 1): Promise<void> {
  await host.locator(pressable(name, role)).click({ count });
}

/** By keys, for a singer whom the show doesn't know yet. */
export async function findAndQueue(host: Page, words: string, title: string, singer: string): Promise<void> {
  await click(host, 'Search library', 'searchbox', 3);
  await host.keyboard.type(words);
  await host.waitForSelector(`[aria-label=Songs] ::-p-text(${title})`);
  await host.keyboard.press('ArrowDown');
  await host.keyboard.press('Enter');
  await host.waitForSelector('dialog input:focus');
  await host.keyboard.type(singer);
  await host.keyboard.press('Enter');
  await host.waitForSelector(`[aria-label="Singer Rotation"] ::-p-text(${singer})`);
}

/** Sooner it takes no key: it may have come up while the host was typing. */
export const READING_MS = 800;

/** The warning that stands on the host window, which is read and put away. */
export async function readWarning(host: Page): Promise<string | undefined> {
  const button = await host.waitForSelector('>>> ::-p-aria([name="OK"][role="button"])');
  const message = await button?.evaluate((element) => element.closest('[role], dialog')?.textContent);
  await wait(READING_MS);
  await button?.press('Enter');
  return message ?? undefined;
}

export const mouse: Hands = {
  async chooseFromMenu(host, menu, item) {
    await click(host, menu, 'menuitem');
    await click(host, item, 'menuitem');
  },
  press: (host, button) => click(host, button, 'button'),
  goInto: (host, field) => click(host, field, 'textbox'),
  async choose(host, field, option) {
    await click(host, field, 'combobox');
    await click(host, option, 'option');
  },
  async chooseFile(host, path, button) {
    const [name = '', ...folders] = path.split(sep).reverse();
    for (const folder of folders.reverse()) await click(host, folder, 'option', 2);
    await click(host, name, 'option');
    await click(host, button, 'button');
  },
};

export const keyboard: Hands = {
  async chooseFromMenu(host, menu, item) {
    await find(host, menu, 'menuitem');
    await host.keyboard.press('F10');
    await goTo(host, menu, 'ArrowRight');
    await host.keyboard.press('Enter');
    await goTo(host, item, 'ArrowDown');
    await host.keyboard.press('Enter');
  },
  async press(host, button) {
    await host.waitForSelector(pressable(button, 'button'));
    await goTo(host, button, 'Tab');
    await host.keyboard.press('Enter');
  },
  goInto: (host, field) => goTo(host, field, 'Tab'),
  async choose(host, field, option) {
    await goTo(host, field, 'Tab');
    await host.keyboard.press('Space');
    await goTo(host, option, 'ArrowDown');
    await host.keyboard.press('Enter');
  },
  async chooseFile(host, path, button) {
    await find(host, button, 'button');
    await host.keyboard.type(`~/${path}`);
    await goTo(host, button, 'Tab');
    await host.keyboard.press('Enter');
  },
};

/** Presses the key until the focus is on what has this name. */
export async function goTo(host: Page, name: string, key: 'Tab' | 'ArrowDown' | 'ArrowRight'): Promise<void> {
  for (let steps = 0; !(await focusedName(host)).startsWith(name); steps += 1) {
    if (steps === 100) throw new Error(`The keyboard doesn't reach "${name}".`);
    await host.keyboard.press(key);
  }
}

async function focusedName(host: Page): Promise<string> {
  const name = await host.evaluate(() => {
    const focused = document.activeElement;
    const isField = focused instanceof HTMLInputElement || focused instanceof HTMLSelectElement;
    const label = isField ? focused.labels?.[0]?.textContent : focused?.textContent;
    return focused === document.body ? '' : focused?.ariaLabel || label;
  });
  if (name) return name;
  // In the menu or the file dialog.
  const nodes = [await host.accessibility.snapshot()];
  // The list grows while it is walked: whatever lies deeper comes later.
  for (const node of nodes) nodes.push(...(node?.children ?? []));
  return nodes.findLast((node) => node?.focused)?.name ?? '';
}
