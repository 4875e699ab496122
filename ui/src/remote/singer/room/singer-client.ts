/*
 * Runs a guest's visit to a room from an open page: joining, keeping the session, reading the show
 * and sending commands, with every result written into one observable view. Requests to the room
 * go through the transport; the show copy shares that transport and view, and holds the grant that
 * marks the guest as joined. Joining, resuming and commands take turns through a single busy flag,
 * while refreshes and paging run beside them. A command is sent, then either settled by its
 * outcome or kept pending, and while one is pending no new one goes out.
 */
import { isUpcoming } from '../../../../../src/domain/show/request-status.ts';
import { SINGER_ON_HOLD } from '../../../../../src/domain/show/state.ts';
import type { GuestOutcome, GuestSessionGrant } from '../../../../../src/remote/guest-records.ts';
import { isSingerName } from '../../../../../src/remote/guest-text.ts';
import { isRecord } from '../../../../../src/shared/record.ts';
import { createLiveRecord, type LiveRecord } from '../../../components/live-record.ts';
import { MOST_REPEATS, pauseBeforeRepeat } from './attempts.ts';
import {
  COMMAND_TEXTS,
  cameTooLate,
  commandFor,
  type GuestWish,
  isCommandOutcome,
  type PendingCommand,
} from './guest-commands.ts';
import { randomGuestSecret } from './guest-secret.ts';
import { GuestJoinConflict, GuestRefused, type GuestTransport } from './guest-transport.ts';
import { SCAN_AGAIN } from './invitation.ts';
import { ShowCopy } from './show-copy.ts';
import { FIRST_VIEW, type SingerView } from './singer-view.ts';
import { songKey } from './song-list.ts';
import { requestOf, waitingRequests } from './waiting-requests.ts';

/**
 * Counted in string length after trimming, for title and artist alike. The refusal in
 * requestMissing spells out the same number, so the two must change together.
 */
const MOST_SONG_TEXT = 200;
const LONGEST_ABSENCE = 60;

/**
 * Everything one join sends besides the invitation. It is kept whole after a lost answer, so that
 * the retry repeats the same joinId and secret instead of asking for a second place.
 */
interface JoinAttempt {
  readonly joinId: string;
  readonly resumeSecret: string;
  readonly name: string;
  readonly expectedRevision: number;
}

/**
 * The guest behind the open page. His credentials live only here, and are gone with the page. No operation fails: what
 * goes wrong is said in the view. A command whose answer was lost is kept until the room has told what became of it.
 */
export class SingerClient {
  readonly view: LiveRecord<SingerView> = createLiveRecord(FIRST_VIEW);
  readonly #ask: GuestTransport;
  readonly #show: ShowCopy;
  /** Empty once it has let the guest in, until he opens another link. */
  #invitation: string;
  /**
   * Set from the attempt that succeeded, and presented by #resume to get a new grant for the same
   * singer.
   */
  #resumeSecret = '';
  /** Its answer was lost: the room may have let the guest in. */
  #joining: JoinAttempt | null = null;
  /**
   * The command whose outcome is not known yet. While it is set, #want sends nothing; #settle and
   * #beginAnew clear it.
   */
  #pending: PendingCommand | null = null;
  /**
   * The refresh under way, shared by callers who ask again before it ends.
   */
  #refresh: Promise<boolean> | null = null;
  /**
   * The work that holds the busy flag, so that sendPhoto can wait for its end.
   */
  #work: Promise<void> | null = null;

  constructor(transport: GuestTransport, invitation: string) {
    this.#ask = transport;
    this.#show = new ShowCopy(transport, this.view);
    this.#invitation = invitation;
  }

  /** The guest opened another link of the room. Once he is in, he keeps his place, and it counts only when he loses that. */
  async invite(invitation: string): Promise<void> {
    this.#invitation = invitation;
    this.#say('');
    // Before he has joined this does nothing, and the new invitation simply serves the next join.
    // Afterwards it finds out whether the session still holds.
    await this.refresh();
  }

