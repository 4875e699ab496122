/*
 * Checks the path of a host window arrangement from stored data to the screen. The parsers fill in
 * or refuse what was stored, the workspace functions turn a built-in or saved view into
 * preferences to store, and fitHostPanelSizes cuts saved sizes down to the window. Saving a view
 * runs the whole list through the parser again, so the limit on views holds there too.
 */
import { expect, test } from 'vitest';
import { DEFAULT_HOST_LAYOUT, DEFAULT_HOST_PANEL_SIZES, fitHostPanelSizes } from './host-layout.ts';
import { parseHostLayout, parsePanelSizes, parseViewName, parseVisiblePanels } from './parse-host-layout.ts';
import { builtInHostView, selectHostWorkspaceView, upsertHostWorkspaceView } from './workspace-views.ts';

/**
 * The queue width of 500 differs from the default 350, which lets the tests below tell a kept
 * width from a reset one.
 */
const lateShow = {
  name: 'Late Show',
  layout: 'library',
  hostPreviewPosition: 'below',
  hostPanelSizes: { ...DEFAULT_HOST_PANEL_SIZES, queue: 500 },
  hostVisiblePanels: { ...DEFAULT_HOST_LAYOUT.hostVisiblePanels, navigation: false },
} as const;

test('missing panel sizes take their defaults, others their bounds', () => {
  expect(parsePanelSizes({ sidebar: 340 })).toEqual({ sidebar: 340, queue: 350, preview: 190, libraryQueue: 210 });
  // Just outside both bounds, then a fraction and null: only a missing size takes its default, a
  // null one is refused.
  for (const sidebar of [139, 341, 200.5, null]) {
    expect(() => parsePanelSizes({ sidebar })).toThrow('The sidebar panel size must be between 140 and 340 pixels.');
  }
  // Both sizes are out of bounds, yet the sidebar is named: sizes are checked in panel order, not
  // in the order given.
  expect(() => parsePanelSizes({ queue: 1, sidebar: 1 })).toThrow('The sidebar panel size');
  // JSON.parse makes `__proto__` an own key, which an object literal would not, so this row really
  // holds an unknown panel.
  for (const value of [{ width: 200 }, [], null, JSON.parse('{"__proto__":1}')]) {
    expect(() => parsePanelSizes(value)).toThrow(
      'Panel sizes must contain sidebar, queue, preview and libraryQueue dimensions.',
    );
  }
});

test('the visibility of exactly the five panels is given', () => {
  const { playback, ...four } = DEFAULT_HOST_LAYOUT.hostVisiblePanels;
  // `playback` is put first on purpose; the result must still come in the order of the defaults.
  expect(Object.keys(parseVisiblePanels({ playback, ...four }))).toEqual(
    Object.keys(DEFAULT_HOST_LAYOUT.hostVisiblePanels),
  );
  // The last value has five keys, as a valid one does, so counting them is not enough: each name
  // has to be a panel.
  for (const value of [
    four,
    { ...four, playback, sixth: true },
    { ...four, playback: 1 },
    { ...four, constructor: true },
  ]) {
    expect(() => parseVisiblePanels(value)).toThrow('Set the visibility of each of the five workspace panels.');
  }
});

test('a view name has up to 60 characters once trimmed', () => {
  expect(parseViewName(`  ${'x'.repeat(60)}  `)).toBe('x'.repeat(60));
  // A trailing newline is refused although trimming would remove it, so the check for control
  // characters has to see the name untrimmed.
  for (const name of ['x'.repeat(61), ' ', 'a\tb', 'name\n', 7]) {
    expect(() => parseViewName(name)).toThrow('Name the workspace view using 1–60 characters.');
  }
});

