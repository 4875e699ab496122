/*
 * Shows control clients the state of the internet room and lets them start, stop or toggle it.
 * Both ways go through the same view, so a room that is unavailable refuses actions, too.
 */
import { ControlError } from '../../control/protocol.ts';
import type { ControlRoomAction, ControlRoomView } from '../../control/room.ts';
import { Refusal } from '../../shared/refusal.ts';
import { validSessionLink } from '../../shared/session-link.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';

export function roomForClients(running: Running, { internetRoom }: Uses<'internetRoom'>): ControlRoomView {
  const { relayOrigin } = running.deployment;
  if (running.shuttingDown || !internetRoom.client || relayOrigin === null) {
    throw new ControlError('unsupported', 'Remote rooms are unavailable.');
  }
  const { available, state, suggestedSlug, slug, joinUrl, message } = internetRoom.client.status();
  // The link is passed on only if it fits this room's code and the deployment's relay; otherwise
  // clients get null.
  const isOwnLink = validSessionLink(joinUrl, slug, relayOrigin);
  return { available, state, suggestedSlug, slug, joinUrl: isOwnLink ? joinUrl : null, message };
}

/** Nobody waits for the room: what becomes of it stands in its next views. */
export function steerRoom(
  running: Running,
  services: Uses<'internetRoom'>,
  request: ControlRoomAction,
): ControlRoomView {
  const { internetRoom } = services;
  const { state, suggestedSlug, slug } = roomForClients(running, services);
  if (state === 'starting' || state === 'stopping') {
    throw new ControlError('busy', 'Wait for the current room action to finish.');
  }
  const { isHeld } = internetRoom;
  // A toggle starts when no room is held and stops otherwise.
  const starts = request.action === 'start' || (request.action === 'toggle' && !isHeld);
  if (starts && isHeld) throw new ControlError('busy', 'End the current room before starting another.');
  // Only "start" may bring its own code. Without one, the suggested code is taken, then the
  // current one.
  const code = (request.action === 'start' && request.slug) || suggestedSlug || slug;
  if (starts && !code) throw new ControlError('invalid-request', 'Choose a room code in Dada Rorav.');
  // Not awaited, so a later failure can't reach the client and has to be caught here.
  (starts ? internetRoom.start({ slug: code }) : internetRoom.stop()).catch((error: unknown) => {
    // A refusal stands in the room's own message.
    if (!(error instanceof Refusal)) running.reportFault(error);
  });
  return roomForClients(running, services);
}
