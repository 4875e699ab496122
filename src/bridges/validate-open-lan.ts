import type { LanRoomInterface, LanRoomSettings } from './lan-room.ts';

const NAME = /^[a-z\d](?:[a-z\d.-]{0,251}[a-z\d])?$/;

/** What is still missing before the room can open, in a sentence; null: nothing. */
export function validateOpenLan(
  { interfaceId, hostname, port, certificateToken, privateKeyToken }: LanRoomSettings,
  interfaces: readonly LanRoomInterface[],
): string | null {
  if (!interfaces.some(({ id }) => id === interfaceId)) return 'Choose an available local network interface.';
  if (!isHostname(hostname)) return 'Enter a valid lowercase hostname or IP address covered by the certificate.';
  if (!Number.isInteger(port) || port < 1 || port > 65_535) return 'Enter a port from 1 to 65535.';
  if (!certificateToken || !privateKeyToken) return 'Choose a certificate and private key.';
  return null;
}

/** In lower case; also an address. */
export function isHostname(text: string): boolean {
  if (text.includes(':')) return text === text.toLowerCase() && URL.canParse(`https://[${text}]`);
  return NAME.test(text) && !text.includes('..');
}
