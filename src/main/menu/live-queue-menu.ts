/*
 * Builds the menu items for the live queue from the state of the internet room. Each item sends a
 * `liveQueue` action through the given dispatch, and `origin` changes nothing but the wording of
 * the copy command.
 */
import type { MenuItem } from '../../platform/menus.ts';
import type { LiveQueueAction, LiveQueueMenuContext } from '../rooms/internet-room.ts';
import { type DispatchMenuAction, itemMakers } from './menu-items.ts';

/** Over the room's QR code the link is called a link. */
export function liveQueueMenu(
  { available, active, busy, shareable, showQr }: LiveQueueMenuContext,
  dispatch: DispatchMenuAction,
  origin: 'view' | 'qr',
): readonly MenuItem[] {
  const { item } = itemMakers(dispatch);
  // An item that can't be used now stays in its place, greyed out. While the room is busy the two
  // switches are off, but what needs only `shareable` can still be chosen.
  const choose = (label: string, action: LiveQueueAction, enabled: boolean) =>
    item(label, { type: 'liveQueue', action }, enabled);
  return [
    choose(`${active ? 'Disable' : 'Enable'} Dada Rorav Mode`, 'toggle', available && !busy),
    choose(`Copy ${origin === 'qr' ? 'Link' : 'URL'} To Clipboard`, 'copyLink', shareable),
    choose(`${showQr ? 'Hide' : 'Show'} QR Code Only`, 'toggleQr', active && !busy),
    choose('Open Dada Rorav URL', 'openLink', shareable),
    choose('Copy QR Code to Clipboard', 'copyQr', shareable),
  ];
}
