import {
  fitHostPanelSizes,
  HOST_PANEL_LIMITS,
  type HostPanelSizes,
} from '../../../../src/domain/settings/host-layout.ts';
import { derived } from '../../components/live-record.ts';
import type { HostState } from '../host/host-state.ts';

/** In page pixels. */
export interface PanelRange {
  readonly shown: number;
  readonly minimum: number;
  readonly maximum: number;
}

/** Wider than this the regions stand side by side. The style sheets say it too. */
const NARROW_WIDTH = 850;

export const isNarrow = ({ windowWidth }: HostState): boolean => windowWidth <= NARROW_WIDTH;

/** The queue lies low and wide under the main panel. */
export const isQueueBelow = (state: HostState): boolean => state.settings.layout === 'library' && !isNarrow(state);

/** What the wanted sizes come to in this window, and how far each can go. The wanted ones stay as they are. */
export const panelRanges = derived(
  (state: HostState) => [
    state.panelSizes,
    state.settings.hostVisiblePanels.navigation,
    isQueueBelow(state),
    state.windowWidth,
    state.windowHeight,
  ],
  (wanted, sidebarShown, queueBelow, width, height): Readonly<Record<keyof HostPanelSizes, PanelRange>> => {
    const fitted = fitHostPanelSizes(wanted, width, height, sidebarShown);
    const range = (panel: keyof HostPanelSizes, room: number): PanelRange => {
      const { minimum, maximum: most } = HOST_PANEL_LIMITS[panel];
      const maximum = Math.round(Math.max(minimum, Math.min(most, room)));
      return { shown: Math.min(fitted[panel], maximum), minimum, maximum };
    };
    const sidebar = range('sidebar', width * 0.24);
    const libraryQueue = range('libraryQueue', height * 0.45);
    return {
      sidebar,
      libraryQueue,
      queue: range('queue', width - (sidebarShown ? sidebar.shown : 0) - 324),
      preview: range('preview', queueBelow ? libraryQueue.shown - 100 : height * 0.4),
    };
  },
);
