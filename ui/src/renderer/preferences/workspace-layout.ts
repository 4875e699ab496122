import { findHostWorkspaceView } from '../../../../src/domain/settings/host-layout.ts';
import { isHostLayout } from '../../../../src/domain/settings/parse-host-layout.ts';
import type { Settings, SettingsPatch } from '../../../../src/domain/settings/settings.ts';
import { builtInHostView, selectHostWorkspaceView } from '../../../../src/domain/settings/workspace-views.ts';

/** The workspace is no longer as the saved view that it came from. */
export const MODIFIED = 'modified';
const SAVED = 'saved:';

export const savedViewOption = (name: string): string => SAVED + name;

/** Which option of the workspace layouts the preferences stand for. */
export function workspaceLayoutOption(settings: Settings): string {
  const view = findHostWorkspaceView(settings.hostWorkspaceViews, settings.hostWorkspaceViewName);
  if (!view) return settings.layout;
  const isModified = (['layout', 'hostPreviewPosition', 'hostVisiblePanels', 'hostPanelSizes'] as const).some(
    (key) => JSON.stringify(view[key]) !== JSON.stringify(settings[key]),
  );
  return isModified ? MODIFIED : savedViewOption(view.name);
}

/** The preferences that an option stands for, in a window this many pixels wide. */
export function chooseWorkspaceLayout(option: string, settings: Settings, width: number): SettingsPatch {
  if (isHostLayout(option)) return builtInHostView(option, settings.hostPanelSizes, width);
  const view = settings.hostWorkspaceViews.find(({ name }) => savedViewOption(name) === option);
  return view ? selectHostWorkspaceView(view) : {};
}
