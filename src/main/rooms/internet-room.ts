export type LiveQueueAction = 'toggle' | 'copyLink' | 'toggleQr' | 'openLink' | 'copyQr';

export interface LiveQueueMenuContext {
  readonly available: boolean;
  /** Online, or reconnecting. */
  readonly active: boolean;
  /** Starting or stopping. */
  readonly busy: boolean;
  readonly shareable: boolean;
  readonly showQr: boolean;
}

/** The room that guests reach over the internet. */
export interface InternetRoom {
  readonly present: boolean;
  /** Where guests find the room; null: nowhere. */
  readonly guestAddress: string | null;
  menuContext(): LiveQueueMenuContext;
  runMenuAction(action: LiveQueueAction): Promise<void>;
  /** Announces the room on the local network as the preferences say. */
  updateBeacon(): void;
  /** True: the room and its announcement have ended. It has its own deadline of 5 seconds and never fails. */
  shutdown(): Promise<boolean>;
}

export const absentInternetRoom: InternetRoom = {
  present: false,
  guestAddress: null,
  menuContext: () => ({ available: false, active: false, busy: false, shareable: false, showQr: true }),
  async runMenuAction() {},
  updateBeacon() {},
  shutdown: async () => true,
};
