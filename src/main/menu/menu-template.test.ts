/*
 * Checks the finished menu as text and as behaviour. `drawn` turns the nested items into an
 * indented drawing for the inline snapshots, while `find` looks up one item by label for the tests
 * of `enabled` and `choose`. The cases start from `everything`, a Linux menu with both
 * capabilities and an idle host, and replace just the inputs they are about.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../domain/settings/default-settings.ts';
import type { MenuItem } from '../../platform/menus.ts';
import type { ApplicationMenuAction } from './menu-items.ts';
import { applicationMenu, INITIAL_WORKSPACE_MENU_CONTEXT, type MenuInputs } from './menu-template.ts';

/**
 * With Linux as platform there is no application menu, "File" ends with quit and the zoom keys
 * begin with "Control".
 */
const everything: MenuInputs = {
  settings: DEFAULT_SETTINGS,
  platform: 'linux',
  context: INITIAL_WORKSPACE_MENU_CONTEXT,
  singerDisplayVisible: false,
  liveQueue: { available: false, active: false, busy: false, shareable: false, showQr: true },
  queueDisplay: { visible: false, canMove: false, canPage: false },
  capabilities: {
    internetRoom: true,
    releaseNotes: true,
  },
};
/**
 * Takes its names from `everything`, so a capability added there is switched off here as well. The
 * cast is needed because `Object.fromEntries` gives a type without the single names.
 */
const nothing = Object.fromEntries(
  Object.keys(everything.capabilities).map((name) => [name, false]),
) as unknown as MenuInputs['capabilities'];

/** As it reads: "(…)" can't be chosen, "•" and "✓" are marked. */
function drawn(items: readonly MenuItem[], depth = 0): string {
  return items
    .map((item) => {
      const start = '  '.repeat(depth);
      if (item.type === 'separator') return `${start}--`;
      if (item.type === 'standard') return `${start}<${item.role}>`;
      const label = item.enabled ? item.label : `(${item.label})`;
      // The parentheses tell of the submenu's own state alone. Its items are drawn by their own
      // `enabled`, so an open submenu can hold nothing but greyed items, as "Dada Rorav" does
      // below.
      if (item.type === 'submenu') return `${start}${label}\n${drawn(item.items, depth + 1)}`;
      const mark = item.checked ? (item.type === 'radio' ? '• ' : '✓ ') : '';
      return `${start}${mark}${label}${item.shortcut ? ` [${item.shortcut}]` : ''}`;
    })
    .join('\n');
}

/**
 * Goes depth first and returns the first exact match, so a label that occurs twice finds the upper
 * one. An item is compared before its own submenu is entered: "Appearance" gives the submenu, not
 * something inside it.
 */
function find(items: readonly MenuItem[], label: string): MenuItem | undefined {
  for (const item of items) {
    if ('label' in item && item.label === label) return item;
    const inner = item.type === 'submenu' ? find(item.items, label) : undefined;
    if (inner) return inner;
  }
  return undefined;
}

test('the whole menu before the host window has said anything', () => {
  expect(drawn(applicationMenu(everything, () => {}))).toMatchInlineSnapshot(`
    "File
      Import Video…
      Import Folder…
      Import CD+G / LRC / ZIP…
      --
      Save Session As…
      Load Session…
      --
      Import Configuration…
      Export Current Configuration…
      --
      <quit>
    Edit
      <undo>
      <redo>
      --
      <cut>
      <copy>
      <paste>
      <select-all>
      --
      Find Song
      Preferences…
    View
      Appearance
        Appearance Settings…
        --
        • Follow System
        Night
        Day
      Choose Accent Color
        • Blue
        Pink
        Purple
      Font
        • Melvane Default
        System Sans
        Serif
        Monospace
      Layout
        • Standard
        Wider Singer Rotation
        Wide Song Library
      --
      Dada Rorav
        (Enable Dada Rorav Mode)
        (Copy URL To Clipboard)
        (Hide QR Code Only)
        (Open Dada Rorav URL)
        (Copy QR Code to Clipboard)
      --
      Zoom In [Control+Equal]
      Zoom Out [Control+Minus]
      Reset Zoom [Control+Digit0]
    Playback
      (Play / Pause)
      (Stop)
      (Restart Current Song)
      (Skip Song…)
      --
      (Rewind 10 Seconds)
      (Forward 10 Seconds)
    Window
      <minimise>
      <close>
      --
      Show Host Window
      Toggle Host Full Screen
      Panels
        Choose Visible Panels…
        --
        ✓ Navigation Sidebar
        ✓ Library Explorer
        ✓ Song Queue
        ✓ Preview Container
        ✓ Playback Controls
        --
        Reset Visible Panels
        Save Current View…
      --
      Open Singer Display
      (Toggle Singer Display Full Screen)
      Queue Display
        Open Queue Display
        (Move to Display…)
        (Toggle Full Screen)
        --
        (Previous Page)
        (Next Page)
    Help
      Documentation
      Keyboard Shortcuts
      --
      What's New
      Check for Updates
      --
      About
      About Tarnwick"
  `);
});

