import { INITIAL_STORE_STATE, type StoreState } from '../collections/store-state.ts';
import { INITIAL_LIBRARY_STATE, type LibraryState } from '../library/library-state.ts';
import { INITIAL_PLAYBACK_STATE, type PlaybackState } from '../playback/playback-state.ts';
import { INITIAL_PROVIDERS_STATE, type ProvidersState } from '../providers/providers-state.ts';
import { INITIAL_ROOMS_STATE, type RoomsState } from '../rooms/rooms-state.ts';
import { INITIAL_SHOW_STATE, type ShowPageState } from '../show/show-state.ts';
import { INITIAL_SHELL_STATE, type ShellState } from './shell-state.ts';

/** What the regions of the host window share, each capability's part in its own folder. */
export interface HostState
  extends ShellState,
    ShowPageState,
    PlaybackState,
    LibraryState,
    StoreState,
    RoomsState,
    ProvidersState {}

export const INITIAL_HOST_STATE: HostState = {
  ...INITIAL_SHELL_STATE,
  ...INITIAL_SHOW_STATE,
  ...INITIAL_PLAYBACK_STATE,
  ...INITIAL_LIBRARY_STATE,
  ...INITIAL_STORE_STATE,
  ...INITIAL_ROOMS_STATE,
  ...INITIAL_PROVIDERS_STATE,
};

/** An action is running: most buttons and keys wait. */
export const isBusy = (state: HostState): boolean => state.actionsRunning > 0;
