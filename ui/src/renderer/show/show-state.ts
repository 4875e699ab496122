import type { ComingSongs } from '../../../../src/bridges/preparation.ts';
import type { ShowState } from '../../../../src/domain/show/state.ts';

export interface ShowPageState {
  /** Null until the first one has come. */
  readonly show: ShowState | null;
  /** Epoch milliseconds. Moves only while a start or a singer's return lies ahead. */
  readonly now: number;
  /** The highlighted turn of the rotation; empty: none. */
  readonly selectedRequestId: string;
  /** The turn that the host is giving another place; empty: none. */
  readonly movedRequestId: string;
  /** The list of singers leads to this one as soon as it is there; empty: to none. */
  readonly soughtSingerId: string;
  readonly comingSongs: ComingSongs;
}

export const INITIAL_SHOW_STATE: ShowPageState = {
  show: null,
  now: 0,
  selectedRequestId: '',
  movedRequestId: '',
  soughtSingerId: '',
  comingSongs: {},
};
