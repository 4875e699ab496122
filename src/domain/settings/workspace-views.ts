import {
  DEFAULT_HOST_PANEL_SIZES,
  DEFAULT_HOST_VISIBLE_PANELS,
  findHostWorkspaceView,
  type HostLayout,
  type HostPanelSizes,
  type HostWorkspaceView,
} from './host-layout.ts';
import { parseHostWorkspaceViews, parseViewName } from './parse-host-layout.ts';
import type { Settings } from './settings.ts';

/** The preferences that put a built-in layout in place, in a host window this many pixels wide. */
export function builtInHostView(
  layout: HostLayout,
  sizes: HostPanelSizes,
  width: number,
): Pick<Settings, 'layout' | 'hostWorkspaceViewName' | 'hostVisiblePanels' | 'hostPanelSizes'> {
  const queueWidths: Readonly<Record<HostLayout, number>> = {
    standard: DEFAULT_HOST_PANEL_SIZES.queue,
    rotation: Math.max(360, Math.min(1000, Math.round(width * 0.4))),
    library: sizes.queue,
  };
  return {
    layout,
    hostWorkspaceViewName: '',
    hostVisiblePanels: { ...DEFAULT_HOST_VISIBLE_PANELS },
    hostPanelSizes: { ...sizes, queue: queueWidths[layout] },
  };
}

/** The preferences that put a saved view in place. */
export function selectHostWorkspaceView(
  view: HostWorkspaceView,
): Omit<HostWorkspaceView, 'name'> & Pick<Settings, 'hostWorkspaceViewName'> {
  const { name, layout, hostPreviewPosition, hostPanelSizes, hostVisiblePanels } = view;
  return { layout, hostPreviewPosition, hostPanelSizes, hostVisiblePanels, hostWorkspaceViewName: name };
}

/** The preferences that save the current arrangement under a name; a view of that name is replaced in its place. */
export function upsertHostWorkspaceView(
  views: readonly HostWorkspaceView[],
  name: string,
  current: Omit<HostWorkspaceView, 'name'>,
): Pick<Settings, 'hostWorkspaceViews' | 'hostWorkspaceViewName'> {
  const { layout, hostPreviewPosition, hostPanelSizes, hostVisiblePanels } = current;
  const view = { name: parseViewName(name), layout, hostPreviewPosition, hostPanelSizes, hostVisiblePanels };
  const replaced = findHostWorkspaceView(views, view.name);
  const next = replaced ? views.map((other) => (other === replaced ? view : other)) : [...views, view];
  return { hostWorkspaceViews: parseHostWorkspaceViews(next), hostWorkspaceViewName: view.name };
}
