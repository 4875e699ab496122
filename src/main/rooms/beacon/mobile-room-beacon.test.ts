/*
 * Tests the beacon twice: in a made-up network, where the test fires the responder's events and
 * sets the clock by hand, and in the real one, where a second socket plays the device that looks
 * for a room. The table in between covers how a venue's name is cut to fit a DNS label.
 */
import { createSocket } from 'node:dgram';
import { networkInterfaces } from 'node:os';
import { decode, encode, type Packet } from 'dns-packet';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { mobileBeaconLabel } from './announced-records.ts';
import { MobileRoomBeacon } from './mobile-room-beacon.ts';
import { openResponder, type ResponderEvents } from './multicast-responder.ts';

const ROOM = { url: 'https://relay.example/friday-night', name: "Joe's Bar. Friday" };

afterEach(() => vi.useRealTimers());

// Bytes count, not characters: "é" takes two, so "aé" needs three and loses its end, and a
// microphone takes four, so only one fits into five. A name of nothing but spaces falls back to
// the default.
test.each([
  ["Joe's Bar. Friday", 63, "Joe's Bar- Friday"],
  ['   ', 63, 'QMR Karaoke'],
  ['aé', 2, 'a'],
  ['🎤🎤', 5, '🎤'],
])('the venue %j fits %i bytes as %j', (name, mostBytes, label) => {
  expect(mobileBeaconLabel(name, mostBytes)).toBe(label);
});

/** A network in which nothing is sent. */
function makeNetwork() {
  // Holds what is open at the moment: opening adds an address and closing removes it.
  const places = new Map<string, { events: ResponderEvents; sent: number }>();
  // `nowMs` stands apart from the fake timers. Advancing those fires the intervals, but doesn't
  // move the clock that the pause between answers is measured with.
  const network = { addresses: ['192.168.1.9'], places, nowMs: 0 };
  const beacon = new MobileRoomBeacon({
    addresses: async () => network.addresses,
    openResponder(address, events) {
      const place = { events, sent: 0 };
      places.set(address, place);
      return {
        send: () => {
          place.sent++;
        },
        close: () => {
          places.delete(address);
        },
      };
    },
    now: () => network.nowMs,
  });
  // Stops the intervals and closes what is still open, even if the test fails halfway.
  onTestFinished(() => beacon.announce(null));
  return { network, beacon, sentFrom: (address: string) => places.get(address)?.sent };
}

test('it follows the addresses, and asks are answered four times a second at most', async () => {
  vi.useFakeTimers();
  const { network, beacon, sentFrom } = makeNetwork();
  beacon.announce(ROOM);
  // Advancing by nothing lets the promise of the addresses settle, after which the responder is
  // open.
  await vi.advanceTimersByTimeAsync(0);
  const first = network.places.get('192.168.1.9');
  first?.events.ready();
  expect(sentFrom('192.168.1.9')).toBe(1);
  // The first answer went out at 0. At 100 the pause of 250 isn't over, at 260 it is, and at 300
  // only 40 have passed since then: one more answer. The capitals show that case doesn't matter,
  // and the printer's name isn't the beacon's.
  for (const nowMs of [100, 260, 300]) {
    network.nowMs = nowMs;
    first?.events.asked(['_QMR-Karaoke._tcp.local']);
    first?.events.asked(['_printer._tcp.local']);
  }
  expect(sentFrom('192.168.1.9')).toBe(2);

  // At the next look the old address is gone and the public one is passed over, which leaves the
  // private one.
  network.addresses = ['8.8.8.8', '10.0.0.4'];
  await vi.advanceTimersByTimeAsync(30_000);
  expect([...network.places.keys()]).toEqual(['10.0.0.4']);
  network.places.get('10.0.0.4')?.events.failed();
  expect(network.places.size).toBe(0);
  // A failed responder isn't reopened at once, but when the addresses are looked up again.
  await vi.advanceTimersByTimeAsync(30_000);
  expect([...network.places.keys()]).toEqual(['10.0.0.4']);

  const same = network.places.get('10.0.0.4');
  // A copy with the same values must not reopen anything, so the place has to be the very same
  // object.
  beacon.announce({ ...ROOM });
  expect(network.places.get('10.0.0.4')).toBe(same);
  beacon.announce(null);
  expect(network.places.size).toBe(0);
});

const own = Object.values(networkInterfaces())
  .flatMap((entries) => entries ?? [])
  .find(({ internal, family }) => !internal && family === 'IPv4')?.address;

test.skipIf(own === undefined)(
  'another device asks in the network and gets the link, whatever else is sent',
  async () => {
    const address = own ?? '';
    // The beacon binds the same port on the same computer, which works only if both sockets share
    // it.
    const device = createSocket({ type: 'udp4', reuseAddr: true });
    onTestFinished(() => void device.close());
    const { promise, resolve } = Promise.withResolvers<Packet>();
    device.on('message', (message) => {
      // What this socket sends to the group can come back to it. "rubbish" has seven bytes, and
      // decoding it would throw.
      if (message.length < 20) return;
      const packet = decode(message);
      // Other rooms may be announced in the same network.
      const isOfRoom = packet.answers?.some(({ type, name }) => type === 'TXT' && name.startsWith("Joe's Bar"));
      if (packet.type === 'response' && isOfRoom) resolve(packet);
    });
    await new Promise<void>((done) => device.bind(5353, done));
    device.addMembership('224.0.0.251', address);
    device.setMulticastInterface(address);

    const beacon = new MobileRoomBeacon({
      // This address passes the check for private ones whatever the computer's own is; the
      // responder below opens on the real one.
      addresses: async () => ['192.168.1.9'],
      openResponder: (_, events) => openResponder(address, events),
      now: () => performance.now(),
    });
    onTestFinished(() => beacon.announce(null));
    beacon.announce(ROOM);
    device.send(Buffer.from('rubbish'), 5353, '224.0.0.251');
    // Asked again and again, because a question sent before the beacon listens is lost. 300 ms
    // lies above its pause of 250.
    const asking = setInterval(() => {
      const questions = [{ type: 'PTR' as const, name: '_qmr-karaoke._tcp.local' }];
      device.send(encode({ type: 'query', questions }), 5353, '224.0.0.251');
    }, 300);
    onTestFinished(() => clearInterval(asking));
    const text = (await promise).answers?.find(({ type }) => type === 'TXT');
    expect(String(text && 'data' in text && text.data)).toBe(`url=${ROOM.url}`);
  },
);
