import { asksForPlay } from '../../bridges/preparation.ts';
import type { HostActionResult } from '../../bridges/show.ts';
import { failureAnswer } from '../show/failure-answer.ts';

const ASK_AGAIN_MS = 250;
/** Where nobody can sing: whoever comes is heard of, and only a trouble that passes has to be looked for, in a long queue. */
const LOOK_AGAIN_MS = 5000;
/** After a start that failed, and not for the song's sake. */
const REST_MS = 5000;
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
  /** Its song. */
  readonly versionId: string | null;
  /** The end of the pause between two songs. */
  readonly notBeforeMs: number;
  readonly ready: boolean;
  /** Why it will not start without the host. */
  readonly error: string | null;
}

export interface ShowAdvancePorts {
  nextSong(): NextSong;
  /** Somebody can sing whose request is another one. */
  canOthersSing(requestId: string): boolean;
  /** Null: something that passes soon is in the way; ask again. */
  start(requestId: string, isCurrent: () => boolean): Promise<HostActionResult | null>;
  /** Nobody sings for now. `message`: null: the host has read it. `preparing`: the song is on its way. */
  report(message: string | null, preparing: boolean): void;
  /** Hears whenever `armed` is another. */
  tell(armed: boolean): void;
  reportFault(error: unknown): void;
}

/**
 * Starts the next song after one has ended: once for each end, and again and again when that fails and not for the song's
 * sake. Where nobody can sing, it asks the host to press Play. The song that he was asked for waits for that, but only as
 * long as nobody else can sing: then the show goes on by itself.
 */
export interface ShowAdvance {
  /** A song has ended, and the next one starts without the host. */
  readonly armed: boolean;
  /** Whoever can sing next is called, also after the host was asked, and nobody holds it. */
  readonly goesOn: boolean;
  /** The last start has failed, and not for the song's sake: the next one comes in a moment. */
  readonly rests: boolean;
  /** `wishedId`: the host has pressed Play for this song already, so that it doesn't wait for that. */
  arm(wishedId?: string | null): void;
  /** From here on the host decides. True: somebody would still have been called. */
  cancel(): boolean;
  /** Starts nothing until it is released as often. */
  hold(): void;
  release(): void;
  /** Something changed that it may have waited for. */
  changed(): void;
  /** For good. */
  close(): void;
}

export function createShowAdvance(ports: ShowAdvancePorts): ShowAdvance {
  const { nextSong, canOthersSing, start, report, tell, reportFault } = ports;
  let armed = false;
  /** The song that waits for the host's Play. Null as soon as the show goes on by itself. */
  let askedFor: string | null = null;
  /** The song that he has pressed Play for already. */
  let wished: string | null = null;
  /** The last failure that isn't a song's, and as `performance.now()` the end of the rest after it. */
  let trouble: { readonly sentence: string; readonly until: number } | null = null;
  let holds = 0;
  let closed = false;
  let starting = false;
  let revision = 0;
  let timer: NodeJS.Timeout | null = null;

  const setArmed = (next: boolean) => {
    if (armed === next) return;
    armed = next;
    tell(armed);
  };

  const isOver = () => !armed && askedFor === null;
  const waitsForHost = ({ requestId, versionId, error }: NextSong) =>
    requestId !== null &&
    versionId === askedFor &&
    (error !== null || (versionId !== wished && !canOthersSing(requestId)));

  const cancel = () => {
    const wasOver = isOver();
    setArmed(false);
    askedFor = null;
    wished = null;
    trouble = null;
    revision += 1;
    if (timer) clearTimeout(timer);
    timer = null;
    return !wasOver;
  };

  const restLeft = () => (trouble ? trouble.until - performance.now() : 0);

  const guarded = (step: () => void) => {
    try {
      step();
    } catch (error) {
      reportFault(error);
    }
  };

  const changed = () => {
    if (isOver() || holds > 0 || starting) return;
    if (timer) clearTimeout(timer);
    const next = nextSong();
    const { enabled, playing, requestId, notBeforeMs, ready, error } = next;
    if (!enabled || playing) return void cancel();
    if (!waitsForHost(next)) askedFor = null;
    setArmed(askedFor === null);
    const pause = Math.max(notBeforeMs - Date.now(), restLeft());
    const isDecided = armed && (error !== null || (requestId !== null && ready));
    const askAgain = armed && requestId !== null ? ASK_AGAIN_MS : LOOK_AGAIN_MS;
    const delay = pause > 0 ? Math.min(pause, LONGEST_TIMER_MS) : isDecided ? 0 : askAgain;
    timer = setTimeout(() => guarded(advance), delay).unref();
  };

  const advance = () => {
    if (holds > 0) return;
    const next = nextSong();
    const { enabled, playing, requestId, notBeforeMs, ready, error } = next;
    if (!enabled || playing) return void cancel();
    if (requestId === null || waitsForHost(next)) return changed();
    if (error !== null) {
      askedFor = next.versionId;
      // He is told to press once more, and would pause a song that has begun by itself.
      if (asksForPlay(error)) wished = null;
      setArmed(false);
      report(error, false);
      return changed();
    }
    if (!ready || notBeforeMs > Date.now()) return changed();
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
      isBrokenOff ||= holds > 0 || revision !== started || !isNext();
      return !isBrokenOff;
    };
    starting = true;
    const answer = await Promise.try(start, requestId, isCurrent).catch((error: unknown) =>
      failureAnswer(error, COULD_NOT_START, reportFault),
    );
    starting = false;
    guarded(() => {
      if (revision !== started || !answer || (!answer.ok && !isCurrent())) return changed();
      if (answer.ok) return void cancel();
      const sentence = answer.error || COULD_NOT_START;
      const isKnown = trouble?.sentence === sentence;
      trouble = { sentence, until: performance.now() + REST_MS };
      report(isKnown ? null : sentence, answer.preparing ?? false);
      changed();
    });
  };

  return {
    get armed() {
      return armed;
    },
    get goesOn() {
      return !isOver() && holds === 0;
    },
    get rests() {
      return restLeft() > 0;
    },
    arm(wishedId = null) {
      cancel();
      if (closed || !nextSong().enabled) return;
      wished = wishedId;
      setArmed(true);
      changed();
    },
    cancel,
    hold() {
      holds += 1;
    },
    release() {
      holds -= 1;
      changed();
    },
    changed,
    close() {
      closed = true;
      cancel();
    },
  };
}
