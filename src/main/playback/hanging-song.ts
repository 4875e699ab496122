import { ReadStream } from 'node:fs';
import { playback } from '../../bridges/playback.ts';
import type { MediaRequest, ServeMedia } from '../../platform/platform.ts';
import type { Running } from '../running.ts';
import type { ActiveSong } from './active-song.ts';

const LOOK_MS = 1_000;
/** In a row. Time doesn't count: nobody looks while the computer sleeps or is busy. */
const LONGEST_LOOKS = 10;

/** What a player has asked for. */
interface Delivery {
  readonly request: MediaRequest;
  /** Null: it isn't open yet. */
  file: ReadStream | null;
  bytes: number;
  /** So many of them had come at the last look. */
  read: number;
}

/**
 * Tells the host when nothing comes of the file of the song that plays. Its player only waits, and the room falls silent
 * without a word.
 */
export function noticeHanging(running: Running, song: ActiveSong, serve: ServeMedia): ServeMedia {
  const deliveries = new Set<Delivery>();
  let timer: NodeJS.Timeout | undefined;
  let generation: string | null = null;
  let looksInVain = 0;

  const look = () => {
    const { playback: active } = running.state;
    const playing = active?.status === 'playing' ? active.generationId : null;
    let hasCome = playing !== generation;
    let isWaiting = false;
    generation = playing;
    for (const delivery of deliveries) {
      const { request, file, read } = delivery;
      const isOver = request.signal.aborted || file?.destroyed === true;
      if (isOver) deliveries.delete(delivery);
      if (playing === null || request.path !== encodeURIComponent(playing)) continue;
      delivery.read = file?.bytesRead ?? 0;
      hasCome ||= delivery.read > read;
      isWaiting ||= !isOver && isReading(delivery);
    }
    looksInVain = isWaiting && !hasCome ? looksInVain + 1 : 0;
    const hanging = looksInVain >= LONGEST_LOOKS ? playing : null;
    if (song.hanging !== hanging) {
      song.hanging = hanging;
      running.tellHost(playback.onHangingSong, hanging);
    }
    if (deliveries.size > 0) return;
    clearInterval(timer);
    timer = undefined;
  };

  return async (request) => {
    const delivery: Delivery = { request, file: null, bytes: 0, read: 0 };
    deliveries.add(delivery);
    timer ??= setInterval(look, LOOK_MS).unref();
    try {
      const answer = await serve(request);
      if (answer.body instanceof ReadStream) {
        delivery.file = answer.body;
        delivery.bytes = Number(answer.headers['Content-Length']);
      }
      return answer;
    } finally {
      if (!delivery.file) deliveries.delete(delivery);
    }
  };
}

/** Not once all has come, nor while the player has enough: then what was read waits for it. */
function isReading({ file, bytes }: Delivery): boolean {
  return file === null || (file.bytesRead < bytes && file.readableLength < file.readableHighWaterMark);
}
