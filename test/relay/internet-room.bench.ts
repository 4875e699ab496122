/*
 * Measures how a full room bears its load when every call goes through the relay. It starts a
 * relay process, opens a room there with the host's client, and forks the phones, which send one
 * message when most are in and another with their results. Lines are slowed and clocks started
 * only between these two messages, so the early joins count in neither. The figures then go to the
 * report, and everything is closed even if a step throws.
 */
import { fork } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { guestsTrial } from '../../src/main/rooms/guests/guests.fixture.ts';
import { CONNECTION_FILE } from '../../src/main/rooms/relay/connection-file.ts';
import { InternetQueueClient } from '../../src/main/rooms/relay/internet-queue-client.ts';
import type { Report } from '../../tools/bench.ts';
import { largeShow } from '../fixtures/large-show.ts';
import type { PhonesResult } from './phones.ts';
import { startRelay } from './start-relay.ts';

const CODE = 'full-house';
const SEARCH_MS = 5_000;
const APPLAUSE_MS = 2_000;
/** There and back, from a phone as from the host. */
const LINE_MS = 80;

export const onlyWhenNamed = true;

/**
 * 200 phones of a full house in a large show, each process on its own: relay, phones, and this one as the host's computer.
 * One searches the services each second, which takes 5 seconds, and three clap at once. The relay is as far away as on the
 * internet.
 */
export default async function (report: Report): Promise<void> {
  const relay = await startRelay();
  // Setting the list replaces it, so the certificates already in use are passed along with the
  // relay's own. The host's client connects from this process and needs it before the room starts.
  setDefaultCACertificates([...getCACertificates(), readFileSync(relay.certificate, 'utf8')]);
  const trial = guestsTrial(largeShow(), {
    sources: () => ['local', 'youtube'],
    generation: () => '',
    // An empty result after 5 seconds, or a rejection as soon as the signal aborts.
    search: (_source, _query, signal) => wait(SEARCH_MS, [], { signal }),
    pageKaraokeNerds: null,
  });
  const { running, services } = trial;
  services.audienceOutput = {
    ...services.audienceOutput,
    requestApplause: () => wait(APPLAUSE_MS, { ok: true, revision: running.state.revision }),
  };
  const proof = randomBytes(32).toString('base64url');
  const room = new InternetQueueClient({
    relayOrigin: relay.origin,
    screenViewerOrigin: null,
    authority: services.remoteAuthority,
    connectionFile: join(running.profileFolder, CONNECTION_FILE),
    deviceProof: async () => proof,
    suggestedSlug: () => CODE,
    isDiscoverable: () => false,
    publish() {},
    writeClipboard: async () => {},
    screenFrame: async () => null,
  });
  try {
    await room.start({ slug: CODE });
    // The child does not share this process's list of certificates, so it gets the relay's through
    // its environment. The empty execArgv keeps the flags of this process away from it.
    const phones = fork(join(import.meta.dirname, 'phones.ts'), [relay.origin, CODE], {
      execArgv: [],
      env: { ...process.env, NODE_EXTRA_CA_CERTS: relay.certificate },
    });
    await once(phones, 'message');
    await relay.trouble('/v1/relay/', { lateMs: LINE_MS });
    // Processor time of this thread alone, so the relay and the phones do not count in the host's
    // load.
    const [began, processorTime] = [performance.now(), process.threadCpuUsage()];
    phones.send('begin');
    const [{ times, lost, searches, lastJoinMs }] = (await once(phones, 'message')) as [PhonesResult];
    const seconds = (performance.now() - began) / 1000;
    const { user, system } = process.threadCpuUsage(processorTime);
    // The time at 95 % of the sorted list: of 1000 calls it is index 950. With no calls it is 0.
    const slowest = times.toSorted((one, other) => one - other)[Math.floor(times.length * 0.95)] ?? 0;
    report(
      '95 % of the calls of 200 phones through the relay are answered within',
      slowest,
      'ms',
      `${times.length} calls over lines of ${LINE_MS} ms`,
    );
    report('calls of these phones that were lost', lost.length, 'calls', [...new Set(lost)].join(', ') || null);
    if (lastJoinMs === null) throw new Error('Some of the last 30 phones are not in.');
    report('30 more press "Join" within 10 s, and the last is in after', lastJoinMs / 1000, 's', null);
    // Microseconds become milliseconds, then a share of each second: 3,000,000 µs over 30 s are
    // 100 ms of each s.
    report(
      'the main loop is busy with 200 phones',
      (user + system) / 1000 / seconds,
      'ms of each s',
      `${searches} searches among them`,
    );
  } finally {
    // The client goes before the relay that it talks to.
    await room.shutdown();
    trial.close();
    await relay.end();
  }
}
