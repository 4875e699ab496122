import type { WorkspaceMenuContext } from '../../../../src/bridges/shell.ts';
import { derived } from '../../components/live-record.ts';
import { type HostState, isBusy } from '../host/host-state.ts';
import { isImporting } from '../library/library-state.ts';
import { canPlay, canSeek, playingRequest } from '../playback/can-play.ts';

/** What the application's menu has to know to offer only what would work now. */
export const menuContext = derived(
  (state: HostState) => [
    isBusy(state) || state.importPickerOpen,
    Object.keys(state.dialogs).length > 0,
    isImporting(state),
    canPlay(state),
    state.show !== null,
    playingRequest(state) !== null,
    canSeek(state),
  ],
  (busy, modal, videoImportBlocked, canPlay, canStop, performanceActive, canSeek): WorkspaceMenuContext => ({
    busy,
    modal,
    videoImportBlocked,
    canPlay,
    canStop,
    performanceActive,
    canSeek,
  }),
);
