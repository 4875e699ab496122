/*
 * Pins down what the two guest transports and the room lookup send, accept and refuse, with the
 * global fetch replaced by one shared mock. A test first sets the mock's reply, then calls a
 * transport or the lookup and checks the result, the error or the number of requests. The LAN
 * transport is built once, while `relay` builds a new one at each call, because a relay transport
 * remembers that its session has ended.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { MAX_PHOTO_BODY_BYTES } from '../../../../../src/remote/guest-photo.ts';
import { GuestJoinConflict, GuestRefused, type GuestTransport } from './guest-transport.ts';
import { createLanGuestTransport } from './lan-transport.ts';
import { lookupRelayRoom, type RelayRoomLookup } from './relay-lookup.ts';
import { createRelayGuestTransport, RelaySessionEnded } from './relay-transport.ts';

const ORIGIN = 'https://rooms.example';
const SESSION = 's'.repeat(43);
/**
 * The lookup test expects exactly these fields back, so a field added here must also be one that
 * the lookup returns.
 */
const ROOM: RelayRoomLookup = {
  roomId: '0b0e8d2c-91c4-4f0e-9d57-2a4d3a3b6a11',
  generation: '5a1c7f36-0f6b-4b9e-8c52-6f1d7e2b9c20',
  slug: 'the-anchor',
  expiresAt: Date.now() + 3_600_000,
  online: true,
};

const fetched = vi.fn<typeof fetch>();
vi.stubGlobal('fetch', fetched);
// Replies and call counts would otherwise leak into the next test, and so would the fake timers if
// their test failed halfway.
afterEach(() => {
  vi.useRealTimers();
  fetched.mockReset();
});

/**
 * The body of a Response can be read only once, so tests that ask repeatedly build a new one
 * through `mockImplementation`.
 */
const json = (body: unknown, status = 200, headers = {}) =>
  new Response(JSON.stringify(body), { status, headers: { 'Content-Type': 'application/json', ...headers } });

const lan = createLanGuestTransport(ORIGIN);
const relay = () => createRelayGuestTransport(ORIGIN, ROOM, () => {});

