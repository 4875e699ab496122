import type { HostPanelSizes } from '../../../../src/domain/settings/host-layout.ts';
import { follow, type LiveRecord } from '../../components/live-record.ts';
import type { HostState } from './host-state.ts';
import { createNewestSave } from './newest-save.ts';
import type { Notices } from './notices.ts';
import type { PageSettings } from './page-settings.ts';

export interface PanelSizing {
  /** Shown at once, and not saved yet. */
  changePanelSize(panel: keyof HostPanelSizes, pixels: number): void;
  /** Also saves it, with those of the other panels. */
  commitPanelSize(panel: keyof HostPanelSizes, pixels: number): void;
}

export function createPanelSizing(state: LiveRecord<HostState>, settings: PageSettings, notices: Notices): PanelSizing {
  let saving = false;
  // Sizes may also come from Preferences, a saved view or the menu. What the host drags right now counts more.
  follow(
    state,
    (current) => [current.settings.hostPanelSizes],
    ([panelSizes]) => {
      if (!saving) state.change({ panelSizes });
      return undefined;
    },
  );
  const save = createNewestSave<HostPanelSizes>({
    save: (hostPanelSizes) => settings.write({ hostPanelSizes }),
    failed: () => notices.show('Could not save panel sizes. Try moving the separator again.', 'error'),
    ended: () => {
      saving = false;
    },
  });
  const changePanelSize: PanelSizing['changePanelSize'] = (panel, pixels) =>
    state.change({ panelSizes: { ...state.current.panelSizes, [panel]: pixels } });
  return {
    changePanelSize,
    commitPanelSize(panel, pixels) {
      changePanelSize(panel, pixels);
      saving = true;
      void save(state.current.panelSizes);
    },
  };
}
