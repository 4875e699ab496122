import { listener, request } from './members.ts';
import type { RemoteGuestEntry } from './remote-guest-entry.ts';

export interface InternetRoomStatus {
  /** False: the application ends. */
  readonly available: boolean;
  readonly state: 'stopped' | 'starting' | 'online' | 'reconnecting' | 'failed' | 'stopping';
  /** The room code of the preferences; empty without one. */
  readonly suggestedSlug: string;
  /** The room code of the last start. */
  readonly slug: string | null;
  /** The room's own link, while phones reach the room. */
  readonly joinUrl: string | null;
  readonly guests: readonly RemoteGuestEntry[];
  /** One sentence for the host. */
  readonly message: string;
  /** The host may choose the file that gives this computer access. */
  readonly canImportConnection?: boolean;
  /** The singer screen is shared, or about to be. */
  readonly screenActive?: boolean;
  /** Where others watch it. */
  readonly screenUrl?: string | null;
}

/** The room that guests reach over the internet. */
export const internetRoom = {
  internetSessions: {
    status: request<readonly [], InternetRoomStatus>('host:internet-status'),
    subscribe: listener<readonly [status: InternetRoomStatus]>('host:internet-state'),
    start: request<readonly [room: { readonly slug: string }], void>('host:internet-start'),
    /** Starts it with the room code that is known, or ends it. */
    toggle: request<readonly [], void>('host:internet-toggle'),
    stop: request<readonly [], void>('host:internet-stop'),
    chooseConnectionFile: request<readonly [], void>('host:internet-choose-connection'),
    /** The room's own link, whatever the QR code leads to. */
    copyLink: request<readonly [], void>('host:internet-copy'),
    openShareLink: request<readonly [], void>('host:internet-open-share'),
    /** `source`: by what the host asked for the menu. */
    openShareMenu: request<readonly [source: 'mouse' | 'keyboard'], void>('host:internet-share-menu'),
    revokeGuest: request<readonly [singerId: string], void>('host:internet-revoke'),
    startScreen: request<readonly [], void>('host:internet-screen-start'),
    stopScreen: request<readonly [], void>('host:internet-screen-stop'),
    copyScreenLink: request<readonly [], void>('host:internet-screen-copy'),
  },
};
