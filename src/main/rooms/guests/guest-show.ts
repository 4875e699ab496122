import type { LocalRecordingLookup, ShowCommand } from '../../../domain/show/commands.ts';
import type { CommandOutcome, ShowState } from '../../../domain/show/state.ts';
import { isSystemTrouble, sentenceOf } from '../../../shared/failure.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import { applyCommands, type GivenCommand } from '../../show/apply-commands.ts';
import { recordQueuedSongs } from '../../store/song-history.ts';
import type { GuestQueueStore } from '../../store/store.ts';
import { UncertainCommit } from '../../store/stored-show.ts';
import { GivingWay } from './giving-way.ts';

export interface GuestChange<Answer> {
  readonly answer: Answer;
  /** Null: the show stays as it is. */
  readonly next: ShowState | null;
  /** Those that led to it. */
  readonly commands: readonly ShowCommand[];
}

export function withoutChange<Answer>(answer: Answer): GuestChange<Answer> {
  return { answer, next: null, commands: [] };
}

/** The host's show, as guests change it: they share its connection, and all that a change sets in motion. */
export class GuestShow {
  readonly #store: GuestQueueStore;
  readonly #running: Pick<Running, 'settings' | 'store' | 'showNotice'>;
  readonly #givingWay = new GivingWay();

  constructor(store: GuestQueueStore, running: Pick<Running, 'settings' | 'store' | 'showNotice'>) {
    this.#store = store;
    this.#running = running;
  }

  get settings() {
    return this.#running.settings;
  }

  /** Of trouble that the guests can't help. */
  tellHost(message: string): void {
    this.#running.showNotice(message, 'error');
  }

  /** The last committed show, or inside a transaction the one that it changes. Throws when guests may do nothing now. */
  read(): ShowState {
    return this.#read(false);
  }

  /** The same for what ends a room, which is still possible when the application ends. */
  readToClose(): ShowState {
    return this.#read(true);
  }

  #read(isCleanup: boolean): ShowState {
    this.#store.assertAuthority(isCleanup);
    const state = this.#store.show.read();
    if (state === null) throw new Refusal('Show is unavailable.');
    return state;
  }

  transaction<Result>(work: () => Result): Result {
    try {
      return this.#store.show.transaction(work);
    } catch (error) {
      if (error instanceof UncertainCommit) this.#store.reportUncertainCommit();
      // The guest isn't told why, and only the host can help.
      else if (isSystemTrouble(error)) {
        this.tellHost(`The show could not be saved. ${sentenceOf(error)}`);
      }
      throw error;
    }
  }

  /** All that `work` writes is committed with the show that it gives, which then becomes the current one. */
  change<Answer>(work: () => GuestChange<Answer>): Answer {
    const { answer, next, commands } = this.transaction(() => {
      const change = work();
      if (change.next !== null) {
        recordQueuedSongs(this.#store.db, this.#store.show.read(), change.next);
        this.#store.show.write(change.next);
      }
      return change;
    });
    if (next !== null) this.#store.committed(next, commands);
    return answer;
  }

  /** All commands take effect or none. A refusal isn't worth a new show: the guest's own receipt keeps it. */
  apply(
    commands: readonly GivenCommand[],
    localRecordingFor: LocalRecordingLookup | null,
  ): GuestChange<CommandOutcome> {
    const before = this.read();
    const singerId = commands.find(({ actor }) => actor.role === 'singer')?.actor.id ?? null;
    const now = performance.now();
    if (this.#givingWay.hasToWait(singerId, now)) {
      const { revision } = before;
      return withoutChange({ ok: false, code: 'REVISION_CONFLICT', message: 'Show state has changed', revision });
    }
    const { state, outcome } = applyCommands(before, commands, {
      settings: this.settings,
      nowMs: Date.now(),
      history: this.#running.store,
      localRecordingFor,
      isLost: null,
    });
    this.#givingWay.note(singerId, outcome, now);
    return outcome.ok
      ? { answer: outcome, next: state, commands: commands.map(({ command }) => command) }
      : withoutChange(outcome);
  }
}
