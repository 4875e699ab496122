import type { ControlLibraryPage, ControlLibraryQuery } from '../../control/library.ts';
import { ControlError } from '../../control/protocol.ts';
import { visibleVersions } from '../../domain/show/allowed-versions.ts';
import type { LibraryVersion, StreamingSource } from '../../domain/songs/library-version.ts';
import { sourceIsVisible } from '../../domain/songs/version-source.ts';
import { ReadyThread } from '../../machine/ready-thread.ts';
import { digestOf } from '../../machine/secrets.ts';
import { inTurn } from '../../shared/in-turn.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import type { FoundPart, LibraryOrder } from './library-worker.ts';

/** To hand them over takes the main loop a moment for each. */
const SONGS_AT_ONCE = 250;
const IDLE_MS = 10 * 60_000;

/**
 * The songs that may be sung, page by page. They are ordered and searched in a thread: in a large library that takes half a
 * second, in which the show would stand still.
 */
export class LibraryForClients {
  readonly #running: Running;
  readonly #services: Uses<'karaokeProviders'>;
  readonly #thread = new ReadyThread<LibraryOrder, FoundPart | null>(
    new URL('./library-worker.ts', import.meta.url),
    IDLE_MS,
  );
  /** A second order at the same time would go to a thread that knows nothing. */
  readonly #inTurn = inTurn();
  #number = 0;
  #songs: readonly LibraryVersion[] = [];
  /** What decides on the songs. */
  #basis: readonly unknown[] = [];

  constructor(running: Running, services: Uses<'karaokeProviders'>) {
    this.#running = running;
    this.#services = services;
  }

  async page({ text, cursor, limit }: ControlLibraryQuery): Promise<ControlLibraryPage> {
    this.#follow();
    const { showId, hostEpoch, revision } = this.#running.state;
    const library = this.#number;
    const songs = this.#songs;
    const scope = digestOf(JSON.stringify([showId, hostEpoch, revision, text, library]));
    const offset = cursor === null ? 0 : offsetOf(cursor, scope);
    const { count, items } = await this.#inTurn(() => this.#find({ library, text, offset, limit }, songs));
    if (cursor !== null && offset >= count) throw staleCursor();
    const next = offset + limit;
    return { revision, count, nextCursor: next < count ? cursorFor(scope, next) : null, items };
  }

  #follow(): void {
    const { state, settings } = this.#running;
    const { karaFun, partyTyme } = this.#services.karaokeProviders;
    /** Songs of an account can't be sung without it. */
    const isOpen: Readonly<Record<StreamingSource['provider'], boolean>> = {
      youtube: true,
      karafun: karaFun.account.signIn !== null,
      partytyme: partyTyme.account.status.state === 'connected',
    };
    const visible = visibleVersions(state, settings);
    const basis = [visible, this.#running.sourceVisibilityRevision, ...Object.values(isOpen)];
    if (basis.every((part, place) => part === this.#basis[place])) return;
    this.#basis = basis;
    this.#songs = visible.filter(
      (version) =>
        sourceIsVisible(version, settings.sourceVisibility) && (!version.source || isOpen[version.source.provider]),
    );
    this.#number += 1;
  }

  async #find(
    wanted: Exclude<LibraryOrder, { readonly songs: unknown }>,
    songs: readonly LibraryVersion[],
  ): Promise<FoundPart> {
    const found = await this.#thread.ask(wanted, null);
    if (found) return found;
    const { library } = wanted;
    for (let start = 0; start === 0 || start < songs.length; start += SONGS_AT_ONCE) {
      const part = songs.slice(start, start + SONGS_AT_ONCE);
      await this.#thread.ask({ library, isNew: start === 0, songs: part }, null);
    }
    const answer = await this.#thread.ask(wanted, null);
    if (!answer) throw new Error('The thread has lost the library.');
    return answer;
  }
}

/** Good for as long as neither the show nor its library changes. */
function cursorFor(scope: string, offset: number): string {
  return Buffer.from(`${scope}:${offset}`).toString('base64url');
}

function offsetOf(cursor: string, scope: string): number {
  const offset = Number(Buffer.from(cursor, 'base64url').toString().split(':')[1]);
  if (Number.isSafeInteger(offset) && offset >= 1 && cursorFor(scope, offset) === cursor) return offset;
  throw staleCursor();
}

function staleCursor(): ControlError {
  return new ControlError('stale-cursor', 'The library changed. Start this search again without a cursor.');
}
