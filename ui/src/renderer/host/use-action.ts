import { createContext, useContext, useLayoutEffect, useRef, useState } from 'react';
import { failureText } from './action-runner.ts';

/** A refusal that its dialog showed for less has not been read. */
const UNREAD_MS = 2000;

interface ActionState {
  readonly busy: boolean;
  /** What came of the last one; empty: there is nothing to say. */
  readonly message: string;
  readonly hasFailed: boolean;
}

interface ActionOutcome extends ActionState {
  /** What has to be said of a failure once the dialog has closed. */
  readonly afterClosing: string;
}

/** They stay the same as long as the panel does. */
interface ActionMembers {
  /**
   * Ignored while another one runs. `successText` may be empty, or made of the answer, which it may still refuse by an
   * error; `failedText` takes the place of the failure's own, or is made of it. True: it worked.
   */
  run<Answer>(
    work: () => Promise<Answer>,
    successText: string | ((answer: Answer) => string),
    failedText?: FailedText,
  ): Promise<boolean>;
  /** Ends what runs, and takes its place: what comes of that no longer counts. */
  end(work: () => Promise<unknown>): Promise<void>;
  /** What it said last is no longer true. */
  forget(): void;
}

/** Once its dialog has closed, the text has to say by itself what it is about. */
type FailedText = string | ((reason: string, isClosed: boolean) => string);

/** Hears what went wrong in a dialog that has closed meanwhile. Null: the panel stands in none. */
export const AfterClosing = createContext<((problem: string) => void) | null>(null);

/** What a panel does at the host's word: one thing after the other, also under a hasty hand. */
export interface Action extends ActionState, ActionMembers {}

const IDLE: ActionOutcome = { busy: false, message: '', hasFailed: false, afterClosing: '' };

export function useAction(): Action {
  const [state, setState] = useState(IDLE);
  const tellAfterClosing = useContext(AfterClosing);
  const isGone = useRef(false);
  const unread = useRef({ text: '', since: 0 });
  useLayoutEffect(() => {
    isGone.current = false;
    return () => {
      isGone.current = true;
      const { text, since } = unread.current;
      if (text !== '' && performance.now() - since < UNREAD_MS) tellAfterClosing?.(text);
    };
  }, [tellAfterClosing]);
  const [members] = useState(() =>
    createAction((next) => {
      if (isGone.current) {
        if (next.hasFailed) tellAfterClosing?.(next.afterClosing);
        return;
      }
      unread.current = { text: next.afterClosing, since: performance.now() };
      setState(next);
    }),
  );
  return { ...state, ...members };
}

function createAction(show: (outcome: ActionOutcome) => void): ActionMembers {
  let running: { readonly isEnd: boolean } | null = null;

  const perform = async <Answer>(
    work: () => Promise<Answer>,
    successText: string | ((answer: Answer) => string),
    failedText: FailedText,
    isEnd: boolean,
  ) => {
    const mine = { isEnd };
    running = mine;
    show({ ...IDLE, busy: true });
    const textOf = (error: unknown, isClosed: boolean) =>
      typeof failedText === 'string' ? failedText || failureText(error) : failedText(failureText(error), isClosed);
    const outcome = await work()
      .then((answer) => ({ ...IDLE, message: typeof successText === 'string' ? successText : successText(answer) }))
      .catch((error: unknown) => ({
        ...IDLE,
        message: textOf(error, false),
        hasFailed: true,
        afterClosing: textOf(error, true),
      }));
    if (running !== mine) return false;
    running = null;
    show(outcome);
    return !outcome.hasFailed;
  };
  return {
    run: async (work, successText, failedText = '') =>
      running === null && (await perform(work, successText, failedText, false)),
    async end(work) {
      if (!running?.isEnd) await perform(work, '', '', true);
    },
    forget: () => show({ ...IDLE, busy: running !== null }),
  };
}
