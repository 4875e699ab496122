/*
 * Checks that settings and layout options translate into each other, by taking one saved view
 * through being saved, altered, restored and left for a built-in layout.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../../../src/domain/settings/default-settings.ts';
import { DEFAULT_HOST_PANEL_SIZES } from '../../../../src/domain/settings/host-layout.ts';
import { upsertHostWorkspaceView } from '../../../../src/domain/settings/workspace-views.ts';
import { chooseWorkspaceLayout, workspaceLayoutOption } from './workspace-layout.ts';

test('a saved view is named until something of it is changed, and comes back when it is chosen again', () => {
  const hostPanelSizes = { ...DEFAULT_HOST_PANEL_SIZES, queue: 500 };
  const arranged = { ...DEFAULT_SETTINGS, hostPanelSizes };
  const saved = { ...arranged, ...upsertHostWorkspaceView([], 'Late show', arranged) };
  expect(workspaceLayoutOption(saved)).toBe('saved:Late show');

  // The view's name stays in the settings, so the view is still found, and the differing panel
  // sizes alone make it 'modified'.
  const reset = { ...saved, hostPanelSizes: DEFAULT_HOST_PANEL_SIZES };
  expect(workspaceLayoutOption(reset)).toBe('modified');
  expect(chooseWorkspaceLayout('saved:Late show', reset, 1200)).toMatchObject({ hostPanelSizes });

  const rotation = { ...reset, ...chooseWorkspaceLayout('rotation', reset, 1200) };
  // A built-in name comes back only when no saved view is found, so this also shows that the
  // choice let go of 'Late show'.
  expect(workspaceLayoutOption(rotation)).toBe('rotation');
  expect(rotation.hostPanelSizes.queue).toBe(480);
});
