/*
 * Answers the internet-session calls of the bridge by passing them to the `internetRoom` service
 * or to its current client. That client may be null, so it is looked up anew at each call and
 * never kept. Without one, the status is a fixed record, and calls are either refused or do
 * nothing.
 */
import type { internetRoom as channel, InternetRoomStatus } from '../../../bridges/internet-room.ts';
import type { Answers } from '../../../bridges/members.ts';
import { isText } from '../../../domain/settings/admissible.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { liveQueueMenu } from '../../menu/live-queue-menu.ts';
import type { DispatchMenuAction } from '../../menu/menu-items.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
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
export function internetRoomAnswers(
  running: Running,
  services: Uses<'internetRoom' | 'localShowPresence'>,
  dispatch: DispatchMenuAction,
): Answers<typeof channel> {
  const { internetRoom } = services;
  // Refuses during shutdown too, even while a client still exists, so that no screen sharing
  // begins as the application ends.
  const availableClient = () => {
    if (running.shuttingDown || !internetRoom.client) throw new Refusal('Internet sessions are unavailable.');
    return internetRoom.client;
  };

  // `start`, `toggle` and `stop` are passed on detached from the service, so they can't rely on it
  // as their `this`.
  return {
    internetSessions: {
      status: () => internetRoom.client?.status() ?? UNAVAILABLE,
      start: internetRoom.start,
      toggle: internetRoom.toggle,
      stop: internetRoom.stop,
      chooseConnectionFile: () => chooseConnectionFile(running, services),
      // With a client but no session online, this is refused, as `joinUrl` is null then.
      copyLink: () => internetRoom.client?.copyLink(),
      openShareLink: () => internetRoom.runMenuAction('openLink'),
      openShareMenu: async (source) => {
        if (source !== 'mouse' && source !== 'keyboard') throw new Refusal('Invalid Dada Rorav menu source.');
        const context = internetRoom.menuContext();
        if (!running.hostWindow || !context.shareable || !context.showQr) return;
        await running.desktop.popUpMenu(running.hostWindow, liveQueueMenu(context, dispatch, 'qr'));
      },
      revokeGuest: (singerId) => {
        // A first check only: the client also demands a UUID and an online session.
        if (!isSinger(singerId)) throw new Refusal('Choose a singer.');
        internetRoom.client?.revokeGuest(singerId);
      },
      startScreen: () => availableClient().startScreen(),
      // Doesn't go through `availableClient`, so sharing can still be stopped during shutdown.
      stopScreen: () => internetRoom.client?.stopScreen(),
      copyScreenLink: () => availableClient().copyScreenLink(),
    },
  };
}
