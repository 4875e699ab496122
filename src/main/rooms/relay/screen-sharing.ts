import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { digestOf, newSecret } from '../../../machine/secrets.ts';
import { reportFault } from '../../../platform/faults.ts';
import { hasOnlyKeys, isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { RelayFailure } from './relay-requests.ts';
import type { RoomOnRelay } from './room-on-relay.ts';

const START_MS = 5_000;
const FRAME_MS = 5_000;
const STOP_MS = 3_000;
const EVERY_MS = 1_000;
const LONGEST_WITHOUT_FRAME_MS = 3_000;
const LARGEST_FRAME = 262_144;

const NOT_ONLINE = 'Start an internet session before sharing the singer screen.';
const UNAVAILABLE =
  'Internet screen sharing is unavailable. The relay may need an update, or the connection may be down.';

export interface ScreenSharingOptions {
  readonly relayOrigin: string;
  /** The only other place that may show the screen. Null: there is none. */
  readonly viewerOrigin: string | null;
  /** The room while phones reach it. */
  roomOnline(): RoomOnRelay | null;
  /** What the singers see, as a JPEG. */
  frame(): Promise<Uint8Array | null>;
  changed(): void;
  /** It ended by itself. */
  lost(): void;
}

interface Share {
  readonly room: RoomOnRelay;
  readonly id: string;
  /** Only whoever holds it can watch. The relay knows its digest. */
  readonly secret: string;
  readonly ending: AbortController;
  /** Where viewers find it; null until the relay has taken it. */
  viewerOrigin: string | null;
}

/** Shows the singer screen to browsers anywhere, through the open room. */
export class ScreenSharing {
  readonly #options: ScreenSharingOptions;
  #share: Share | null = null;

  constructor(options: ScreenSharingOptions) {
    this.#options = options;
  }

  /** Also while the relay hasn't taken it yet. */
  get isActive(): boolean {
    return this.#share !== null;
  }

  /** Null: nobody can watch. */
  get link(): string | null {
    const room = this.#options.roomOnline()?.opened;
    if (!room || !this.#share?.viewerOrigin) return null;
    return `${this.#share.viewerOrigin}/${room.slug}/screen#${this.#share.secret}`;
  }

  async start(): Promise<void> {
    const room = this.#options.roomOnline();
    if (this.#share || !room) throw new Refusal(NOT_ONLINE);
    const secret = newSecret();
    const share: Share = { room, id: randomUUID(), secret, ending: new AbortController(), viewerOrigin: null };
    this.#share = share;
    this.#options.changed();
    try {
      const viewerDigest = digestOf(secret);
      const answer = await tell(share, { action: 'start', viewerDigest }, START_MS, share.ending.signal);
      const viewerOrigin = this.#readViewerOrigin(answer);
      if (!this.#isShown(share)) throw new RelayFailure(false, 0);
      share.viewerOrigin = viewerOrigin;
    } catch (cause) {
      this.#end(share);
      throw new Refusal(UNAVAILABLE, { cause });
    }
    this.#options.changed();
    this.#show(share)
      .catch((error: unknown) => {
        if (!share.ending.signal.aborted && !(error instanceof RelayFailure)) reportFault(error);
      })
      .finally(() => {
        if (!this.#end(share)) return;
        this.#options.lost();
        // Viewers would keep the last picture.
        tellOfEnd(share).catch(() => {});
      });
  }

  /** Fails when the relay wasn't told. Here it has ended all the same. */
  async stop(): Promise<void> {
    const share = this.#share;
    if (!share) return;
    this.#end(share);
    await tellOfEnd(share);
  }

  async #show(share: Share): Promise<void> {
    let lastFrameAt = Date.now();
    let sequence = 0;
    while (this.#isShown(share)) {
      const frame = await this.#options.frame();
      if (frame && frame.length <= LARGEST_FRAME) {
        sequence += 1;
        const picture = Buffer.from(frame.buffer, frame.byteOffset, frame.length).toString('base64');
        await tell(share, { action: 'frame', sequence, frame: picture }, FRAME_MS, share.ending.signal);
        lastFrameAt = Date.now();
      } else if (Date.now() - lastFrameAt >= LONGEST_WITHOUT_FRAME_MS) return;
      await wait(EVERY_MS, null, { signal: share.ending.signal });
    }
  }

  #isShown(share: Share): boolean {
    return this.#share === share && this.#options.roomOnline() === share.room;
  }

  /** False: it has ended before. */
  #end(share: Share): boolean {
    share.ending.abort();
    if (this.#share !== share) return false;
    this.#share = null;
    this.#options.changed();
    return true;
  }

  #readViewerOrigin(answer: unknown): string {
    const { relayOrigin, viewerOrigin } = this.#options;
    if (isRecord(answer) && answer.ok === true && hasOnlyKeys(answer, ['ok', 'viewerOrigin'])) {
      if (!Object.hasOwn(answer, 'viewerOrigin')) return relayOrigin;
      if (viewerOrigin !== null && answer.viewerOrigin === viewerOrigin) return viewerOrigin;
    }
    throw new RelayFailure(false, 0);
  }
}

async function tellOfEnd(share: Share): Promise<void> {
  if (!share.room.opened) return;
  const stop = () => tell(share, { action: 'stop' }, STOP_MS, null);
  await stop().catch(stop);
}

function tell(
  { room, id }: Share,
  { action, ...more }: { readonly action: string; readonly [key: string]: unknown },
  longestMs: number,
  signal: AbortSignal | null,
): Promise<unknown> {
  return room.ask('screen', { streamId: id, action, ...more }, longestMs, signal);
}
