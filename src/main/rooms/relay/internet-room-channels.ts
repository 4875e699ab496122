import { internetRoom as channel, type InternetRoomStatus } from '../../../bridges/internet-room.ts';
import { isText } from '../../../domain/settings/admissible.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { liveQueueMenu } from '../../menu/live-queue-menu.ts';
import type { DispatchMenuAction } from '../../menu/menu-items.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import type { WindowChannels } from '../../window-channels.ts';
import { chooseConnectionFile } from './choose-connection-file.ts';

const UNAVAILABLE: InternetRoomStatus = {
  available: false,
  state: 'failed',
  suggestedSlug: 'tarnwick',
  slug: null,
  joinUrl: null,
  guests: [],
  message: 'Internet sessions are unavailable. Reopen the app after checking its installation.',
};

const isSinger = isText(500);

/** `dispatch`: what the application's menu does with a choice. */
export function serveInternetRoom(
  channels: WindowChannels,
  running: Running,
  services: Uses<'internetRoom' | 'localShowPresence'>,
  dispatch: DispatchMenuAction,
): void {
  const { internetRoom } = services;
  const { internetSessions } = channel;
  const availableClient = () => {
    if (running.shuttingDown || !internetRoom.client) throw new Refusal('Internet sessions are unavailable.');
    return internetRoom.client;
  };

  channels.serve(internetSessions.status, () => internetRoom.client?.status() ?? UNAVAILABLE);
  channels.serve(internetSessions.start, internetRoom.start);
  channels.serve(internetSessions.toggle, internetRoom.toggle);
  channels.serve(internetSessions.stop, internetRoom.stop);
  channels.serve(internetSessions.chooseConnectionFile, () => chooseConnectionFile(running, services));
  channels.serve(internetSessions.copyLink, () => internetRoom.client?.copyLink());
  channels.serve(internetSessions.openShareLink, () => internetRoom.runMenuAction('openLink'));
  channels.serve(internetSessions.openShareMenu, async (source) => {
    if (source !== 'mouse' && source !== 'keyboard') throw new Refusal('Invalid Dada Rorav menu source.');
    const context = internetRoom.menuContext();
    if (!running.hostWindow || !context.shareable || !context.showQr) return;
    await running.desktop.popUpMenu(running.hostWindow, liveQueueMenu(context, dispatch, 'qr'));
  });
  channels.serve(internetSessions.revokeGuest, (singerId) => {
    if (!isSinger(singerId)) throw new Refusal('Choose a singer.');
    internetRoom.client?.revokeGuest(singerId);
  });
  channels.serve(internetSessions.startScreen, () => availableClient().startScreen());
  channels.serve(internetSessions.stopScreen, () => internetRoom.client?.stopScreen());
  channels.serve(internetSessions.copyScreenLink, () => availableClient().copyScreenLink());
}
