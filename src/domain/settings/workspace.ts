import { Refusal } from '../../shared/refusal.ts';
import { validateSessionSlug, validSessionLink } from '../../shared/session-link.ts';
import { isOneOf } from './admissible.ts';
import type { Appearance } from './vocabularies.ts';

/** In percent. */
export const HOST_ZOOM_LEVELS = [80, 90, 100, 110, 120, 130, 140] as const;
export type HostZoom = (typeof HOST_ZOOM_LEVELS)[number];

export interface MelvaneWorkspaceSettings {
  /** Empty, or the room code the host is known by. */
  readonly hostHandle: string;
  readonly hostSetupPending: boolean;
  readonly hostZoom: HostZoom;
  readonly showRoomQr: boolean;
  /** Empty: the QR code leads to the room itself. */
  readonly roomQrUrl: string;
}

export const DEFAULT_MELVANE_WORKSPACE: MelvaneWorkspaceSettings = {
  hostHandle: '',
  hostSetupPending: false,
  hostZoom: 100,
  showRoomQr: true,
  roomQrUrl: '',
};

const isHostZoom = isOneOf(HOST_ZOOM_LEVELS);

export function validateMelvaneWorkspace<R extends Readonly<Record<keyof MelvaneWorkspaceSettings, unknown>>>(
  record: R,
): asserts record is R & MelvaneWorkspaceSettings {
  const { hostHandle, hostSetupPending, hostZoom, showRoomQr, roomQrUrl } = record;
  if (typeof hostSetupPending !== 'boolean' || (hostHandle !== '' && validateSessionSlug(hostHandle) !== null)) {
    throw new Refusal('Choose a host handle with 3–48 lowercase letters, numbers and internal hyphens.');
  }
  if (!isHostZoom(hostZoom)) throw new Refusal('Choose a supported host zoom between 80% and 140%.');
  if (typeof showRoomQr !== 'boolean' || (roomQrUrl !== '' && publicRoomUrl(roomQrUrl) === null)) {
    throw new Refusal('Enter a public HTTP or HTTPS address for the room QR code.');
  }
}

/** An address that guests may be sent to, as a browser writes it. */
export function publicRoomUrl(value: unknown): string | null {
  if (typeof value !== 'string' || value.length > 500 || !/^[!-~\u0080-\uffff]*$/.test(value)) return null;
  const url = URL.parse(value);
  if (url === null || !['http:', 'https:'].includes(url.protocol) || url.username || url.password) return null;
  return url.href;
}

/** What the QR code needs to know of the internet room. */
export interface ShareableRoom {
  readonly state: string;
  readonly slug: string | null;
  readonly joinUrl: string | null;
}

/** Where the room's QR code leads: to the host's own address when there is one, else into the room. */
export function roomShareUrl(room: ShareableRoom | null, override: string, relayOrigin: string): string | null {
  if (room?.state !== 'online' || !validSessionLink(room.joinUrl, room.slug, relayOrigin)) return null;
  return override === '' ? room.joinUrl : publicRoomUrl(override);
}

export function resolveMelvaneTheme(appearance: Appearance, prefersDark: boolean): 'night' | 'day' {
  if (appearance !== 'system') return appearance;
  return prefersDark ? 'night' : 'day';
}
