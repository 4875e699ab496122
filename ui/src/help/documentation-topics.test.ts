/*
 * Holds the documentation against the application: names printed in bold must exist, and links
 * must lead to a heading. The menu and the sections of the preferences are built once while the
 * module loads, and the sources are read as text. A bold name that stands alone is searched in
 * those texts, while a path with arrows is followed through the menu, or through the preferences
 * if it begins with that word.
 */
import { afterAll, expect, test } from 'vitest';
import type { Deployment } from '../../../src/main/deployment.ts';
import { createApplicationMenu } from '../../../src/main/menu/application-menu.ts';
import { runningTrial } from '../../../src/main/running.fixture.ts';
import type { MenuItem } from '../../../src/platform/menus.ts';
import type { Desktop } from '../../../src/platform/platform.ts';
import { preferenceSections } from '../renderer/preferences/preference-sections.ts';
import { DOCUMENTATION_TOPICS } from './documentation-topics.ts';

const trial = runningTrial();
afterAll(trial.close);

/** The menu and the preferences as the application has them today: what isn't there yet has no place in either. */
const menu: MenuItem[] = [];
trial.parts.deployment = { relayOrigin: 'https://rooms.example' } as Partial<Deployment> as Deployment;
trial.services.internetRoom.open();
trial.parts.desktop = { setMenu: (items) => void menu.push(...items) } as Partial<Desktop> as Desktop;
// The deployment, the opened room and the desktop have to be set before this, and `menu` gets its
// items only through that desktop's `setMenu`.
createApplicationMenu(trial.running, trial.services, 'https://releases.example/melvane/', () => {}).refresh();
const sections = preferenceSections('https://rooms.example');

const withoutEntities = (html: string) => html.replaceAll('&amp;', '&');
/**
 * Tests, benchmarks and fixtures are left out, or a name that only a test mentions would count as
 * existing.
 */
const sources = Object.values(
  import.meta.glob<string>(
    [
      '../renderer/**/*.{ts,tsx}',
      '../remote/singer/**/*.{ts,tsx}',
      '../../../src/{domain,main}/**/*.ts',
      '!**/*.{test,bench,fixture}.{ts,tsx}',
    ],
    { query: '?raw', import: 'default', eager: true },
  ),
).map(withoutEntities);
/** Something in the windows is called so: a text of its own, or the beginning of one that goes on with a number. */
function isWritten(name: string): boolean {
  // With the flag `m` a name may also fill a line of its own, as text in markup does. "Skip" is
  // found in 'Skip', in >Skip< and before " (${count})", but not in "Skip song".
  const text = new RegExp(`(['"\`>]|^\\s*)${RegExp.escape(name)}(['"\`<{]| \\(?[$\{]|\\s*$)`, 'm');
  return sources.some((source) => text.test(source));
}

/**
 * Goes down one level for each part of the path. A path may also end at an item that has items of
 * its own.
 */
function isInMenu([name, ...rest]: readonly string[], items: readonly MenuItem[]): boolean {
  const item = items.find((one) => 'label' in one && one.label === name);
  if (!item) return false;
  return rest.length === 0 || ('items' in item && isInMenu(rest, item.items));
}

function isPreference([section, ...rest]: readonly string[]): boolean {
  const found = sections.find(({ title }) => title === section);
  // After the section may come a topic and then one control. In "Preferences → A → B → C", C is
  // the control if B is a topic of A. Otherwise B and C would be two controls, and the path fails.
  const [first = '', ...others] = rest;
  const controls = found?.topics.some(({ title }) => title === first) ? others : rest;
  return found !== undefined && controls.length <= 1 && controls.every(isWritten);
}

function exists(path: readonly string[]): boolean {
  const [first, ...rest] = path;
  if (rest.length === 0) return isWritten(path[0] ?? '');
  return first === 'Preferences' ? isPreference(rest) : isInMenu(path, menu);
}

test.each(DOCUMENTATION_TOPICS)('$title names only what is there', ({ html }) => {
  const names = [...html.matchAll(/<strong>[^<]+<\/strong>(?: → <strong>[^<]+<\/strong>)*/g)].map(([path]) =>
    withoutEntities(path.replace(/<[^>]+>/g, '')).split(' → '),
  );
  expect(names.filter((path) => !exists(path))).toEqual([]);
});

test.each(DOCUMENTATION_TOPICS)('each link of $title leads to a heading', ({ id, html }) => {
  const headings = DOCUMENTATION_TOPICS.flatMap((topic) => [
    `#${topic.id}`,
    ...[...topic.html.matchAll(/ id="([^"]+)"/g)].map(([, heading]) => `#${heading}`),
  ]);
  // Links are compared with the headings of all topics, so one that leads out of the documentation
  // fails as well.
  const links = [...html.matchAll(/<a href="([^"]*)"/g)].map(([, link]) => link);
  expect(links.filter((link) => !headings.includes(link ?? ''))).toEqual([]);
  const own = [...html.matchAll(/<h([123]) id="([^"]+)" tabindex="-1">/g)];
  expect(own.map(([, level]) => level).filter((level) => level === '1')).toHaveLength(1);
  expect(new Set(own.map(([, , heading]) => heading)).size).toBe(own.length);
  expect(own.every(([, , heading]) => heading?.startsWith(`${id}/`))).toBe(true);
});
