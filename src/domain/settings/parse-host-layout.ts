/*
 * Turns untrusted values for the host's workspace into checked layout settings, or throws a
 * `Refusal` with a sentence for the host. The small parsers for sizes, panels, position and names
 * serve both the current layout and each saved view. `parseHostLayout` joins them, and reads the
 * saved views before the selected name, because that name must belong to one of them.
 */
import { hasControlCharacters } from '../../shared/control-characters.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import { isBoolean, isOneOf, isRecordOf, isWholeNumber } from './admissible.ts';
import {
  DEFAULT_HOST_LAYOUT,
  DEFAULT_HOST_PANEL_SIZES,
  findHostWorkspaceView,
  HOST_LAYOUTS,
  HOST_PANEL_LIMITS,
  HOST_PANELS,
  HOST_PREVIEW_POSITIONS,
  type HostLayoutSettings,
  type HostPanelSizes,
  type HostPreviewPosition,
  type HostVisiblePanels,
  type HostWorkspaceView,
  MAX_WORKSPACE_VIEW_NAME,
  MAX_WORKSPACE_VIEWS,
} from './host-layout.ts';

export const isHostLayout = isOneOf(HOST_LAYOUTS);

const isPreviewPosition = isOneOf(HOST_PREVIEW_POSITIONS);
const isVisiblePanels = isRecordOf(
  HOST_PANELS.map((panel) => panel.id),
  isBoolean,
);
const isPort = isWholeNumber(1024, 65535);

/**
 * Missing sizes take their defaults, so an empty record gives the default layout, while a key
 * outside the limits table is refused.
 */
export function parsePanelSizes(value: unknown): HostPanelSizes {
  if (!isRecord(value) || !Object.keys(value).every((key) => Object.hasOwn(HOST_PANEL_LIMITS, key)))
    throw new Refusal('Panel sizes must contain sidebar, queue, preview and libraryQueue dimensions.');
  const size = (key: keyof HostPanelSizes): number => {
    const { minimum, maximum } = HOST_PANEL_LIMITS[key];
    // Only an absent key takes the default. A key that is present with undefined goes to the range
    // check as it stands.
    const pixels = Object.hasOwn(value, key) ? value[key] : DEFAULT_HOST_PANEL_SIZES[key];
    if (isWholeNumber(minimum, maximum)(pixels)) return pixels;
    throw new Refusal(`The ${key} panel size must be between ${minimum} and ${maximum} pixels.`);
  };
  return {
    sidebar: size('sidebar'),
    queue: size('queue'),
    preview: size('preview'),
    libraryQueue: size('libraryQueue'),
  };
}

export function parseVisiblePanels(value: unknown): HostVisiblePanels {
  if (!isVisiblePanels(value)) throw new Refusal('Set the visibility of each of the five workspace panels.');
  // Unlike the sizes, no panel may be missing here. Picking the five by name returns a fresh
  // record instead of the caller's own.
  const { navigation, library, queue, preview, playback } = value;
  return { navigation, library, queue, preview, playback };
}

export function parsePreviewPosition(value: unknown): HostPreviewPosition {
  if (isPreviewPosition(value)) return value;
  throw new Refusal('Choose Above Queue or Below Queue for the singer preview.');
}

export function parseViewName(value: unknown): string {
  // Control characters are looked for before trimming, since `trim` would quietly remove a line
  // break at the end. The length counts after trimming, so 60 letters with a space on both sides
  // still pass. A value that is no string becomes an empty name and meets the same refusal.
  const name = typeof value === 'string' && !hasControlCharacters(value) ? value.trim() : '';
  if (name !== '' && name.length <= MAX_WORKSPACE_VIEW_NAME) return name;
  throw new Refusal('Name the workspace view using 1–60 characters.');
}

export function parseHostWorkspaceViews(value: unknown): readonly HostWorkspaceView[] {
  if (!Array.isArray(value) || value.length > MAX_WORKSPACE_VIEWS) throw new Refusal('Save up to 50 workspace views.');
  const views: HostWorkspaceView[] = [];
  for (const entry of value) {
    if (!isRecord(entry) || !isHostLayout(entry.layout))
      throw new Refusal('Choose a built-in layout for each saved workspace view.');
    const name = parseViewName(entry.name);
    // Compares with the views accepted so far, after trimming, so " Late" and "Late" clash. One
    // bad or repeated entry refuses the whole list.
    if (findHostWorkspaceView(views, name)) throw new Refusal('Use a different name for each saved workspace view.');
    views.push({
      name,
      layout: entry.layout,
      hostPreviewPosition: parsePreviewPosition(entry.hostPreviewPosition),
      hostPanelSizes: parsePanelSizes(entry.hostPanelSizes),
      hostVisiblePanels: parseVisiblePanels(entry.hostVisiblePanels),
    });
  }
  return views;
}

export function parseHostLayout(
  record: Readonly<Partial<Record<keyof HostLayoutSettings, unknown>>>,
): HostLayoutSettings {
  // The record may hold other settings as well; the result below names its members one by one, so
  // they don't get through.
  const layout: Readonly<Record<keyof HostLayoutSettings, unknown>> = { ...DEFAULT_HOST_LAYOUT, ...record };
  // An earlier release hid the preview by its position.
  const previewHidden = layout.hostPreviewPosition === 'hidden';
  // "hidden" becomes "above" here and switches the preview panel off in the result. Both halves
  // are needed: without the second, a preview that was hidden would appear again.
  const hostPreviewPosition = previewHidden ? 'above' : parsePreviewPosition(layout.hostPreviewPosition);
  const visiblePanels = parseVisiblePanels(layout.hostVisiblePanels);
  const hostPanelSizes = parsePanelSizes(layout.hostPanelSizes);
  const hostWorkspaceViews = parseHostWorkspaceViews(layout.hostWorkspaceViews);
  const hostWorkspaceViewName = selectedViewName(hostWorkspaceViews, layout.hostWorkspaceViewName);
  const { singerScreenEnabled, singerScreenPort } = layout;
  if (!isBoolean(singerScreenEnabled) || !isPort(singerScreenPort))
    throw new Refusal('Singer-screen sharing needs an enabled checkbox and a port from 1024 to 65535.');
  return {
    hostPreviewPosition,
    hostPanelSizes,
    hostVisiblePanels: previewHidden ? { ...visiblePanels, preview: false } : visiblePanels,
    hostWorkspaceViews,
    hostWorkspaceViewName,
    singerScreenEnabled,
    singerScreenPort,
  };
}

/**
 * An empty value means that no view is selected. Otherwise the name as the saved view holds it is
 * returned, not the one that was given, so " Late Show " selects "Late Show".
 */
function selectedViewName(views: readonly HostWorkspaceView[], value: unknown): string {
  if (value === '') return '';
  const view = findHostWorkspaceView(views, parseViewName(value));
  if (!view) throw new Refusal('Select an existing workspace view.');
  return view.name;
}
