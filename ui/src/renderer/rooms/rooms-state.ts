import type { TlsFileSelection } from '../../../../src/bridges/lan-room.ts';

/** How the room in the local network is to open, as far as the host has filled it in. */
export interface LanRoomDraft {
  readonly interfaceId: string;
  readonly hostname: string;
  readonly port: string;
  /** A file counts until a room has opened with it. */
  readonly certificate: TlsFileSelection | null;
  readonly privateKey: TlsFileSelection | null;
}

export interface RoomsState {
  /** Stays while the host looks at another view. */
  readonly lanRoomDraft: LanRoomDraft;
  /** What the host has opened in the view of the rooms: he comes back to show the code again. */
  readonly openRoomParts: readonly string[];
  /** Until then a press doesn't start or end Dada Rorav: it is under way, or the host's hand hasn't rested since. */
  readonly roomTogglesFrom: number;
}

export const INITIAL_ROOMS_STATE: RoomsState = {
  lanRoomDraft: { interfaceId: '', hostname: '', port: '8443', certificate: null, privateKey: null },
  openRoomParts: [],
  roomTogglesFrom: 0,
};
