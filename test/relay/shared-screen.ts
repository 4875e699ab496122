/*
 * Keeps at most one shared screen in a room's traffic and hands its latest picture to viewers. The
 * host's "start" puts a new record there, a "frame" replaces the picture and raises the sequence
 * by one, and "stop" clears the record. Viewers reach the same record through the room's code and
 * a secret, which is compared by its SHA-256. Earlier pictures are not kept, so a slow viewer
 * skips some.
 */
import { createHash } from 'node:crypto';
import { isUuid } from '../../src/remote/credentials.ts';
import { type Answer, bodyWith, json, NOTHING, type Question, Refused, recordIn } from '../service/exchange.ts';
import type { Room } from './ledger.ts';
import type { Rooms } from './rooms.ts';

const MOST_FRAME_BYTES = 262_144;

export interface SharedScreen {
  readonly streamId: string;
  /** The SHA-256 of the secret that viewers hold. */
  readonly viewerDigest: string;
  sequence: number;
  frame: Buffer | null;
}

/** What the host says about the screen that it shares. */
export function hearScreen(rooms: Rooms, room: Room, question: Question): Answer {
  const traffic = rooms.traffic(room);
  const { action, streamId } = recordIn(question.body);
  if (!isUuid(streamId)) throw new Refused(400, 'The stream has no id.');
  const common = ['roomId', 'generation', 'streamId', 'action'] as const;
  if (action === 'start') {
    const { viewerDigest } = bodyWith(question, [...common, 'viewerDigest']);
    if (typeof viewerDigest !== 'string' || !/^[\da-f]{64}$/.test(viewerDigest)) throw new Refused(400, 'No digest.');
    traffic.screen = { streamId, viewerDigest, sequence: 0, frame: null };
    return json({ ok: true });
  }
  const { screen } = traffic;
  if (screen?.streamId !== streamId) throw new Refused(404, 'There is no such stream.');
  if (action === 'stop') {
    bodyWith(question, common);
    traffic.screen = null;
    return NOTHING;
  }
  const { sequence, frame } = bodyWith(question, [...common, 'sequence', 'frame']);
  // A start sets 0, so the first frame must be 1. With 7 stored, 8 is taken, while a repeated 7 or
  // a 9 gets a 400.
  if (action !== 'frame' || sequence !== screen.sequence + 1) throw new Refused(400, 'This is not the next frame.');
  const picture = Buffer.from(String(frame), 'base64');
  const isJpeg = picture.subarray(0, 3).equals(Buffer.from([0xff, 0xd8, 0xff]));
  // Node skips characters that are not base64 instead of throwing. Encoding the bytes again and
  // comparing is what catches a malformed text, or a value that was no string.
  if (!isJpeg || picture.length > MOST_FRAME_BYTES || picture.toString('base64') !== frame) {
    throw new Refused(400, 'This is no picture.');
  }
  screen.sequence = sequence;
  screen.frame = picture;
  return NOTHING;
}

/** What a viewer sees who holds the secret. */
export function showScreen(rooms: Rooms, slug: string, { bearer, search }: Question): Answer {
  const { screen } = rooms.traffic(rooms.withCode(slug));
  const digest = createHash('sha256')
    .update(bearer ?? '')
    .digest('hex');
  // Without a screen the left side is undefined, so a missing share and a wrong secret get the
  // same 404.
  if (screen?.viewerDigest !== digest) throw new Refused(404, 'This screen is not shared.');
  // A viewer who names the current sequence gets an empty 204, as before the first frame.
  if (!screen.frame || search.get('after') === String(screen.sequence)) return NOTHING;
  const headers = { 'x-sequence': String(screen.sequence) };
  return { status: 200, type: 'image/jpeg', content: screen.frame, headers };
}
