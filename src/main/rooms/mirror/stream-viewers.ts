import type { ServerResponse } from 'node:http';
import { mostOfOneAddress } from '../https/open-connections.ts';
import type { SingerScreenFrame, SingerScreenFrameHub } from './frame-hub.ts';

const BOUNDARY = 'qmr-singer-frame';
const LINE_END = Buffer.from('\r\n');
const PART_HEADER = Buffer.from(`--${BOUNDARY}\r\nContent-Type: image/jpeg\r\n\r\n`);
/** One black point, for as long as there is no picture. */
const IDLE_JPEG = Buffer.from(
  '/9j/4AAQSkZJRgABAgAAAQABAAD//gAQTGF2YzU5LjM3LjEwMAD/2wBDAAgEBAQEBAUFBQUFBQYGBgYGBgYGBgYGBgYHBwcICAgHBwcGBgcHCAgICAkJCQgICAgJCQoKCgwMCwsODg4RERT/xABLAAEBAAAAAAAAAAAAAAAAAAAACAEBAAAAAAAAAAAAAAAAAAAAABABAAAAAAAAAAAAAAAAAAAAABEBAAAAAAAAAAAAAAAAAAAAAP/AABEIAAEAAQMBEgACEgADEgD/2gAMAwEAAhEDEQA/AJ/AB//Z',
  'base64',
);

export const STREAM_TYPE = `multipart/x-mixed-replace; boundary=${BOUNDARY}`;

interface SingerScreenViewer {
  readonly response: ServerResponse;
  readonly address: string;
  /** Set while the last picture is still on its way. */
  impatience: ReturnType<typeof setTimeout> | null;
  /** A newer picture came meanwhile. */
  isBehind: boolean;
}

/** Browsers that watch. A slow one skips pictures, and one that takes nothing any more is let go. */
export class StreamViewers {
  readonly #viewers = new Set<SingerScreenViewer>();
  readonly #hub: SingerScreenFrameHub;
  readonly #most: number;
  readonly #slowClientMs: number;

  constructor(hub: SingerScreenFrameHub, most: number, slowClientMs: number) {
    this.#hub = hub;
    this.#most = most;
    this.#slowClientMs = slowClientMs;
  }

  get count(): number {
    return this.#viewers.size;
  }

  /** When all places are taken, the address that holds most gives one up to whoever has fewer. False: nobody has to. */
  makeRoomFor(address: string): boolean {
    if (this.#viewers.size < this.#most) return true;
    const own = [...this.#viewers].filter((viewer) => viewer.address === address);
    const [oldest, ...others] = mostOfOneAddress(this.#viewers, (viewer) => viewer.address);
    if (!oldest || others.length <= own.length) return false;
    this.#drop(oldest);
    return true;
  }

  add(response: ServerResponse, address: string): void {
    const viewer: SingerScreenViewer = { response, address, impatience: null, isBehind: false };
    this.#viewers.add(viewer);
    const forget = () => this.#forget(viewer);
    response.on('close', forget).on('error', forget);
    response.on('drain', () => {
      clearTimeout(viewer.impatience ?? undefined);
      viewer.impatience = null;
      if (viewer.isBehind) this.#send(viewer, packetOf(this.#hub.current));
    });
    response.write(PART_HEADER);
    this.#send(viewer, packetOf(this.#hub.current));
  }

  readonly show = (frame: SingerScreenFrame | null): void => {
    const packet = packetOf(frame);
    for (const viewer of [...this.#viewers]) {
      if (!viewer.impatience) this.#send(viewer, packet);
      else if (frame) viewer.isBehind = true;
      else this.#drop(viewer);
    }
  };

  dropAll(): void {
    for (const viewer of [...this.#viewers]) this.#drop(viewer);
  }

  #send(viewer: SingerScreenViewer, packet: Buffer): void {
    viewer.isBehind = false;
    if (viewer.response.write(packet)) return;
    viewer.impatience = setTimeout(() => this.#drop(viewer), this.#slowClientMs).unref();
  }

  #drop(viewer: SingerScreenViewer): void {
    this.#forget(viewer);
    viewer.response.destroy();
  }

  #forget(viewer: SingerScreenViewer): void {
    clearTimeout(viewer.impatience ?? undefined);
    this.#viewers.delete(viewer);
  }
}

/** The next part's header goes right behind each picture: browsers show a picture only when they see its end. */
function packetOf(frame: SingerScreenFrame | null): Buffer {
  return Buffer.concat([frame?.jpeg ?? IDLE_JPEG, LINE_END, PART_HEADER]);
}
