import { listener, request } from './members.ts';
import type { RemoteGuestEntry } from './remote-guest-entry.ts';

/** A network of this computer in which a room can open. */
export interface LanRoomInterface {
  readonly id: string;
  readonly label: string;
}

export interface LanRoomInvitation {
  readonly link: string;
  /** In epoch milliseconds. */
  readonly endsAt: number;
}

export interface LanRoomStatus {
  /** False: there are no rooms in this run, or the application ends. */
  readonly available: boolean;
  readonly room: 'closed' | 'opening' | 'open' | 'closing' | 'failed';
  /** The rest of the room is there only while it is open. */
  readonly roomId: string | null;
  readonly lanOrigin: string | null;
  /** The one that admits guests at this moment. */
  readonly invitation: LanRoomInvitation | null;
  readonly guests: readonly RemoteGuestEntry[];
  readonly interfaces: readonly LanRoomInterface[];
  /** What the host has to know; otherwise empty. */
  readonly message: string;
}

export interface LanRoomSettings {
  readonly interfaceId: string;
  readonly hostname: string;
  readonly port: number;
  /** The tokens of the last files that were chosen. */
  readonly certificateToken: string;
  readonly privateKeyToken: string;
}

export interface TlsFileSelection {
  readonly token: string;
  readonly label: string;
}

/** The room that guests reach in the venue's own network. */
export const lanRoom = {
  remote: {
    status: request<readonly [], LanRoomStatus>('host:remote-status'),
    subscribe: listener<readonly [status: LanRoomStatus]>('host:remote-status'),
    /** Null: none was chosen. */
    chooseCertificate: request<readonly [], TlsFileSelection | null>('host:remote-choose-certificate'),
    choosePrivateKey: request<readonly [], TlsFileSelection | null>('host:remote-choose-key'),
    openLan: request<readonly [settings: LanRoomSettings], void>('host:remote-open-lan'),
    closeRoom: request<readonly [], void>('host:remote-close'),
    /** Ends the one before, and gives the link. */
    createInvitation: request<readonly [seconds: number], string>('host:remote-invite'),
    copyInvitation: request<readonly [], void>('host:remote-copy'),
    revokeInvitations: request<readonly [], void>('host:remote-revoke-invites'),
    revokeGuest: request<readonly [singerId: string], void>('host:remote-revoke-guest'),
  },
};
