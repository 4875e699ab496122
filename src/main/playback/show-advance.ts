import type { HostActionResult } from '../../bridges/show.ts';
import { refused } from '../show/failure-answer.ts';

const ASK_AGAIN_MS = 250;
const LONGEST_TIMER_MS = 2 ** 31 - 1;
const COULD_NOT_START = 'The next song could not start. Check it and press Play.';

/** What decides whether the next song starts by itself. */
export interface NextSong {
  /** The host wants it, and nothing stands in its way for good. */
  readonly enabled: boolean;
  /** A song is active, also when it is paused. */
  readonly playing: boolean;
  /** The staged request. */
  readonly requestId: string | null;
  /** The end of the pause between two songs. */
  readonly notBeforeMs: number;
  readonly ready: boolean;
  /** Why it will not start without the host. */
  readonly error: string | null;
}

export interface ShowAdvancePorts {
  nextSong(): NextSong;
  /** Null: something that passes soon is in the way; ask again. */
  start(requestId: string, isCurrent: () => boolean): Promise<HostActionResult | null>;
  /** `preparing`: the song is on its way, and the host will have to press Play. */
  report(message: string, preparing: boolean): void;
  /** Hears whenever `armed` is another. */
  tell(armed: boolean): void;
  reportFault(error: unknown): void;
}

/** Starts the next song after one has ended: once for each end. */
export interface ShowAdvance {
  /** A song has ended, and the next one is still to start. */
  readonly armed: boolean;
  /** The same, and nobody holds it. */
  readonly goesOn: boolean;
  arm(): void;
  /** True: a song was still to start. */
  cancel(): boolean;
  /** Starts nothing until it is released, armed or cancelled. */
  hold(): void;
  release(): void;
  /** Something changed that it may have waited for. */
  changed(): void;
  /** For good. */
  close(): void;
}

export function createShowAdvance({ nextSong, start, report, tell, reportFault }: ShowAdvancePorts): ShowAdvance {
  let armed = false;
  let held = false;
  let closed = false;
  let starting = false;
  let revision = 0;
  let timer: NodeJS.Timeout | null = null;

  const setArmed = (next: boolean) => {
    if (armed === next) return;
    armed = next;
    tell(armed);
  };

  const cancel = () => {
    const wasArmed = armed;
    setArmed(false);
    held = false;
    revision += 1;
    if (timer) clearTimeout(timer);
    timer = null;
    return wasArmed;
  };

  const guarded = (step: () => void) => {
    try {
      step();
    } catch (error) {
      reportFault(error);
    }
  };

  const changed = () => {
    if (!armed || held || starting) return;
    if (timer) clearTimeout(timer);
    const { enabled, playing, requestId, notBeforeMs, ready, error } = nextSong();
    if (!enabled || playing) return void cancel();
    const pause = notBeforeMs - Date.now();
    const isDecided = error !== null || (requestId !== null && ready);
    const delay = pause > 0 ? Math.min(pause, LONGEST_TIMER_MS) : isDecided ? 0 : ASK_AGAIN_MS;
    timer = setTimeout(() => guarded(advance), delay).unref();
  };

  const advance = () => {
    if (held) return;
    const { enabled, playing, requestId, notBeforeMs, ready, error } = nextSong();
    if (!enabled || playing) return void cancel();
    if (error !== null) {
      cancel();
      return report(error, false);
    }
    if (requestId === null || !ready || notBeforeMs > Date.now()) return changed();
    void startSong(requestId);
  };

  const startSong = async (requestId: string) => {
    const started = revision;
    const isNext = () => {
      const next = nextSong();
      return (
        next.enabled && !next.playing && next.ready && next.requestId === requestId && next.notBeforeMs <= Date.now()
      );
    };
    /** It stays so when all is as before again: whoever is next then is called anew. */
    let isBrokenOff = false;
    const isCurrent = () => {
      isBrokenOff ||= held || revision !== started || !isNext();
      return !isBrokenOff;
    };
    starting = true;
    const answer = await Promise.try(start, requestId, isCurrent).catch((error: unknown) => {
      reportFault(error);
      return refused(COULD_NOT_START);
    });
    starting = false;
    guarded(() => {
      if (revision !== started || !answer || (!answer.ok && !isCurrent())) return changed();
      cancel();
      if (!answer.ok) report(answer.error || COULD_NOT_START, answer.preparing ?? false);
    });
  };

  return {
    get armed() {
      return armed;
    },
    get goesOn() {
      return armed && !held;
    },
    arm() {
      cancel();
      if (closed || !nextSong().enabled) return;
      setArmed(true);
      changed();
    },
    cancel,
    hold() {
      held = true;
    },
    release() {
      held = false;
      changed();
    },
    changed,
    close() {
      closed = true;
      cancel();
    },
  };
}
