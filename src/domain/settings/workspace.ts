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
