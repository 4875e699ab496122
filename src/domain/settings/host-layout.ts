/**
 * Describes how the host's workspace can be arranged, with its permitted values, size limits and
 * defaults, and works out what a saved arrangement means in use. The unions are derived from the
 * constant lists, so a new entry in a list widens its type as well. Saved sizes are wishes:
 * fitting them to a window returns new numbers and leaves the saved ones alone, so a larger window
 * brings them back.
 */
export const HOST_LAYOUTS = ['standard', 'rotation', 'library'] as const;
export type HostLayout = (typeof HOST_LAYOUTS)[number];

/** Of a new one, stored preferences and saved views take the first value from `DEFAULT_HOST_VISIBLE_PANELS`. */
export const HOST_PANELS = [
  { id: 'navigation', label: 'Navigation Sidebar' },
  { id: 'library', label: 'Library Explorer' },
  { id: 'queue', label: 'Song Queue' },
  { id: 'preview', label: 'Preview Container' },
  { id: 'playback', label: 'Playback Controls' },
] as const;
export type HostPanel = (typeof HOST_PANELS)[number]['id'];

/**
 * Needs a value for each panel id, so a panel added to HOST_PANELS doesn't compile until the
 * defaults name it too.
 */
export type HostVisiblePanels = Readonly<Record<HostPanel, boolean>>;

export const HOST_PREVIEW_POSITIONS = ['above', 'below'] as const;
export type HostPreviewPosition = (typeof HOST_PREVIEW_POSITIONS)[number];

/** Pixels. */
export interface HostPanelSizes {
  readonly sidebar: number;
  readonly queue: number;
  readonly preview: number;
  /**
   * A height, like preview; sidebar and queue are widths.
   */
  readonly libraryQueue: number;
}

/**
 * Fitting to a window reads only the minimums; the maximums play no part there.
 */
export const HOST_PANEL_LIMITS: Readonly<
  Record<keyof HostPanelSizes, { readonly minimum: number; readonly maximum: number }>
> = {
  sidebar: { minimum: 140, maximum: 340 },
  queue: { minimum: 260, maximum: 1000 },
  preview: { minimum: 90, maximum: 600 },
  libraryQueue: { minimum: 100, maximum: 800 },
};

/** An arrangement of the workspace the host saved under a name. */
export interface HostWorkspaceView {
  readonly name: string;
  readonly layout: HostLayout;
  readonly hostPreviewPosition: HostPreviewPosition;
  readonly hostPanelSizes: HostPanelSizes;
  readonly hostVisiblePanels: HostVisiblePanels;
}

export interface HostLayoutSettings {
  readonly hostPreviewPosition: HostPreviewPosition;
  readonly hostPanelSizes: HostPanelSizes;
  readonly hostVisiblePanels: HostVisiblePanels;
  readonly hostWorkspaceViews: readonly HostWorkspaceView[];
  /** Empty, or the name of the saved view in use. */
  readonly hostWorkspaceViewName: string;
  readonly singerScreenEnabled: boolean;
  readonly singerScreenPort: number;
}

export const DEFAULT_HOST_PANEL_SIZES: HostPanelSizes = { sidebar: 196, queue: 350, preview: 190, libraryQueue: 210 };

export const DEFAULT_HOST_VISIBLE_PANELS: HostVisiblePanels = {
  navigation: true,
  library: true,
  queue: true,
  preview: true,
  playback: true,
};

export const DEFAULT_HOST_LAYOUT: HostLayoutSettings = {
  hostPreviewPosition: 'above',
  hostPanelSizes: DEFAULT_HOST_PANEL_SIZES,
  hostVisiblePanels: DEFAULT_HOST_VISIBLE_PANELS,
  hostWorkspaceViews: [],
  hostWorkspaceViewName: '',
  singerScreenEnabled: false,
  singerScreenPort: 4051,
};

export const MAX_WORKSPACE_VIEWS = 50;
export const MAX_WORKSPACE_VIEW_NAME = 60;

/** Names of views differ by more than their letter case. */
export function findHostWorkspaceView(
  views: readonly HostWorkspaceView[],
  name: string,
): HostWorkspaceView | undefined {
  // Only the wanted name is trimmed, so a stored name with outer spaces would never be found. '
  // Friday ' finds a view called 'friday'.
  const wanted = name.trim().toLowerCase();
  return views.find((view) => view.name.toLowerCase() === wanted);
}

/** What the saved sizes come to in a window of this size, in pixels. */
export function fitHostPanelSizes(
  saved: HostPanelSizes,
  width: number,
  height: number,
  sidebarShown = true,
): HostPanelSizes {
  // The sidebar may take 24% of the width, but never less than its minimum. The default 196 stays
  // as it is at a width of 1000, becomes 144 at 600, and at 500 the share of 120 is raised to 140.
  const sidebar = atLeast('sidebar', Math.min(saved.sidebar, atLeast('sidebar', width * 0.24)));
  // A hidden sidebar leaves its room to the queue. At a width of 800 the default sidebar fits at
  // 192, which leaves the queue 800 - 504 = 296; with the sidebar hidden there is room for 488, so
  // the saved 350 holds.
  const besideQueue = (sidebarShown ? sidebar : 0) + 312;
  // Minimums win over the window, so the panels can add up to more than it holds. At a height of
  // 400 the default preview becomes 160 and libraryQueue 180; at 200 they stop at 90 and 100.
  return {
    sidebar: Math.round(sidebar),
    queue: Math.round(atLeast('queue', Math.min(saved.queue, width - besideQueue))),
    preview: Math.round(atLeast('preview', Math.min(saved.preview, height * 0.4))),
    libraryQueue: Math.round(atLeast('libraryQueue', Math.min(saved.libraryQueue, height * 0.45))),
  };
}

function atLeast(panel: keyof HostPanelSizes, pixels: number): number {
  return Math.max(HOST_PANEL_LIMITS[panel].minimum, pixels);
}
