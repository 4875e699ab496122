import type { CommandActor, CommandOf } from '../../domain/show/commands.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { CommandOutcome } from '../../domain/show/state.ts';
import { adviceOn, sentenceOf } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import type { GivenCommand } from '../show/apply-commands.ts';

/** Who asks, by an id of their own, and the show that they saw. */
export interface AudienceRequest {
  readonly actor: CommandActor;
  readonly commandId: string;
  readonly showId: string;
  readonly hostEpoch: string;
  readonly expectedRevision: number;
  /** Whoever asks may still do so. */
  readonly stillAuthorized: () => boolean;
}

type AudienceErrorCode = Extract<CommandOutcome, { readonly ok: false }>['code'] | 'AUDIO' | 'PHOTO';

export type AudienceOutcome =
  | { readonly ok: true; readonly revision: number }
  | { readonly ok: false; readonly code: AudienceErrorCode; readonly message: string; readonly revision: number };

/** Ends a request with its code. */
export class AudienceRefusal extends Refusal {
  readonly code: AudienceErrorCode;

  constructor(code: AudienceErrorCode, message: string) {
    super(message);
    this.code = code;
  }
}

export interface AudienceAct {
  readonly command: { readonly type: 'applause' } | CommandOf<'photo'>;
  /** The singer display has to be seen for it. */
  readonly isSeen: boolean;
  /** What is said of anything that fails without a sentence of its own. */
  readonly failure: { readonly code: 'AUDIO' | 'PHOTO'; readonly message: string };
  /** Why nobody may ask at all, and why it doesn't count any more. */
  readonly sentences: { readonly unavailable: string; readonly changed: string };
  /** Throws when it no longer fits what is sung now. */
  check(when: 'before' | 'after'): void;
  /** Resolves when the room hears or sees it. */
  perform(): Promise<void>;
  /** The show with it was saved; the windows hear of it next. */
  recorded(): void;
}

interface InFlight {
  readonly fingerprint: string;
  readonly outcome: Promise<AudienceOutcome>;
}

/** Records what the audience does, and only when the room has heard or seen it. Who repeats himself is answered once. */
export class AudienceRequests {
  readonly #running: Running;
  readonly #services: Uses<'showReports'>;
  readonly #inFlight = new Map<string, InFlight>();

  constructor(running: Running, services: Uses<'showReports'>) {
    this.#running = running;
    this.#services = services;
  }

  /** `turn`: waits until this one may begin. */
  async request(
    { stillAuthorized, ...asked }: AudienceRequest,
    act: AudienceAct,
    turn: (run: () => Promise<AudienceOutcome>) => Promise<AudienceOutcome>,
  ): Promise<AudienceOutcome> {
    const { commandId, ...content } = asked;
    const given: GivenCommand = { ...asked, command: act.command };
    const fingerprint = JSON.stringify({ ...content, command: act.command });
    const other = this.#inFlight.get(commandId);
    if (other?.fingerprint === fingerprint) return other.outcome;
    if (other) return this.#refused('COMMAND_ID_REUSED', 'Command ID was reused with different content');

    const { state } = this.#running;
    const preview = this.#running.apply(state, [given]).outcome;
    if (!preview.ok || byId.find(state.receipts, commandId)) return preview;
    const outcome = turn(() => this.#run(given, act, stillAuthorized)).finally(() => this.#inFlight.delete(commandId));
    this.#inFlight.set(commandId, { fingerprint, outcome });
    return outcome;
  }

  async #run(given: GivenCommand, act: AudienceAct, stillAuthorized: () => boolean): Promise<AudienceOutcome> {
    const running = this.#running;
    const { unavailable, changed } = act.sentences;
    const mayAct = () => !running.shuttingDown && stillAuthorized();
    /** The show with it, as everything is at this moment. */
    const apply = (when: 'before' | 'after') => {
      const isSameShow = given.showId === running.state.showId && given.hostEpoch === running.state.hostEpoch;
      if (!mayAct() || !isSameShow) throw new AudienceRefusal('UNAVAILABLE', changed);
      act.check(when);
      const { state, outcome } = running.apply(running.state, [given]);
      if (!outcome.ok) throw new AudienceRefusal(outcome.code, outcome.message);
      return { state, outcome };
    };
    try {
      if (!mayAct()) throw new AudienceRefusal('UNAVAILABLE', unavailable);
      await running.ensureSingerDisplayReady(act.isSeen);
      apply('before');
      await act.perform();
      const { state, outcome } = apply('after');
      running.store.save(state, [], null);
      this.#services.showReports.engagement(act.command.type, given.commandId ?? '');
      act.recorded();
      running.install(state, [act.command]);
      return outcome;
    } catch (error) {
      if (error instanceof AudienceRefusal) return this.#refused(error.code, error.message);
      if (!(error instanceof Refusal)) running.reportFault(error);
      // Guests learn nothing of the host's files.
      const sentence = given.actor.role === 'host' ? sentenceOf(error) : adviceOn(error);
      return this.#refused(act.failure.code, sentence || act.failure.message);
    }
  }

  #refused(code: AudienceErrorCode, message: string): AudienceOutcome {
    return { ok: false, code, message, revision: this.#running.state.revision };
  }
}
