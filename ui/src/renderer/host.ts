/*
 * Builds the object through which panels reach the bridge, the shared state, the notices and the
 * dialogs, and hands it to components by React context. Commands and saved settings go through
 * `runAction`, while views and dialogs change the state at once. Components read the state through
 * `useHostState`, which needs a `HostContext` provider above them.
 */
import { createContext, useContext } from 'react';
import type { HostCommand } from '../../../src/bridges/host-command.ts';
import type { SettingsPatch } from '../../../src/domain/settings/settings.ts';
import { createLiveRecord, type LiveRecord, useLiveRecord } from '../components/live-record.ts';
import type { PageBridge } from './page-bridge.ts';
import { createActionRunner, type RunAction } from './shell/action-runner.ts';
import { type DialogName, type DialogSubjects, withoutDialogs } from './shell/dialogs.ts';
import { type HostState, INITIAL_HOST_STATE, type View } from './shell/host-state.ts';
import { createNotices, type Notices } from './shell/notices.ts';

/** What every panel of the host window works with. */
export interface Host {
  readonly bridge: PageBridge;
  readonly state: LiveRecord<HostState>;
  readonly notices: Notices;
  readonly runAction: RunAction;
  /** Changes the show; the new one comes by itself. */
  sendCommand(command: HostCommand, successText: string | null): Promise<void>;
  saveSettings(patch: SettingsPatch): Promise<void>;
  openView(view: View): void;
  openDialog<Name extends DialogName>(name: Name, subject: DialogSubjects[Name]): void;
  closeDialog(name: DialogName): void;
}

export function createHost(bridge: PageBridge): Host {
  // Created first because notices and the action runner work on this same record.
  const state = createLiveRecord(INITIAL_HOST_STATE);
  const notices = createNotices(state);
  const runAction = createActionRunner(state, notices);
  return {
    bridge,
    state,
    notices,
    runAction,
    sendCommand: (command, successText) => runAction(() => bridge.command(command), successText),
    // The state takes the settings that the bridge answers with, not the patch, and only after the
    // save succeeded; a refused save leaves it as it was.
    saveSettings: (patch) => runAction(async () => state.change({ settings: await bridge.saveSettings(patch) }), null),
    openView: (view) => state.change({ view }),
    // The other open dialogs stay; one of the same name gets the new subject.
    openDialog: (name, subject) => state.change({ dialogs: { ...state.current.dialogs, [name]: subject } }),
    closeDialog: (name) => state.change({ dialogs: withoutDialogs(state.current.dialogs, [name]) }),
  };
}

/**
 * Null by default, so that `useHost` can tell a missing provider and throw.
 */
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