  async join(typed: string): Promise<void> {
    const name = typed.trim();
    if (this.view.current.busy || this.#show.guest) return;
    if (!isSingerName(name)) return this.#say('Enter a name of up to 100 characters.');
    // The kept attempt carries its name, so another name can't go out under the same joinId. Names
    // are compared trimmed: " Ann " may retry for "Ann".
    if (this.#joining && this.#joining.name !== name) {
      return this.#say('Retry with the same name to recover your earlier join attempt.');
    }
    await this.#alone(async () => {
      this.#say('');
      try {
        this.#show.guest = await this.#enter(name);
      } catch (error) {
        // Only a kept attempt is uncertain. If asking for admission failed, nothing was sent that
        // could have let him in, and #joining is still null.
        this.view.change({ joinUncertain: this.#joining !== null });
        return this.#sayFailure(this.#reasonForStayingOut(error), error);
      }
      this.view.change({ joined: true, joinUncertain: false });
      // From here on he is in. A failed load is reported but doesn't undo the join.
      try {
        await this.#show.load();
      } catch (error) {
        this.#sayFailure('Joined, but the show could not be loaded. Refresh to reconnect.', error);
      }
    });
  }

  /**
   * Tries to join until the room gives a grant or fails in some way other than a conflict. A
   * conflict is a definite no, so the next round starts with new secrets and a newly read
   * revision; there are at most MOST_REPEATS + 1 rounds.
   */
  async #enter(name: string): Promise<GuestSessionGrant> {
    for (let repeat = 0; ; repeat += 1) {
      // An attempt left from a lost answer is reused as it is. A new one is stored only after
      // admission has answered, since the assignment waits for the revision.
      this.#joining ??= {
        joinId: randomGuestSecret(),
        resumeSecret: randomGuestSecret(),
        name,
        expectedRevision: (await this.#ask('admission', { invitation: this.#invitation })).revision,
      };
      try {
        const grant = await this.#ask('join', { invitation: this.#invitation, ...this.#joining });
        if (!isGrant(grant)) throw new Error('The room gave no session.');
        this.#resumeSecret = this.#joining.resumeSecret;
        this.#joining = null;
        this.#invitation = '';
        return grant;
      } catch (error) {
        // Any other error, a malformed grant included, leaves #joining in place, because the room
        // may already have acted on it.
        if (!(error instanceof GuestJoinConflict)) throw error;
        this.#joining = null;
        if (repeat === MOST_REPEATS) throw error;
        await pauseBeforeRepeat(repeat);
      }
    }
  }

  #reasonForStayingOut(error: unknown): string {
    if (error instanceof GuestJoinConflict) return 'The show changed while you joined. Please try again.';
    if (this.#joining) return 'Could not confirm joining. Retry with the same name.';
    return 'Could not reach the room. Check your connection or ask your host to confirm the room is open and share a current link.';
  }

