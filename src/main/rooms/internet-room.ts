import { join } from 'node:path';
import { type InternetRoomStatus, internetRoom } from '../../bridges/internet-room.ts';
import { roomShareUrl } from '../../domain/settings/workspace.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { MobileRoomBeacon } from './beacon/mobile-room-beacon.ts';
import { CONNECTION_FILE } from './relay/connection-file.ts';
import { loadOrCreateRoomDeviceKey, ROOM_DEVICE_KEY_FILE } from './relay/device-key.ts';
import { InternetQueueClient } from './relay/internet-queue-client.ts';
import { createRoomSharing } from './relay/room-sharing.ts';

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
  /** Null: this build has no relay, and nothing offers the room. */
  readonly client: InternetQueueClient | null;
  /** Where guests find the room; null: nowhere. */
  readonly guestAddress: string | null;
  /** Something of a room is there, perhaps only at the relay. */
  readonly isHeld: boolean;
  open(): void;
  /** `room`: unparsed. */
  start(room: unknown): Promise<void>;
  stop(): Promise<void>;
  /** Starts it with the room code that is known, or ends it. */
  toggle(): Promise<void>;
  menuContext(): LiveQueueMenuContext;
  runMenuAction(action: LiveQueueAction): Promise<void>;
  /** Announces the room on the local network as the preferences say. */
  updateBeacon(): void;
  /** True: the room and its announcement have ended. It has its own deadline of 5 seconds and never fails. */
  shutdown(): Promise<boolean>;
}

export function createInternetRoom(
  running: Running,
  services: Uses<'localShowPresence' | 'remoteAuthority' | 'singerScreens'>,
): InternetRoom {
  const { profileFolder } = running;
  const beacon = new MobileRoomBeacon();
  let client: InternetQueueClient | null = null;
  /** The client tells of every change. To ask it for the menu and the displays would list all guests each time. */
  let published: InternetRoomStatus | null = null;

  const link = () => {
    const { relayOrigin } = running.deployment;
    if (running.shuttingDown || relayOrigin === null) return null;
    return roomShareUrl(published, running.settings.roomQrUrl, relayOrigin);
  };
  const sharing = createRoomSharing(running, link);

  const updateBeacon = () => {
    const { mobileRoomDiscovery, melvaneName: name } = running.settings;
    const url = mobileRoomDiscovery && published?.state === 'online' ? published.joinUrl : null;
    beacon.announce(url === null ? null : { url, name });
  };
  const publish = (status: InternetRoomStatus) => {
    published = status;
    services.localShowPresence.setInternetActive(status.state !== 'stopped');
    running.refreshMenu();
    updateBeacon();
    running.tellHost(internetRoom.internetSessions.subscribe, status);
    running.publishDisplay();
  };

  const activeClient = () => {
    if (running.shuttingDown || client === null) throw new Refusal('Remote rooms are unavailable.');
    return client;
  };
  const start = async (room: unknown) => {
    try {
      const starting = activeClient();
      await starting.start(room);
      // The host may have ended it meanwhile.
      if (starting.status().state === 'online') running.diagnostics.record('room-online');
    } catch (error) {
      running.diagnostics.record('room-start-failed');
      throw error;
    }
  };
  const stop = async () => {
    const stopping = activeClient();
    // A room that has failed is ended also when nothing is left of it: the host can't start another one before.
    if (stopping.status().state === 'stopped' && !stopping.needsShutdownWait()) return;
    await stopping.stop();
    running.diagnostics.record('room-ended');
  };
  const toggle = async () => {
    const toggled = activeClient();
    const { state, suggestedSlug, slug } = toggled.status();
    if (state === 'starting' || state === 'stopping') {
      throw new Refusal('Wait for the current room action to finish.');
    }
    if (toggled.needsShutdownWait()) return stop();
    const code = suggestedSlug || slug;
    if (!code) throw new Refusal('Choose a room code in Dada Rorav.');
    await start({ slug: code });
  };

  const menuContext = (): LiveQueueMenuContext => {
    const state = published?.state ?? 'stopped';
    return {
      available: client !== null && !running.shuttingDown,
      active: state === 'online' || state === 'reconnecting',
      busy: state === 'starting' || state === 'stopping',
      shareable: client !== null && link() !== null,
      showQr: running.settings.showRoomQr,
    };
  };
  const toggleQr = async () => {
    await running.changeSettings(({ showRoomQr }) => {
      const { active, busy } = menuContext();
      return active && !busy ? { showRoomQr: !showRoomQr } : null;
    });
  };
  const actions: Readonly<Record<LiveQueueAction, () => Promise<void>>> = { toggle, toggleQr, ...sharing };

  return {
    get client() {
      return client;
    },
    get guestAddress() {
      return client && link();
    },
    get isHeld() {
      return client?.needsShutdownWait() ?? false;
    },
    open() {
      const { relayOrigin, screenViewerOrigin } = running.deployment;
      if (relayOrigin === null) return;
      client = new InternetQueueClient({
        relayOrigin,
        screenViewerOrigin,
        authority: services.remoteAuthority,
        connectionFile: join(profileFolder, CONNECTION_FILE),
        deviceProof: () => loadOrCreateRoomDeviceKey(join(profileFolder, ROOM_DEVICE_KEY_FILE)),
        suggestedSlug: () => running.settings.hostHandle,
        isDiscoverable: () => running.settings.mobileRoomDiscovery,
        publish,
        writeClipboard: (text) => running.desktop.clipboard.writeText(text),
        screenFrame: () => services.singerScreens.roomFrame(),
      });
    },
    start,
    stop,
    toggle,
    menuContext,
    runMenuAction: (action) => actions[action](),
    updateBeacon,
    async shutdown() {
      beacon.announce(null);
      return client?.shutdown() ?? true;
    },
  };
}
