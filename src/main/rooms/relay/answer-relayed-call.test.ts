import { randomUUID } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { type GuestAuthority, JoinRevisionConflict } from '../guests/guest-authority.ts';
import { answerRelayedCall } from './answer-relayed-call.ts';

const SECRET = 's'.repeat(43);
const joining = { joinId: 'join-one', resumeSecret: SECRET, name: 'Ann', expectedRevision: 7 };

const guests = {
  admissionInfo: vi.fn((invitation: unknown) => ({ invitation })),
  join: vi.fn(() => {
    throw new JoinRevisionConflict();
  }),
  snapshot: () => 'x'.repeat(2 * 1024 * 1024 - 1026),
  resume: () => 'ü'.repeat(1024 * 1024),
  outcome: () => null,
  applaud: async () => ({ ok: true, revision: 8 }),
  submitPhoto: async () => ({ ok: true, revision: 9 }),
} as unknown as GuestAuthority;

const answer = async (call: object) => {
  const requestId = randomUUID();
  const reply = await answerRelayedCall(guests, { requestId, payload: {}, ...call }, () => 'ours');
  expect(reply.requestId).toBe(requestId);
  return reply;
};
/** As JSON so many bytes. */
const commandOf = (bytes: number) => ({ command: 'x'.repeat(bytes - '{"command":""}'.length) });

test('phones come without an invitation, and get the answers of the room', async () => {
  expect(await answer({ operation: 'admission' })).toMatchObject({ status: 200, body: { invitation: 'ours' } });
  expect(await answer({ operation: 'join', payload: joining })).toMatchObject({
    status: 409,
    body: { error: 'REVISION_CONFLICT' },
  });
  expect(guests.join).toHaveBeenCalledWith('ours', ...Object.values(joining));
  const asked = { operation: 'outcome', payload: { commandId: 'command-1' }, session: SECRET };
  expect(await answer(asked)).toMatchObject({ status: 200, body: null });
  expect(await answer({ operation: 'snapshot', session: SECRET })).toMatchObject({ status: 200 });
  const photo = { operation: 'photo', payload: commandOf(351_599), session: SECRET };
  expect(await answer(photo)).toMatchObject({ status: 200, body: { revision: 9 } });
});

test.each<[string, object]>([
  ['brings an invitation of its own', { operation: 'admission', payload: { invitation: 'mine' } }],
  ['has a session too soon', { operation: 'admission', session: SECRET }],
  ['has no session', { operation: 'snapshot' }],
  ['has half a session', { operation: 'snapshot', session: SECRET.slice(1) }],
  ['asks for what there is not', { operation: 'toString' }],
  ['brings a list', { operation: 'admission', payload: [] }],
  ['has a fifth key', { operation: 'admission', more: 1 }],
  ['is too long', { operation: 'applause', payload: commandOf(8_193), session: SECRET }],
  ['is too long in bytes', { operation: 'resume', payload: { resumeSecret: 'ü'.repeat(4_096) } }],
  ['has too large a photo', { operation: 'photo', payload: commandOf(351_600), session: SECRET }],
  ['has too large an answer', { operation: 'resume', payload: { resumeSecret: SECRET } }],
])('a call that %s is refused, and its phone hears so', async (_, call) => {
  expect(await answer(call)).toMatchObject({ status: 400, body: { error: 'Request could not be completed.' } });
});
