import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenHostPage, openHostPage } from '../../../test/host-page/open-host-page.ts';

const START = { show: 'small', settings: {}, width: 1440, height: 900 } as const;

let host: OpenHostPage;
beforeAll(async () => {
  host = await openHostPage(START);
});
afterAll(() => host?.close());

const choose = (action: string) => () => host.page.evaluate(`chooseFromMenu('${action}')`);
const view = (name: string) => () => host.page.locator(`nav ::-p-text(${name})`).click();
const menuOf = (row: string, item: string | null) => async () => {
  const { page } = host;
  await page.type('input[type=search]', 'fog');
  await page.locator(row).click({ button: 'right' });
  await page.waitForSelector('[role=menu] :focus');
  if (item) await page.locator(`[role=menu] ::-p-text(${item})`).click();
};
const playlists = (tab: string, button: string | null) => async () => {
  await view('Playlists')();
  await host.page.locator(`main ::-p-text(${tab})`).click();
  if (button) await host.page.locator(`main ::-p-text(${button})`).click();
};
const SONG = '[aria-label=Songs] [role=option]';
const TURN = 'aside [data-row="1"]';

test.each<[string, () => Promise<unknown>]>([
  ['the library', () => host.page.type('input[type=search]', 'o')],
  ['requests', view('Requests')],
  ['singers', view('Singers')],
  ['singer playlists', playlists('Singer Playlists', 'Duets with Dae-ho')],
  ['a playlist file under review', playlists('KJ Picks', 'Import Playlist…')],
  ['imported playlists', playlists('Imported', 'Rename playlist')],
  ['the history', playlists('History', null)],
  ['show reports', playlists('Show Reports', 'View Songs')],
  ['a playlist for a song', menuOf(SONG, 'Add to Playlist')],
  ['the menu of a song', menuOf(SONG, null)],
  ['the menu of a turn', menuOf(TURN, null)],
  ['the form of a song', menuOf(SONG, 'Edit Metadata')],
  ['the form of a request', menuOf(TURN, 'Edit track or singer…')],
  ['the files of the library', () => host.page.click('[aria-label="Manage library files and folders"]')],
  ['the shortcuts', choose('keybindings')],
  ['a new view', choose('saveWorkspaceView')],
  ['the panels', choose('chooseVisiblePanels')],
  ['a question', choose('skip')],
])('every control has a name and every text can be read: %s', async (_, open) => {
  const { page, load } = host;
  for (const appearance of ['night', 'day'] as const) {
    await load({ ...START, settings: { appearance } });
    await open();
    await page.waitForFunction(() => document.getAnimations().every(({ playState }) => playState !== 'running'));
    expect(await namelessControls()).toEqual([]);
    expect(await page.evaluate(faintTexts)).toEqual([]);
  }
});

const CONTROLS = [
  'button',
  'textbox',
  'searchbox',
  'combobox',
  'checkbox',
  'slider',
  'spinbutton',
  'option',
  'listbox',
];

async function namelessControls(): Promise<readonly string[]> {
  const session = await host.page.createCDPSession();
  const { nodes } = await session.send('Accessibility.getFullAXTree');
  await session.detach();
  return nodes.flatMap(({ ignored, role, name, properties }) => {
    const isFocusable = properties?.some((property) => property.name === 'focusable' && property.value.value);
    const isControl = !ignored && (isFocusable || CONTROLS.includes(role?.value));
    return isControl && !name?.value?.trim() && role?.value !== 'RootWebArea' ? [role?.value] : [];
  });
}

/** Texts with less than 4.5:1, besides those of what can't be used now. Runs in the page. */
function faintTexts(): readonly string[] {
  const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
  const paint = (colors: readonly string[]) => {
    for (const color of colors) {
      if (canvas) canvas.fillStyle = color;
      canvas?.fillRect(0, 0, 1, 1);
    }
    return [...(canvas?.getImageData(0, 0, 1, 1).data ?? [])].slice(0, 3);
  };
  const brightness = (colors: readonly string[]) => {
    const [red = 0, green = 0, blue = 0] = paint(colors).map((value) =>
      value <= 10 ? value / 255 / 12.92 : ((value / 255 + 0.055) / 1.055) ** 2.4,
    );
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue + 0.05;
  };
  const isFaint = (element: Element) => {
    const grounds: string[] = [];
    for (let under: Element | null = element; under; under = under.parentElement) {
      grounds.unshift(getComputedStyle(under).backgroundColor);
    }
    const [ground, text] = [brightness(grounds), brightness([...grounds, getComputedStyle(element).color])];
    return Math.max(ground, text) / Math.min(ground, text) < 4.5;
  };
  return [...document.querySelectorAll('body *')]
    .filter((element) => [...element.childNodes].some((node) => node instanceof Text && node.data.trim() !== ''))
    .filter((element) => element.checkVisibility({ visibilityProperty: true, opacityProperty: true }))
    .filter((element) => !element.closest(':disabled, [aria-disabled=true], [inert], option') && isFaint(element))
    .map((element) => element.textContent);
}