// The 51 views all share one name, so the limit must be checked before duplicates to give this
// sentence. Names are compared trimmed and without regard to case, which makes "late show " a
// duplicate.
test.each([
  [{ hostPreviewPosition: 'left' }, 'Choose Above Queue or Below Queue for the singer preview.'],
  [{ hostWorkspaceViews: new Array(51).fill(lateShow) }, 'Save up to 50 workspace views.'],
  [
    { hostWorkspaceViews: [{ ...lateShow, layout: 'mine' }] },
    'Choose a built-in layout for each saved workspace view.',
  ],
  [
    { hostWorkspaceViews: [lateShow, { ...lateShow, name: 'late show ' }] },
    'Use a different name for each saved workspace view.',
  ],
  [{ hostWorkspaceViewName: 'Late Show' }, 'Select an existing workspace view.'],
  [{ singerScreenPort: 1023 }, 'Singer-screen sharing needs an enabled checkbox and a port from 1024 to 65535.'],
  [{ singerScreenPort: 65536 }, 'Singer-screen sharing needs an enabled checkbox and a port from 1024 to 65535.'],
])('%j is refused', (layout, sentence) => {
  expect(() => parseHostLayout(layout)).toThrow(sentence);
});

test('the selected view takes the saved spelling; a saved view keeps its own fields only', () => {
  const stored = { hostWorkspaceViews: [{ ...lateShow, colour: 'red' }], hostWorkspaceViewName: ' late SHOW' };
  expect(parseHostLayout(stored)).toEqual({
    ...DEFAULT_HOST_LAYOUT,
    hostWorkspaceViews: [lateShow],
    hostWorkspaceViewName: 'Late Show',
  });
});

test('built-in layouts set the width of the queue', () => {
  const queueWidth = (layout: 'standard' | 'rotation' | 'library', width: number) =>
    builtInHostView(layout, lateShow.hostPanelSizes, width).hostPanelSizes.queue;
  // Rotation takes 40 percent of the window, kept from 360 to 1000: 800 gives 320 and is raised to
  // 360, 1280 gives 512, 3000 gives 1200 and is cut to 1000.
  expect([800, 1280, 3000].map((width) => queueWidth('rotation', width))).toEqual([360, 512, 1000]);
  // Standard goes back to the default width, while library keeps the 500 that was passed in.
  expect([queueWidth('standard', 1280), queueWidth('library', 1280)]).toEqual([350, 500]);
});

test('a view saved under a known name takes its place, a new one comes last', () => {
  // The name argument counts, not the one inside the arrangement, so the replaced view takes the
  // new spelling and stays first.
  const saved = upsertHostWorkspaceView([lateShow, { ...lateShow, name: 'Lunch' }], 'late show', {
    ...lateShow,
    layout: 'rotation',
  });
  expect(saved.hostWorkspaceViewName).toBe('late show');
  expect(saved.hostWorkspaceViews.map((view) => [view.name, view.layout])).toEqual([
    ['late show', 'rotation'],
    ['Lunch', 'library'],
  ]);
  const { name, ...arrangement } = lateShow;
  expect(selectHostWorkspaceView(lateShow)).toEqual({ ...arrangement, hostWorkspaceViewName: name });
  const fifty = Array.from({ length: 50 }, (_, index) => ({ ...lateShow, name: `View ${index}` }));
  // "View 49" exists and is replaced, so the count stays at 50; "View 50" would be the 51st and is
  // refused.
  expect(upsertHostWorkspaceView(fifty, 'View 49', lateShow).hostWorkspaceViews).toHaveLength(50);
  expect(() => upsertHostWorkspaceView(fifty, 'View 50', lateShow)).toThrow('Save up to 50 workspace views.');
});

// Expected sizes are in the order sidebar, queue, preview, libraryQueue. In the last two rows,
// hiding the sidebar gives its 240 pixels to the queue, 448 + 240 = 688, while the sidebar keeps
// its own fitted size in the result.
test.each([
  [DEFAULT_HOST_PANEL_SIZES, 1000, 600, true, [196, 350, 190, 210]],
  [DEFAULT_HOST_PANEL_SIZES, 700, 300, true, [168, 260, 120, 135]],
  [{ sidebar: 340, queue: 1000, preview: 600, libraryQueue: 800 }, 1000, 600, true, [240, 448, 240, 270]],
  [{ sidebar: 340, queue: 1000, preview: 600, libraryQueue: 800 }, 1000, 600, false, [240, 688, 240, 270]],
])('saved sizes fit the window', (saved, width, height, sidebarShown, fitted) => {
  expect(Object.values(fitHostPanelSizes(saved, width, height, sidebarShown))).toEqual(fitted);
});
