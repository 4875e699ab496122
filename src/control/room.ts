/*
 * Checks a request to start, stop or toggle the internet room, and picks the part of its status
 * that clients see. An action stands alone or, for start only, with a room code.
 */
import type { InternetRoomStatus } from '../bridges/internet-room.ts';
import { hasExactKeys, isRecord } from '../shared/record.ts';
import { validateSessionSlug } from '../shared/session-link.ts';
import { ControlError } from './protocol.ts';

export const CONTROL_ROOM_ACTIONS = ['start', 'stop', 'toggle'] as const;

/** Without a room code it starts with the one that the host window would suggest. */
export type ControlRoomAction =
  { readonly action: 'start'; readonly slug?: string } | { readonly action: 'stop' | 'toggle' };

export type ControlRoomView = Pick<
  InternetRoomStatus,
  'available' | 'state' | 'suggestedSlug' | 'slug' | 'joinUrl' | 'message'
>;

export function parseControlRoomAction(value: unknown): ControlRoomAction {
  if (isRecord(value)) {
    const { action, slug } = value;
    const isAlone = hasExactKeys(value, ['action']);
    if (isAlone && (action === 'start' || action === 'stop' || action === 'toggle')) return { action };
    // Stop and toggle with a code are refused, not carried out without it.
    const namesRoom = hasExactKeys(value, ['action', 'slug']) && typeof slug === 'string';
    // Null from validateSessionSlug means that it has no objection; 'api' is a code it refuses.
    if (namesRoom && action === 'start' && validateSessionSlug(slug) === null) return { action, slug };
  }
  throw new ControlError('invalid-request', 'Choose start with an optional room code, stop or toggle.');
}
