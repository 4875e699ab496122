/*
 * Checks what the wanted panel sizes come to in windows of several widths, all 900 high, and that
 * the wanted sizes themselves stay untouched.
 */
import { expect, test } from 'vitest';
import { DEFAULT_HOST_VISIBLE_PANELS, type HostPanelSizes } from '../../../../src/domain/settings/host-layout.ts';
import type { SettingsPatch } from '../../../../src/domain/settings/settings.ts';
import { startHost } from '../host/host.fixture.ts';
import { panelRanges } from './panel-ranges.ts';

const HIDDEN_SIDEBAR = { ...DEFAULT_HOST_VISIBLE_PANELS, navigation: false };

// The sidebar is 196 wide here: 1280 - 196 - 324 leaves 760 for the queue, and 956 without it. At
// 500 less than the minimum is left, so the 260 holds. The preview gets 900 * 0.4 = 360, or under
// the library 210 - 100 = 110.
test.each([
  ['a wide queue in a window that is too narrow', 'queue', 1000, 1280, {}, 760, 760],
  ['the same without a sidebar', 'queue', 1000, 1280, { hostVisiblePanels: HIDDEN_SIDEBAR }, 956, 956],
  ['the same in a wider window', 'queue', 1000, 1600, {}, 1000, 1000],
  ['the queue never gives way altogether', 'queue', 350, 500, {}, 260, 260],
  ['the sidebar takes a quarter at most', 'sidebar', 340, 1000, {}, 240, 240],
  ['the preview beside the main panel', 'preview', 600, 1440, {}, 360, 360],
  ['the preview under it leaves 100 for the queue', 'preview', 190, 1440, { layout: 'library' }, 110, 110],
  ['a narrow window has no queue under it', 'preview', 190, 850, { layout: 'library' }, 190, 360],
] as const)('%s', (_, panel, wanted, windowWidth, patch: SettingsPatch, shown, maximum) => {
  const { state } = startHost();
  const { settings, panelSizes } = state.current;
  const sizes: HostPanelSizes = { ...panelSizes, [panel]: wanted };
  state.change({ settings: { ...settings, ...patch }, panelSizes: sizes, windowWidth, windowHeight: 900 });
  expect(panelRanges(state.current)[panel]).toMatchObject({ shown, maximum });
  // The same object as before: a wider window can give the panel its wanted size back.
  expect(state.current.panelSizes).toBe(sizes);
});
