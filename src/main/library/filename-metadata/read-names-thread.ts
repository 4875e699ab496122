import { ReadyThread } from '../../../machine/ready-thread.ts';
import { inTurn } from '../../../shared/in-turn.ts';
import type { NamesToRead, ReadName } from './read-names.ts';

/** A library is read in many parts; after that nobody may ask again for the rest of the night. */
const IDLE_MS = 10_000;

/** Reads file names away from the main loop, one order after the other. */
export class ReadNamesThread {
  readonly #thread = new ReadyThread<NamesToRead, readonly ReadName[]>(
    new URL('./read-names-worker.ts', import.meta.url),
    IDLE_MS,
  );
  readonly #inTurn = inTurn();

  read(names: NamesToRead): Promise<readonly ReadName[]> {
    return this.#inTurn(() => this.#thread.ask(names, null));
  }
}
