import {
  type ControllerCommand,
  type ControllerShowView,
  IN_PROGRESS,
  SHOW_CHANGED,
} from '../../../../src/remote/host-controller.ts';
import { isRecord } from '../../../../src/shared/record.ts';
import { ControllerRequestError, type controllerRequest } from './controller-request.ts';
import { hasComeAbout, isStillMeant, type Press } from './meant.ts';

/** "waiting": it may pass by itself. "failed": the host has to do something. */
export type Tone = 'plain' | 'waiting' | 'failed';

export interface ControllerScreen {
  say(notice: string, tone: Tone): void;
  /** Empties the form. */
  showSignIn(): void;
  /** In place of the form. Nothing can be pressed before the first `show`. */
  showArea(): void;
  show(view: ControllerShowView, isBusy: boolean): void;
  /** What is seen may be old: nothing of it can be pressed. */
  block(): void;
}

/** In a full room the show changes several times a second. */
const MOST_ATTEMPTS = 8;
/** A song may take so long to begin. */
const PATIENCE_MS = 12_000;
const ASK_AGAIN_MS = 250;

const SESSION_ENDED = 'Your controller session ended. Sign in again.';

const RESULTS: Readonly<Record<string, readonly [notice: string, tone: Tone]>> = {
  applied: ['Updated.', 'plain'],
  preparing: ['Preparing the song. Press Play again when it is ready.', 'waiting'],
};
const NOT_APPLIED = ['Melvane could not apply that action. Check the host and queue.', 'failed'] as const;

/** What the host does on the page, and what becomes of it. Keeps nothing when the page is left. */
export class Controller {
  readonly #request: typeof controllerRequest;
  readonly #screen: ControllerScreen;
  /** Empty: signed out. Answers to an older one are dropped. */
  #token = '';
  /** What the host sees; null: nothing that he could act on. */
  #view: ControllerShowView | null = null;
  #isBusy = false;
  #isPolling = false;
  #isLost = false;
  #questions = 0;

  constructor(request: typeof controllerRequest, screen: ControllerScreen) {
    this.#request = request;
    this.#screen = screen;
  }

  async signIn(username: string, password: string): Promise<void> {
    try {
      const answer = await this.#request('session', { username, password }, '');
      if (!isRecord(answer) || typeof answer.token !== 'string') throw new Error('There is no token.');
      this.#token = answer.token;
    } catch (error) {
      const sentence = error instanceof ControllerRequestError ? error.message : 'Could not reach Melvane.';
      return this.#screen.say(sentence, 'failed');
    }
    this.#screen.showArea();
    await this.#refresh(true);
  }

  signOut(): void {
    // The session ends by itself, too.
    this.#request('logout', {}, this.#token).catch(() => {});
    this.#leave('Signed out.', 'plain');
  }

  /** To be called every few seconds while the page is seen. */
  async poll(): Promise<void> {
    if (this.#token === '' || this.#isBusy || this.#isPolling) return;
    this.#isPolling = true;
    await this.#refresh(false);
    this.#isPolling = false;
  }

  async press(press: Press): Promise<void> {
    const view = this.#view;
    const token = this.#token;
    if (!view || this.#isBusy) return;
    this.#isBusy = true;
    this.#screen.show(view, true);
    const end = await this.#give(press, view, token).catch((error: unknown) => error);
    if (token !== this.#token) return;
    if (isRefusedSession(end)) return this.#leave(SESSION_ENDED, 'failed');
    this.#isBusy = false;
    this.#view = null;
    this.#screen.say(...noticeOf(end));
    await this.#refresh(false);
  }

  /** Gives the result. Who presses means what he sees: as long as that stands, the rest of the show may change. */
  async #give(press: Press, seen: ControllerShowView, token: string): Promise<unknown> {
    let { showId, epoch, revision } = seen;
    for (let attempt = 1; ; attempt += 1) {
      try {
        const answer = await this.#command({ ...press, showId, epoch, revision }, token);
        return isRecord(answer) ? answer.result : null;
      } catch (error) {
        if (!isRefusal(error, SHOW_CHANGED) || attempt === MOST_ATTEMPTS) throw error;
        const now = await this.#look(token);
        if (hasComeAbout(press, seen, now)) return 'applied';
        if (!isStillMeant(press, seen, now)) throw error;
        ({ showId, epoch, revision } = now);
      }
    }
  }

  /** When the browser has sent it twice, the second one waits until the first is carried out. */
  async #command(command: ControllerCommand, token: string): Promise<unknown> {
    const givesUpAt = performance.now() + PATIENCE_MS;
    for (;;) {
      try {
        return await this.#request('command', command, token);
      } catch (error) {
        if (!isRefusal(error, IN_PROGRESS) || performance.now() > givesUpAt) throw error;
      }
      await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS));
    }
  }

  async #refresh(clearsNotice: boolean): Promise<void> {
    const token = this.#token;
    this.#questions += 1;
    const question = this.#questions;
    const isNewest = () => token === this.#token && question === this.#questions;
    try {
      const view = await this.#look(token);
      if (!isNewest()) return;
      if (clearsNotice || this.#isLost) this.#screen.say('', 'plain');
      this.#isLost = false;
      if (isSameView(view, this.#view)) return;
      this.#view = view;
      this.#screen.show(view, this.#isBusy);
    } catch (error) {
      if (!isNewest()) return;
      if (isRefusedSession(error)) return this.#leave(SESSION_ENDED, 'failed');
      this.#isLost = true;
      this.#view = null;
      this.#screen.block();
      this.#screen.say('Connection lost. Waiting for Melvane…', 'waiting');
    }
  }

  async #look(token: string): Promise<ControllerShowView> {
    return (await this.#request('status', {}, token)) as ControllerShowView;
  }

  #leave(notice: string, tone: Tone): void {
    this.#token = '';
    this.#view = null;
    this.#isBusy = false;
    this.#isLost = false;
    this.#screen.showSignIn();
    this.#screen.say(notice, tone);
  }
}

const isRefusal = (error: unknown, sentence: string) =>
  error instanceof ControllerRequestError && error.message === sentence;

const isRefusedSession = (error: unknown) => error instanceof ControllerRequestError && error.status === 401;

/** `end`: the result of what was pressed, or the error. */
function noticeOf(end: unknown): readonly [notice: string, tone: Tone] {
  if (end instanceof ControllerRequestError) return [end.message, 'failed'];
  if (end instanceof Error) return ['Could not confirm the action. Check the show before retrying.', 'failed'];
  return RESULTS[String(end)] ?? NOT_APPLIED;
}

/** Who comes next can change without the show: a file is gone, or a singer is back. */
function isSameView(one: ControllerShowView, other: ControllerShowView | null): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}