test('what is not there leaves no gap and no line behind', () => {
  const menu = applicationMenu({ ...everything, capabilities: nothing }, () => {});
  // Both capabilities are off, but of these three menus only "Help" changes: "What's New" goes,
  // "Check for Updates" keeps the group alive, and so the number of lines stays the same.
  const shortened = menu.filter((item) => 'label' in item && ['File', 'Window', 'Help'].includes(item.label));
  expect(drawn(shortened)).toMatchInlineSnapshot(`
    "File
      Import Video…
      Import Folder…
      Import CD+G / LRC / ZIP…
      --
      Save Session As…
      Load Session…
      --
      Import Configuration…
      Export Current Configuration…
      --
      <quit>
    Window
      <minimise>
      <close>
      --
      Show Host Window
      Toggle Host Full Screen
      Panels
        Choose Visible Panels…
        --
        ✓ Navigation Sidebar
        ✓ Library Explorer
        ✓ Song Queue
        ✓ Preview Container
        ✓ Playback Controls
        --
        Reset Visible Panels
        Save Current View…
      --
      Open Singer Display
      (Toggle Singer Display Full Screen)
      Queue Display
        Open Queue Display
        (Move to Display…)
        (Toggle Full Screen)
        --
        (Previous Page)
        (Next Page)
    Help
      Documentation
      Keyboard Shortcuts
      --
      Check for Updates
      --
      About
      About Tarnwick"
  `);
});

// The rows set flags that pull in different directions. "Stop" works even with `busy` and `modal`
// both set; a blocked video import leaves the CD+G import alone; the "Appearance" submenu heeds
// `busy` but not `modal`, and "Dada Rorav" the other way round.
test.each<[string, Partial<MenuInputs['context']>, boolean]>([
  ['Stop', { canStop: true, busy: true, modal: true }, true],
  ['Play / Pause', { canPlay: true }, true],
  ['Play / Pause', { canPlay: true, modal: true }, false],
  ['Rewind 10 Seconds', { canSeek: true, busy: true }, false],
  ['Import Video…', { videoImportBlocked: true }, false],
  ['Import CD+G / LRC / ZIP…', { videoImportBlocked: true }, true],
  ['Appearance', { modal: true }, true],
  ['Appearance', { busy: true }, false],
  ['Dada Rorav', { busy: true }, true],
  ['About', { modal: true }, false],
])('"%s" while %j: %s', (label, context, enabled) => {
  const menu = applicationMenu({ ...everything, context: { ...everything.context, ...context } }, () => {});
  // A label that isn't found gives undefined, which fails here too, so a renamed item can't pass
  // unnoticed.
  expect(find(menu, label)).toMatchObject({ enabled });
});

test('an item dispatches its action', () => {
  const actions: ApplicationMenuAction[] = [];
  const menu = applicationMenu(everything, (action) => actions.push(action));
  // One label for a plain id and one for each action with a `type`. "Next Page" is greyed with
  // these inputs and still dispatches: `enabled` is for whoever shows the menu, and `choose`
  // doesn't look at it.
  for (const label of ['Serif', 'Song Queue', 'Next Page', 'Open Dada Rorav URL']) {
    const item = find(menu, label);
    if (item && 'choose' in item) item.choose({} as never);
  }
  expect(actions).toEqual([
    'font:serif',
    { type: 'togglePanel', id: 'queue' },
    { type: 'queueDisplay', action: 'nextPage' },
    { type: 'liveQueue', action: 'openLink' },
  ]);
});
