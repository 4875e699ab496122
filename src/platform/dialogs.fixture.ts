import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { expect, vi } from 'vitest';
import { startTestDesktop, type TestDesktop } from './desktop.fixture.ts';

const built = (file: string) => readFileSync(join(import.meta.dirname, '../../build/pages', file));

/** The real runtime with its menus and dialogs, and pages of a test's own. */
export function startDrawingDesktop(pages: Readonly<Record<string, string>>): Promise<TestDesktop> {
  const drawing = { 'system.js': built('system.js'), 'system/index.html': built('system/index.html') };
  return startTestDesktop('1280x800', { ...pages, ...drawing });
}

/** Waits for it as a screen reader finds it, which also sees into the platform's layer: 'Cancel', 'View, menuitem'. */
export async function find(page: Page, name: string) {
  const [label = '', role] = name.split(', ');
  const found = await page.waitForSelector(`aria/${label}${role ? `[role="${role}"]` : ''}`, { timeout: 30_000 });
  if (!found) throw new Error(`The window shows no ${name}.`);
  return found;
}

/** Waits until a screen reader would read this text out. */
export function says(page: Page, text: string): Promise<void> {
  return vi.waitFor(
    async () => expect(JSON.stringify(await page.accessibility.snapshot({ interestingOnly: false }))).toContain(text),
    { timeout: 30_000 },
  );
}

export async function press(page: Page, ...keys: readonly string[]): Promise<void> {
  for (const key of keys) {
    const parts = key.split('+');
    const last = parts.pop() ?? '';
    for (const held of parts) await page.keyboard.down(held as 'Control');
    await page.keyboard.press(last as 'Enter');
    for (const held of parts.reverse()) await page.keyboard.up(held as 'Control');
  }
}
