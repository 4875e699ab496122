import { listener, request } from './members.ts';

export interface DesktopUpdateSnapshot {
  /** "unavailable": this build can't update. "idle": nothing is known yet. */
  readonly phase: 'unavailable' | 'idle' | 'checking' | 'available' | 'downloaded' | 'current' | 'error';
  /** The release on offer. */
  readonly version?: string;
  /** "Upgrade Now" can install it. */
  readonly installable?: boolean;
  /** For the host, in place of what the page would say of the phase. */
  readonly message?: string;
}

/** Null: this build has nothing that could do it. */
type Answer = DesktopUpdateSnapshot | null;

export const desktopUpdates = {
  desktopUpdateStatus: request<readonly [], DesktopUpdateSnapshot>('host:desktop-update-status'),
  checkDesktopUpdate: request<readonly [], Answer>('host:desktop-update-check'),
  downloadDesktopUpdate: request<readonly [], Answer>('host:desktop-update-download'),
  installDesktopUpdate: request<readonly [], void>('host:desktop-update-install'),
  revealDesktopUpdate: request<readonly [], void>('host:desktop-update-reveal'),
  onDesktopUpdate: listener<readonly [snapshot: DesktopUpdateSnapshot]>('host:desktop-update-state'),
};
