/*
 * Answers the two things a phone asks of the relay: which room is behind a code, and a guest's
 * call to that room's host. A lookup gives the ids that the path of each later call must carry. A
 * call is checked here and then waits in the room's traffic until the host replies.
 */
import { isSecret } from '../../src/remote/credentials.ts';
import { GUEST_OPERATIONS, isGuestOperation } from '../../src/remote/guest-operations.ts';
import { type Answer, json, type Question, Refused, recordIn } from '../service/exchange.ts';
import type { Rooms } from './rooms.ts';

const LOOKUP = /^\/v1\/relay\/lookup\/([a-z\d-]+)$/;
const GUEST_CALL = /^\/v1\/relay\/rooms\/([\da-f-]+)\/([\da-f-]+)\/guest\/([a-z-]+)$/;

/** What phones ask. Null: something else was asked. */
export function answerPhone(rooms: Rooms, question: Question): Answer | Promise<Answer> | null {
  const { method, path } = question;
  const lookup = method === 'GET' && LOOKUP.exec(path);
  if (lookup) {
    const room = rooms.withCode(lookup[1] ?? '');
    const { roomId, generation, slug, expiresAt } = room;
    return json({ roomId, generation, slug, expiresAt, online: rooms.traffic(room).calls.hostIsThere });
  }
  const call = method === 'POST' && GUEST_CALL.exec(path);
  if (!call) return null;
  const [, roomId, generation, operation] = call;
  // Comes before the checks of the call itself, so a phone in an ended room hears 410 whatever it
  // asks.
  const room = rooms.opening(roomId, generation);
  if (!isGuestOperation(operation)) throw new Refused(404, 'There is no such operation.');
  const payload = recordIn(question.body);
  // The limit belongs to the operation and counts bytes, not characters: "é" is two.
  if (Buffer.byteLength(JSON.stringify(payload)) > GUEST_OPERATIONS[operation].mostBytes) {
    throw new Refused(413, 'The body is too large.');
  }
  const session = question.bearer;
  if (session !== null && !isSecret(session)) throw new Refused(400, 'This is no session.');
  return rooms.traffic(room).calls.ask({ operation, payload, ...(session && { session }) }, question.gone);
}
