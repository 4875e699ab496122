import { lookup } from 'node:dns/promises';
import { once } from 'node:events';
import { isIP } from 'node:net';
import { connect, getCACertificates } from 'node:tls';
import { runInThread } from '../../machine/run-in-thread.ts';
import { beforeAbort } from '../../shared/before-abort.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { ListenerPlace } from './https/listener-place.ts';

const LONGEST_HANDSHAKE_MS = 5_000;
const LONGEST_READING_MS = 15_000;
const TOO_LATE = 'Certificate trust check timed out.';

/** Browsers that ask for the hostname come to the address, and nowhere else. The signal gives up. */
export async function verifyHost(hostname: string, address: string, signal: AbortSignal): Promise<void> {
  // The system's resolver may take half a minute, and can't be stopped.
  const found = await beforeAbort(lookup(hostname, { all: true, order: 'verbatim' }), signal);
  if (found.length > 0 && found.every((one) => one.address === address)) return;
  throw new Refusal('The hostname must resolve only to the selected interface.');
}

/**
 * Whose browsers will ask. Strangers' phones may trust less than this computer does, so its own list of authorities
 * doesn't count for them; the host's other devices know the authority that he has added to it.
 */
export type Audience = 'strangers' | 'host';

/** They will trust what listens there. */
export async function verifyTrust(
  { hostname, address, port }: ListenerPlace,
  audience: Audience,
  signal: AbortSignal,
): Promise<void> {
  const socket = connect({
    host: address,
    port,
    ...(isIP(hostname) === 0 && { servername: hostname }),
    ca: [
      ...getCACertificates('bundled'),
      ...getCACertificates('extra'),
      ...(audience === 'host' ? await readSystemAuthorities(signal) : []),
    ],
  });
  const tooLate = AbortSignal.timeout(LONGEST_HANDSHAKE_MS);
  try {
    await once(socket, 'secureConnect', { signal: AbortSignal.any([signal, tooLate]) });
  } catch {
    throw new Refusal(tooLate.aborted ? TOO_LATE : 'The certificate is not trusted or does not match the hostname.');
  } finally {
    socket.on('error', () => {}).destroy();
  }
}

/** In a thread: macOS takes a second for them, and with a VPN up to ten. */
async function readSystemAuthorities(signal: AbortSignal): Promise<readonly string[]> {
  const reading = runInThread<readonly string[]>(new URL('./system-authorities-worker.ts', import.meta.url), null);
  const tooLate = AbortSignal.timeout(LONGEST_READING_MS);
  try {
    return await beforeAbort(reading, AbortSignal.any([signal, tooLate]));
  } catch (error) {
    throw tooLate.aborted ? new Refusal(TOO_LATE) : error;
  }
}
