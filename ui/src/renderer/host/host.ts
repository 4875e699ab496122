import { createContext, useContext } from 'react';
import type { HostBridge } from '../../../../src/bridges/host-bridge.ts';
import type { HostCommand } from '../../../../src/bridges/host-command.ts';
import type { SettingsPatch } from '../../../../src/domain/settings/settings.ts';
import { createLiveRecord, type LiveRecord, useLiveRecord } from '../../components/live-record.ts';
import { createVolume } from '../playback/volume.ts';
import { type AddNewcomer, createNewcomers } from '../show/newcomers.ts';
import { type ActionRunner, createActionRunner } from './action-runner.ts';
import { createDialogs, type OpenDialogAbout } from './dialogs.ts';
import { type HostState, INITIAL_HOST_STATE } from './host-state.ts';
import { createNavigation, type Navigation } from './navigation.ts';
import { createNotices, type Notices } from './notices.ts';
import { createPageSettings, type PageSettings } from './page-settings.ts';
import { createPanelSizing, type PanelSizing } from './panel-sizing.ts';

/** What every panel of the host window works with. */
export interface Host extends ActionRunner, Navigation, PanelSizing {
  readonly bridge: HostBridge;
  readonly state: LiveRecord<HostState>;
  readonly notices: Notices;
  readonly settings: PageSettings;
  /** Changes the show; the new one comes by itself. */
  sendCommand(command: HostCommand, successText: string | null): Promise<void>;
  /** As an action: busy, then a notice if it failed. To tell of a failure yourself take `settings.write`. */
  saveSettings(patch: SettingsPatch): Promise<void>;
  /** From 0 to 1; shown at once and saved as fast as it can be. */
  setVolume(volume: number): void;
  readonly addNewcomer: AddNewcomer;
  openDialog: OpenDialogAbout;
  /** Asks yes or no; no is what happens by itself. `action` stands on the button that says yes. */
  confirm(text: string, action: string): Promise<boolean>;
}

export function createHost(bridge: HostBridge): Host {
  const state = createLiveRecord(INITIAL_HOST_STATE);
  const notices = createNotices(state);
  const runner = createActionRunner(state, notices);
  const settings = createPageSettings(bridge, state);

  const openDialog = createDialogs(state);

  return {
    bridge,
    state,
    notices,
    settings,
    ...runner,
    ...createNavigation(state, settings, notices, openDialog),
    ...createPanelSizing(state, settings, notices),
    setVolume: createVolume(state, settings, notices),
    addNewcomer: createNewcomers(bridge, state),
    openDialog,
    sendCommand: (command, successText) => runner.runAction(() => bridge.command(command), successText),
    saveSettings: (patch) =>
      runner.runAction(async () => {
        try {
          await settings.write(patch);
        } catch (error) {
          // The menu has marked the new value already.
          await bridge.refreshMenu().catch(() => {});
          throw error;
        }
      }, null),
    confirm: (text, action) =>
      new Promise((resolve) => {
        const answer = (agreed: boolean) => {
          close();
          resolve(agreed);
        };
        state.current.dialogs.question?.answer(false);
        const close = openDialog('question', { text, action, answer });
      }),
  };
}

export const HostContext = createContext<Host | null>(null);

export function useHost(): Host {
  const host = useContext(HostContext);
  if (!host) throw new Error('This component stands outside the host window.');
  return host;
}

/** A part of what the window shares: the component is drawn again only when this part is another one. */
export function useHostState<Part>(select: (state: HostState) => Part): Part {
  return useLiveRecord(useHost().state, select);
}
