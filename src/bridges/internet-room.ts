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