test('a room in the local network is asked at the page’s own origin', async () => {
  fetched.mockResolvedValue(json({ any: 'form' }));
  expect(await lan('outcome', { commandId: 'a' }, SESSION)).toEqual({ any: 'form' });
  expect(fetched).toHaveBeenCalledWith(
    `${ORIGIN}/api/v1/outcome`,
    expect.objectContaining({
      method: 'POST',
      credentials: 'omit',
      redirect: 'error',
      body: '{"commandId":"a"}',
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${SESSION}` },
    }),
  );
  // Plain http, a trailing slash and a missing scheme each make the factory itself throw, before
  // there is a transport to ask with.
  for (const origin of ['http://rooms.example', `${ORIGIN}/`, 'rooms.example']) {
    expect(() => createLanGuestTransport(origin)).toThrow();
  }
});

test('a room over the internet gets no invitation', async () => {
  fetched.mockResolvedValue(json({ showId: 'the-show', hostEpoch: 'the-epoch', revision: 3 }));
  // The invitation is handed in like on the LAN, but the relay transport leaves it out: the body
  // sent is `{}`.
  expect(await relay()('admission', { invitation: '' })).toEqual({
    showId: 'the-show',
    hostEpoch: 'the-epoch',
    revision: 3,
  });
  expect(fetched).toHaveBeenCalledWith(
    `${ORIGIN}/v1/relay/rooms/${ROOM.roomId}/${ROOM.generation}/guest/admission`,
    expect.objectContaining({ body: '{}' }),
  );
});

const conflict = { error: 'REVISION_CONFLICT' };
// On the LAN the error code decides, whatever stands beside it. The relay's answer must have
// exactly this form and status 409, or it is an ordinary failure.
test.each<[string, () => GuestTransport, Response, boolean]>([
  ['on the LAN', () => lan, json(conflict, 409), true],
  ['on the LAN, with more beside it', () => lan, json({ ...conflict, more: 1 }, 409), true],
  ['on the LAN, with another error', () => lan, json({ error: 'other' }, 409), false],
  ['over the relay', relay, json(conflict, 409), true],
  ['over the relay, with more beside it', relay, json({ ...conflict, more: 1 }, 409), false],
  ['over the relay, with another status', relay, json(conflict, 400), false],
])('a join that the show overtook is told apart %s', async (_, transport, reply, isConflict) => {
  fetched.mockResolvedValue(reply);
  // Turns the rejection into a value whose class can be checked; a join that succeeded would fail
  // at the next line.
  const error = await transport()('join', {}).catch((thrown: unknown) => thrown);
  expect(error).toBeInstanceOf(Error);
  expect(error instanceof GuestJoinConflict).toBe(isConflict);
});

// Status 400 gives a `GuestRefused`; 429 and 503 must not, so that a passing trouble isn't taken
// for the room's own answer.
test.each([
  [400, true],
  [429, false],
  [503, false],
])('only the room itself refuses a guest: %i', async (status, isRefusal) => {
  fetched.mockImplementation(async () => json({}, status));
  for (const transport of [lan, relay()]) {
    const error = await transport('resume', {}).catch((thrown: unknown) => thrown);
    expect(error instanceof GuestRefused).toBe(isRefusal);
  }
});

test('a photo waits until the host has read that of another guest', async () => {
  const done = { ok: true, revision: 3 };
  // Two replies of 429 are waited out and the third attempt brings the result. A snapshot that
  // meets nothing but 429 fails instead.
  fetched.mockResolvedValueOnce(json({}, 429)).mockResolvedValueOnce(json({}, 429)).mockResolvedValueOnce(json(done));
  expect(await lan('photo', { command: {} }, SESSION)).toEqual(done);
  fetched.mockResolvedValue(json({}, 429));
  await expect(lan('snapshot', {}, SESSION)).rejects.toThrow();
});

test('an answer that never comes is given up after 20 seconds', async () => {
  vi.useFakeTimers();
  // This promise never settles, so only the transport's own time limit can end the wait.
  fetched.mockReturnValue(new Promise(() => {}));
  for (const transport of [lan, relay()]) {
    const asked = transport('resume', {}).catch(() => 'given up');
    await vi.advanceTimersByTimeAsync(19_999);
    // The race takes the first entry that has settled: the plain string wins only while `asked` is
    // still pending after 19,999 ms.
    expect(await Promise.race([asked, 'still waiting'])).toBe('still waiting');
    await vi.advanceTimersByTimeAsync(1);
    expect(await asked).toBe('given up');
    // The request itself is cancelled too, not merely left behind.
    expect(fetched.mock.lastCall?.[1]?.signal?.aborted).toBe(true);
  }
});

test('once the session has ended nothing more is asked', async () => {
  const onEnded = vi.fn();
  const transport = createRelayGuestTransport(ORIGIN, ROOM, onEnded);
  fetched.mockResolvedValue(json({}, 410));
  // The first operation meets the 410; the second is rejected from memory, hence one request and
  // one call of `onEnded` for both.
  for (const operation of ['snapshot', 'outcome'] as const) {
    await expect(transport(operation, {}, SESSION)).rejects.toThrow(RelaySessionEnded);
  }
  expect(fetched).toHaveBeenCalledTimes(1);
  expect(onEnded).toHaveBeenCalledTimes(1);

  // A room whose time is up at this very moment counts as ended, without a request: the count
  // stays at 1.
  const expired = createRelayGuestTransport(ORIGIN, { ...ROOM, expiresAt: Date.now() }, onEnded);
  await expect(expired('resume', {})).rejects.toThrow(RelaySessionEnded);
  expect(fetched).toHaveBeenCalledTimes(1);
});

test('what is too long is neither sent nor read', async () => {
  const photoOf = (bytes: number) => {
    // The JSON around the empty photo takes 26 characters, so the filler of one-byte letters
    // brings the body to exactly `bytes`.
    const around = JSON.stringify({ command: { dataUrl: '' } }).length;
    return { command: { dataUrl: 'x'.repeat(bytes - around) } };
  };
  fetched.mockImplementation(async () => json({ ok: true, revision: 1 }));
  await expect(relay()('photo', photoOf(MAX_PHOTO_BODY_BYTES), SESSION)).resolves.toEqual({ ok: true, revision: 1 });
  await expect(relay()('photo', photoOf(MAX_PHOTO_BODY_BYTES + 1), SESSION)).rejects.toThrow();
  // Two bytes each.
  await expect(relay()('request', { command: 'é'.repeat(4096) }, SESSION)).rejects.toThrow();
  // Only the photo at the exact limit went out. The 4096 accented letters alone make 8192 bytes,
  // though a count of characters would give half.
  expect(fetched).toHaveBeenCalledTimes(1);

  // Four letters and 2,097,149 spaces make 2 MiB and one byte. It is still valid JSON, so only its
  // length can be the reason to refuse it.
  const long = new Response(`null${' '.repeat(2 * 1024 * 1024 - 3)}`, {
    headers: { 'Content-Type': 'application/json' },
  });
  fetched.mockResolvedValue(long);
  await expect(relay()('outcome', { commandId: 'a' }, SESSION)).rejects.toThrow('too long');
});

// The last reply is a quoted string around a byte that UTF-8 never contains; a lenient decoder
// would replace it and let the answer through.
test.each<[string, Response]>([
  ['text', new Response('null', { headers: { 'Content-Type': 'text/plain' } })],
  ['no body', new Response(null, { status: 204 })],
  [
    'a damaged letter',
    new Response(new Uint8Array([34, 255, 34]), { headers: { 'Content-Type': 'application/json' } }),
  ],
])('the relay’s answer is refused: %s', async (_, reply) => {
  fetched.mockResolvedValue(reply);
  await expect(relay()('outcome', { commandId: 'a' }, SESSION)).rejects.toThrow();
});

test('a room is looked up by its code', async () => {
  fetched.mockImplementation(async () => json({ ...ROOM, more: 'is ignored' }));
  expect(await lookupRelayRoom(ORIGIN, 'the-anchor')).toEqual(ROOM);
  // The reply is well formed but names the room `the-anchor`, so it doesn't answer the code asked
  // for.
  await expect(lookupRelayRoom(ORIGIN, 'another-room')).rejects.toThrow();
  expect(fetched).toHaveBeenCalledTimes(2);
  // These codes are turned down before anything is fetched, which is why the count stays at 2.
  for (const code of ['app', 'singer', 'ab']) await expect(lookupRelayRoom(ORIGIN, code)).rejects.toThrow();
  expect(fetched).toHaveBeenCalledTimes(2);
});

// Each reply departs from a good one in a single respect. The first has a valid body and fails by
// its status alone; in the last, JSON drops the undefined field.
test.each<[string, Response]>([
  ['no open room', json(ROOM, 404)],
  ['one that has expired', json({ ...ROOM, expiresAt: Date.now() - 1 })],
  ['ids of another form', json({ ...ROOM, roomId: 'room-1' })],
  ['not whether the host is there', json({ ...ROOM, online: undefined })],
])('the lookup fails when the relay tells of %s', async (_, reply) => {
  fetched.mockResolvedValue(reply);
  await expect(lookupRelayRoom(ORIGIN, 'the-anchor')).rejects.toThrow();
});
