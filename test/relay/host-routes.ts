/*
 * Maps the paths that hosts call to handlers that grant access, open a room, carry guest calls to
 * the host, take its replies and end the room. A computer first gets its access, then opens a
 * room, and from then on names that room with its id and generation. Nearly all handlers pass
 * through computerOf or roomOf, so the bearer is checked before the room is touched. The calls
 * themselves wait in the room's traffic, where polls fetch them and replies settle them.
 */
import { randomUUID } from 'node:crypto';
import { isSecret, isUuid } from '../../src/remote/credentials.ts';
import { hasExactKeys, isRecord } from '../../src/shared/record.ts';
import { validateSessionSlug } from '../../src/shared/session-link.ts';
import { type Answer, bodyWith, json, NOTHING, type Question, Refused, recordIn } from '../service/exchange.ts';
import type { RelayGuestReply } from './guest-calls.ts';
import type { Ledger, Room } from './ledger.ts';
import type { Rooms } from './rooms.ts';
import { hearScreen } from './shared-screen.ts';

/** How long access lasts that a computer gets by itself. */
const GRANT_MS = 60 * 60 * 1000;
const MOST_REPLY_BYTES = 2 * 1024 * 1024;

export interface HostRouteOptions {
  readonly origin: () => string;
  /** How long a poll waits for a call. */
  readonly pollMs: number;
  /**
   * If false, the next poll gives up the calls that an earlier one handed out and that are still
   * unanswered. A reply to them then finds nobody waiting and gets a 409.
   */
  readonly takesLateAnswers: boolean;
}

/** What hosts ask, each by its path. */
export function hostRoutes(ledger: Ledger, rooms: Rooms, { origin, pollMs, takesLateAnswers }: HostRouteOptions) {
  const computerOf = ({ bearer }: Question): string => {
    const owner = ledger.ownerOf(bearer);
    // The ledger stores owners as text, and the prefix tells computers from other holders of
    // access.
    if (!owner?.startsWith('computer ')) throw new Refused(401, 'The access has expired.');
    return owner;
  };
  const roomOf = (question: Question): Room => {
    const computer = computerOf(question);
    const { roomId, generation } = recordIn(question.body);
    const room = rooms.opening(roomId, generation);
    // A valid access is not enough: the room must have been opened by the same computer.
    if (room.computer !== computer) throw new Refused(403, 'The room belongs to another computer.');
    return room;
  };

  const routes: Readonly<Record<string, (question: Question) => Answer | Promise<Answer>>> = {
    '/v1/mobile/hosts'(question) {
      if (question.headers.origin !== origin()) throw new Refused(403, 'The origin is another one.');
      // An empty record gets a new random identity each time. With a proof the owner's name is the
      // same again, so a computer whose access ran out can get a new one and still reach its
      // rooms.
      if (question.body === '{}') return json(ledger.issue(`computer ${randomUUID()}`, GRANT_MS));
      const { deviceProof } = bodyWith(question, ['deviceProof']);
      if (!isSecret(deviceProof)) throw new Refused(400, 'This is no proof.');
      return json(ledger.issue(`computer ${deviceProof}`, GRANT_MS));
    },
    '/v1/relay/host/open'(question) {
      const computer = computerOf(question);
      const { slug, openId } = bodyWith(question, ['slug', 'openId']);
      // The slug's validation returns null when it finds nothing to object to.
      if (typeof slug !== 'string' || validateSessionSlug(slug) !== null || !isUuid(openId)) {
        throw new Refused(400, 'The code or the id is invalid.');
      }
      const discoverable = question.headers['x-qmr-room-discovery'] === 'yes';
      const { address } = question;
      const { roomId, generation, expiresAt } = rooms.openRoom({ slug, openId, computer, discoverable, address });
      return json({ roomId, generation, slug, publicUrl: `${origin()}/${slug}`, expiresAt, pollAfterMs: 0 });
    },
    async '/v1/relay/host/poll'(question) {
      const { roomId, generation } = roomOf(question);
      // The result is not needed, since roomOf has read both fields already; the call is there for
      // its check of the body.
      bodyWith(question, ['roomId', 'generation']);
      const { calls } = rooms.traffic(roomOf(question));
      // Must come before the poll, which takes calls off the queue: whatever is off the queue by
      // now was handed out earlier.
      if (!takesLateAnswers) calls.giveUpTaken();
      const requests = await calls.poll(pollMs, question.gone);
      // It may have ended meanwhile.
      rooms.opening(roomId, generation);
      return json({ roomId, generation, requests });
    },
    '/v1/relay/host/reply'(question) {
      const room = roomOf(question);
      const { responses } = bodyWith(question, ['roomId', 'generation', 'responses']);
      // The limit counts bytes and not characters, so text outside ASCII uses it up faster.
      if (Buffer.byteLength(question.body) > MOST_REPLY_BYTES) throw new Refused(413, 'The replies are too large.');
      if (!Array.isArray(responses) || responses.length === 0 || !responses.every(isReply)) {
        throw new Refused(400, 'These are no replies.');
      }
      // One awaited reply among them is enough for success; the others are ignored. Only when none
      // is awaited, as with a batch sent twice, does the host get the 409.
      if (!rooms.traffic(room).calls.reply(responses)) throw new Refused(409, 'Nobody waits for these replies.');
      return json({ ok: true });
    },
    '/v1/relay/host/close'(question) {
      const room = roomOf(question);
      bodyWith(question, ['roomId', 'generation']);
      rooms.end(room);
      return NOTHING;
    },
    '/v1/relay/host/screen': (question) => hearScreen(rooms, roomOf(question), question),
  };
  return routes;
}

/**
 * Guards the type for reply, which passes status and body on to the phone. Extra keys or a status
 * such as 500 make the whole batch invalid.
 */
function isReply(value: unknown): value is RelayGuestReply {
  return (
    isRecord(value) &&
    hasExactKeys(value, ['requestId', 'status', 'body']) &&
    isUuid(value.requestId) &&
    [200, 400, 409].includes(value.status as number)
  );
}
