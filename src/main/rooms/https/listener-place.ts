/*
 * Decides whether a listener may be opened at a place, and under which URL browsers reach it. The
 * address must be loopback, private or link-local; the certificate must be valid now and cover the
 * hostname. Both checks throw a Refusal and return nothing when all is well.
 */
import { X509Certificate } from 'node:crypto';
import { BlockList, isIP } from 'node:net';
import { isHostname } from '../../../bridges/validate-open-lan.ts';
import { Refusal } from '../../../shared/refusal.ts';

const LOCAL = new BlockList();
for (const [address, prefix] of [
  ['10.0.0.0', 8],
  ['127.0.0.0', 8],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
  ['169.254.0.0', 16],
] as const) {
  LOCAL.addSubnet(address, prefix);
}
LOCAL.addAddress('::1', 'ipv6');
LOCAL.addSubnet('fc00::', 7, 'ipv6');
LOCAL.addSubnet('fe80::', 10, 'ipv6');

export interface ListenerPlace {
  readonly address: string;
  readonly hostname: string;
  readonly port: number;
}

export function isLocalAddress(address: string): boolean {
  // A name gives 0 and is never local here, even if it would resolve to such an address.
  const version = isIP(address);
  return version !== 0 && LOCAL.check(address, version === 6 ? 'ipv6' : 'ipv4');
}

/** Fails with its sentence where nobody but the local network could be meant, or where no browser would find it. */
export function checkPlace(place: ListenerPlace): void {
  const { address, hostname, port } = place;
  // Port 0 is allowed: the system then picks one.
  const isPort = Number.isInteger(port) && port >= 0 && port <= 65_535;
  if (!isLocalAddress(address) || !isHostname(hostname) || !isPort || !addressOf(place)) {
    throw new Refusal('A specific interface, valid hostname, port and rate limit are required.');
  }
}

/** Where browsers find it. Null: no browser understands the name. */
export function addressOf({ hostname, port }: Omit<ListenerPlace, 'address'>): URL | null {
  return URL.parse(`https://${isIP(hostname) === 6 ? `[${hostname}]` : hostname}:${port}`);
}

export function checkCertificate(pem: Uint8Array, hostname: string, now: Date): void {
  const certificate = new X509Certificate(pem);
  // Both methods give undefined where the certificate doesn't cover the name.
  const covers = isIP(hostname) ? certificate.checkIP(hostname) : certificate.checkHost(hostname);
  if (now < certificate.validFromDate || now > certificate.validToDate || covers === undefined) {
    throw new Refusal('The TLS certificate is expired, not yet valid, or does not cover the hostname.');
  }
}