  /** One at a time, and it holds up nothing else. False: there was no answer. */
  async refresh(): Promise<boolean> {
    // True here means only that there is nothing to repeat: a guest who isn't in has no show to
    // load, and work in progress keeps its turn.
    if (!this.#show.guest || this.view.current.busy) return true;
    this.#refresh ??= this.#lookForNews().finally(() => {
      this.#refresh = null;
    });
    return this.#refresh;
  }

  /** The phone has a line again, and says so a moment before that is true. */
  async comeBack(): Promise<void> {
    for (let repeat = 0; !(await this.refresh()) && repeat < MOST_REPEATS; repeat += 1) await pauseBeforeRepeat(repeat);
  }

  async #lookForNews(): Promise<boolean> {
    const { message } = this.view.current;
    // What was said meanwhile has yet to be read.
    const isRead = () => this.view.current.message === message;
    try {
      await this.#show.load();
      if (isRead()) this.#say('');
      return true;
    } catch (error) {
      // After joining, an invitation is there only if he opened another link. Without one, a
      // refusal is just reported, and he can still reconnect by hand.
      if (error instanceof GuestRefused && this.#invitation !== '') await this.#alone(() => this.#resume());
      else if (isRead()) {
        this.#sayFailure('Connection unavailable. Reconnect and refresh to see current status.', error);
      }
      // A refusal is an answer too, so comeBack stops repeating; only a failure of another kind
      // counts as no answer.
      return error instanceof GuestRefused;
    }
  }

  async reconnect(): Promise<void> {
    if (this.#show.guest) await this.#alone(() => this.#resume());
  }

  async #resume(): Promise<void> {
    this.#say('');
    try {
      const grant = await this.#ask('resume', { resumeSecret: this.#resumeSecret });
      // A grant for a different singer is treated as a failure, so the page never slips into
      // another guest's place.
      if (!isGrant(grant) || grant.singerId !== this.#show.guest?.singerId)
        throw new Error('That is the session of another guest.');
      this.#show.guest = grant;
      await this.#show.load();
    } catch (error) {
      // The old place is given up only if the room refused it and also accepts the invitation now
      // held. A dropped connection alone never costs him his place.
      if (error instanceof GuestRefused && (await this.#isInvited())) return this.#beginAnew();
      this.#sayFailure('Could not reconnect. The show may be offline or access may have expired.', error);
    }
  }

  async #isInvited(): Promise<boolean> {
    if (this.#invitation === '') return false;
    const asked = this.#ask('admission', { invitation: this.#invitation });
    return asked.then(
      () => true,
      () => false,
    );
  }

  #beginAnew(): void {
    this.#show.leave();
    this.#pending = null;
    // This runs inside #alone, so busy must stay true over the reset; #alone lowers it when the
    // work ends.
    this.view.change({ ...FIRST_VIEW, busy: true });
  }

  search(query: string): Promise<void> {
    return this.#show.search(query);
  }

  async more(): Promise<void> {
    // Paging has its own flag instead of the busy one, so a guest can read on while a command is
    // being sent.
    if (this.view.current.readingOn) return;
    this.view.change({ readingOn: true, message: '' });
    try {
      await this.#show.more();
    } catch {
      this.#say('Could not load more songs. Check your connection.');
    }
    this.view.change({ readingOn: false });
  }

  async request(versionId: string): Promise<void> {
    const song = this.view.current.songs.find(({ id }) => id === versionId);
    // A song no longer listed, or one that already has a waiting request, is passed over without a
    // message.
    if (!song || requestOf(song, waitingRequests(this.view.current))) return;
    await this.#want({ operation: 'request', content: { versionId }, song: songKey(song) });
  }

  async withdraw(requestId: string): Promise<void> {
    const request = this.view.current.snapshot?.requests.find(({ id }) => id === requestId);
    if (!request || !isUpcoming(request.status)) return;
    await this.#want({ operation: 'withdraw', content: { requestId }, song: null });
  }

  /** 0: the guest is back. */
  async setAvailability(minutes: number): Promise<void> {
    // The hold is a special value in the snapshot, checked first because the guest can't end it
    // himself by sending minutes.
    if (this.view.current.snapshot?.unavailableUntilMs === SINGER_ON_HOLD) {
      return this.#say('Ask the host to return you to the rotation.');
    }
    if (!Number.isInteger(minutes) || minutes < 0 || minutes > LONGEST_ABSENCE) {
      return this.#say('Choose a whole number of minutes from 0 to 60.');
    }
    await this.#want({ operation: 'availability', content: { minutes }, song: null });
  }

  async applaud(): Promise<void> {
    await this.#want({ operation: 'applause', content: {}, song: null });
  }

  async sendPhoto(dataUrl: string): Promise<void> {
    // #want gives false only when other work had the turn. Another caller may get in first after
    // the wait, hence the loop.
    if (!this.view.current.snapshot?.photoEnabled) return;
    // While it was being prepared, the guest has perhaps asked for a song.
    while (!(await this.#want({ operation: 'photo', content: { dataUrl }, song: null }))) await this.#work;
  }

  async requestMissing(typedTitle: string, typedArtist: string): Promise<void> {
    const [title, artist] = [typedTitle.trim(), typedArtist.trim()];
    if (title === '' || title.length > MOST_SONG_TEXT || artist.length > MOST_SONG_TEXT) {
      return this.#say('Enter a title and keep each field within 200 characters.');
    }
    await this.#want({ operation: 'missing-request', content: { title, artist }, song: null });
  }

  async checkOutcome(): Promise<void> {
    await this.#alone(async () => {
      const pending = this.#pending;
      if (!pending) return;
      const { commandId } = pending.command;
      let outcome: GuestOutcome | null;
      try {
        outcome = await this.#ask('outcome', { commandId }, this.#show.guest?.session);
        if (outcome !== null && !isCommandOutcome(outcome)) throw new Error('That is no outcome.');
      } catch (error) {
        return this.#sayFailure('Could not check the request. Reconnect and try again.', error);
      }
      // No outcome leaves the command pending and unlocks retryPending, which sends it again with
      // the same commandId.
      if (outcome) return this.#settle(pending, outcome);
      this.view.change({
        retryAvailable: true,
        message: 'No outcome is available yet. You can check again or retry the original action safely.',
      });
    });
  }

  async retryPending(): Promise<void> {
    await this.#alone(async () => {
      if (this.#pending && this.view.current.retryAvailable) await this.#send(this.#pending);
    });
  }

  /**
   * Turns a wish into a command built on the current snapshot, with a new id. True says the turn
   * was had, not that something was sent: without a snapshot, or with a command pending, nothing
   * goes out.
   */
  #want(wish: GuestWish): Promise<boolean> {
    return this.#alone(async () => {
      const { snapshot } = this.view.current;
      if (snapshot && !this.#pending) await this.#send(commandFor(wish, snapshot, randomGuestSecret()));
    });
  }

  async #send(pending: PendingCommand, repeat = 0): Promise<void> {
    const { wish, command } = pending;
    // Stored before asking, so that a lost answer leaves the command to be checked or retried.
    this.#pending = pending;
    this.view.change({ message: '', retryAvailable: false });
    let outcome: GuestOutcome;
    try {
      outcome = await this.#ask(wish.operation, { command }, this.#show.guest?.session);
      if (!isCommandOutcome(outcome)) throw new Error('That is no outcome.');
    } catch {
      const { subject } = COMMAND_TEXTS[wish.operation];
      return this.view.change({
        uncertain: true,
        message: `${subject} may have been received. Check its outcome before making another request.`,
      });
    }
    await this.#settle(pending, outcome, repeat);
  }

  /** The answer is known. What only came too late is wished again, of the show as it is now. */
  async #settle({ wish, command }: PendingCommand, outcome: GuestOutcome, repeat = 0): Promise<void> {
    this.#pending = null;
    const { taken } = this.view.current;
    const { commandId } = command;
    const isTaken = outcome.ok && wish.song !== null;
    this.view.change({
      uncertain: false,
      retryAvailable: false,
      taken: isTaken ? new Map(taken).set(wish.song, { commandId, revision: outcome.revision }) : taken,
    });
    const { done } = COMMAND_TEXTS[wish.operation];
    const answer = outcome.ok ? done : asSentence(outcome.message);
    try {
      // Each resend is a new command with its own id, and repeat travels through #send and back
      // here, so the chain ends after MOST_REPEATS resends. The final answer is then reported like
      // any other refusal.
      if (cameTooLate(outcome) && repeat < MOST_REPEATS) {
        await pauseBeforeRepeat(repeat);
        // One lost answer doesn't end the wish.
        await this.#show.loadSnapshot().catch(() => this.#show.loadSnapshot());
        const { snapshot } = this.view.current;
        if (snapshot) return this.#send(commandFor(wish, snapshot, randomGuestSecret()), repeat + 1);
      }
      await this.#show.load();
    } catch {
      return this.#say(`${answer} Refresh when connected${outcome.ok ? ' for status' : ''}.`);
    }
    this.#say(outcome.ok ? answer : `${answer} Review the refreshed list before trying again.`);
  }

  /** One thing at a time. False: something else is being done. */
  async #alone(work: () => Promise<void>): Promise<boolean> {
    if (this.view.current.busy) return false;
    this.view.change({ busy: true });
    this.#work = work().finally(() => {
      this.#work = null;
      this.view.change({ busy: false });
    });
    await this.#work;
    return true;
  }

  #sayFailure(sentence: string, cause: unknown): void {
    this.#say(cause instanceof GuestRefused ? `${sentence} ${SCAN_AGAIN}` : sentence);
  }

  #say(message: string): void {
    this.view.change({ message });
  }
}

function isGrant(value: unknown): value is GuestSessionGrant {
  const isText = (part: unknown) => typeof part === 'string' && part !== '';
  return isRecord(value) && isText(value.session) && isText(value.singerId);
}

/**
 * Lets another sentence follow the room's message: "Too late" becomes "Too late.", while "Too
 * late!" stays as it is.
 */
function asSentence(text: string): string {
  return /[.!?…]$/.test(text) ? text : `${text}.`;
}
