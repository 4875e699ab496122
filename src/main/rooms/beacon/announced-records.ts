import type { Answer } from 'dns-packet';
import { digestOf } from '../../../machine/secrets.ts';

/** A room that other devices in the venue's network can find by themselves. */
export interface RoomAnnouncement {
  /** Where guests join. */
  readonly url: string;
  readonly name: string;
}

const SERVICE = '_qmr-karaoke._tcp.local';
const TTL_SECONDS = 30;
/** Of one part of a name in the DNS, in bytes. */
const LONGEST_LABEL = 63;
const ROOM_KEY_LENGTH = 8;

/** What one address of this computer tells about the room, to be found by the service's name. */
export function announcedRecords(address: string, { url, name }: RoomAnnouncement): readonly Answer[] {
  const roomKey = digestOf(url).slice(0, ROOM_KEY_LENGTH);
  const instance = `${mobileBeaconLabel(name, LONGEST_LABEL - ROOM_KEY_LENGTH - 1)}-${roomKey}.${SERVICE}`;
  const host = `qmr-${digestOf(`${address}\0${url}`).slice(0, 12)}.local`;
  const ttl = TTL_SECONDS;
  return [
    { name: SERVICE, type: 'PTR', ttl, data: instance },
    { name: instance, type: 'SRV', ttl, data: { port: 443, target: host, priority: 0, weight: 0 } },
    { name: instance, type: 'TXT', ttl, data: [`url=${url}`] },
    { name: host, type: 'A', ttl, data: address },
  ];
}

/** The venue's name as far as it fits, without dots, which would part it in two, and control characters. */
export function mobileBeaconLabel(name: string, mostBytes: number): string {
  const plain = name.replace(/\.|[^ -~\u0080-\uffff]/g, '-').trim();
  let label = '';
  for (const character of plain) {
    if (Buffer.byteLength(label + character) > mostBytes) break;
    label += character;
  }
  return label.trim() || 'QMR Karaoke';
}
