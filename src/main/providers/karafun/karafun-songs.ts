import { basename, dirname, join } from 'node:path';
import type { SongProgress } from '../../../bridges/preparation.ts';
import { AccountError } from '../../../catalog/karafun/account-error.ts';
import type { ReadKit } from '../../../catalog/karafun/kit-worker.ts';
import { type KitDescription, requestKit } from '../../../catalog/karafun/songs.ts';
import { isVersionAllowed } from '../../../domain/show/allowed-versions.ts';
import { byId } from '../../../domain/show/keyed-lists.ts';
import type { LibraryVersion, StreamingSource } from '../../../domain/songs/library-version.ts';
import { ServiceError } from '../../../machine/ask-service.ts';
import { type InternetConnection, internetConnection } from '../../../machine/internet-connection.ts';
import { beforeAbort } from '../../../shared/before-abort.ts';
import { errorCode } from '../../../shared/failure.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { NoConnection, type PreparationEnd, PreparationQueue } from '../../preparation/preparation-queue.ts';
import { NOT_CONNECTED, type PlayingRight, type SongSupplier, StillComing } from '../../preparation/song-supplier.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import { activeRequest } from '../../show/song-media.ts';
import type { MediaRow } from '../../store/media-rows.ts';
import { makeAccountFolder } from '../account-folder.ts';
import type { KaraFunAccount, KaraFunSignIn } from './karafun-account.ts';
import { downloadKit, kitPath, NO_FOLDER, openKit } from './kit-file.ts';

type KaraFunVersion = LibraryVersion & {
  readonly source: Extract<StreamingSource, { readonly provider: 'karafun' }>;
};
type Report = Parameters<ConstructorParameters<typeof PreparationQueue>[0]['prepare']>[1];

const SIGN_IN = 'Sign in to KaraFun in Sources, then press Play to continue.';
const SIGNED_OUT: SongProgress = { phase: 'failed', received: 0, total: null, failure: SIGN_IN };
const PREPARING = 'Preparing KaraFun audio. Press Play when it’s ready.';
const RENEWED = 'The KaraFun recording changed and is being prepared again.';
const FAILED = 'KaraFun preparation failed. Retry the song.';
const PLAYS = 'Stop this performance first, then Retry and Play. Your request stays in the queue.';
const CHANGED = 'The recording or account changed during preparation. Retry the song.';

/** Brings the recordings of the host's KaraFun account, one after the other, and lets them play as long as it holds. */
export class KaraFunSongs implements SongSupplier {
  readonly needsRight = true;
  readonly #running: Running;
  readonly #services: Uses<'mediaFolders' | 'preparation'>;
  readonly #account: KaraFunAccount;
  readonly #queue: PreparationQueue;
  readonly #closing = new AbortController();
  /** Of the song that was started last: it may be paused and resumed. */
  #started: { readonly versionId: string; readonly read: ReadKit } | null = null;

  constructor(
    running: Running,
    services: Uses<'mediaFolders' | 'preparation'>,
    account: KaraFunAccount,
    connection: InternetConnection = internetConnection,
  ) {
    this.#running = running;
    this.#services = services;
    this.#account = account;
    const ports = {
      prepare: (versionId: string, report: Report) => this.#bring(versionId, report),
      changed: () => services.preparation.progressed(),
      reportFault: running.reportFault,
    };
    this.#queue = new PreparationQueue(ports, connection);
  }

  obstacle({ id }: LibraryVersion, isHere: boolean): string | null {
    const refusal = this.#refusal();
    if (refusal !== null || isHere || !this.#queue.hasGivenUp(id)) return refusal;
    return this.#queue.failureOf(id);
  }

  prepare({ id }: LibraryVersion): string {
    const refusal = this.#refusal();
    if (refusal !== null) throw new Refusal(refusal);
    const isActive = activeRequest(this.#running.state)?.versionId === id;
    if (isActive && this.#services.preparation.isHere(id)) throw new Refusal(PLAYS);
    this.#queue.wish(id);
    return PREPARING;
  }

  idle(): Promise<void> {
    return this.#queue.idle();
  }

  async authorise(version: LibraryVersion, signal: AbortSignal): Promise<PlayingRight> {
    const { id, source } = version as KaraFunVersion;
    // It already comes: KaraFun need not be asked again and again.
    if (this.#queue.active === id || this.#queue.waiting.includes(id)) throw new StillComing(PREPARING);
    const described = await this.#describe(source, signal);
    const { signIn } = this.#account;
    if (!signIn) throw new AccountError('expired');
    const media = this.#running.store.media(id);
    const isActive = activeRequest(this.#running.state)?.versionId === id;
    // A song is sung to its end from the recording that it was begun with.
    const known = this.#started?.versionId === id && this.#started.read.fingerprint === media?.fingerprint;
    const isSame = media !== null && isOf(signIn, media) && basename(media.path).includes(described.md5);
    const read =
      known && (isActive || isSame) ? this.#started?.read : isSame && (await openKit(media.path, described, signal));
    if (read && read.fingerprint === media?.fingerprint) {
      this.#started = { versionId: id, read };
      return { ended: signIn.ended, recording: read.kit };
    }
    this.#queue.wish(id);
    throw new StillComing(media && isOf(signIn, media) && !isSame ? RENEWED : PREPARING);
  }

  progress(versionId: string): SongProgress {
    return this.#refusal() === SIGN_IN ? SIGNED_OUT : this.#queue.progress(versionId);
  }

  follow(versionIds: readonly string[]): void {
    const { signIn } = this.#account;
    if (!signIn) {
      this.#queue.follow([]);
      return;
    }
    const missing = versionIds.filter((id) => {
      const media = this.#running.store.media(id);
      return !media || !isOf(signIn, media) || !this.#services.preparation.isReady(id);
    });
    // It had come in this run, and its file is gone since then.
    for (const id of missing) if (this.#queue.failureOf(id) === null) this.#queue.forget(id);
    this.#queue.follow(missing);
  }

  /** With another sign-in every song that waits is tried once more. */
  accountChanged(): void {
    if (!this.#account.signIn) this.#started = null;
    for (const { versionId } of this.#queue.failures) this.#queue.forget(versionId);
    this.#services.preparation.followQueue();
    this.#services.preparation.progressed();
  }

  async shutdown(): Promise<void> {
    this.#closing.abort(new Refusal('The application is closing.'));
    await this.#queue.shutdown();
  }

  /** Null: the account can play, or will in a moment. */
  #refusal(): string | null {
    if (this.#running.deployment.karaFun === null) return NOT_CONNECTED;
    const { state } = this.#account.status;
    return state === 'connected' || state === 'connecting' ? null : SIGN_IN;
  }

  #find(versionId: string): KaraFunVersion | null {
    const { state, settings } = this.#running;
    const version = byId.find(state.versions, versionId);
    return version?.source?.provider === 'karafun' && isVersionAllowed(state, versionId, settings)
      ? (version as KaraFunVersion)
      : null;
  }

  #describe({ catalog, songId }: KaraFunVersion['source'], signal: AbortSignal): Promise<KitDescription> {
    if (catalog !== 'catalog') throw new AccountError('not-supported');
    const domains = this.#running.deployment.karaFun?.mediaDomains ?? [];
    return this.#account.ask(signal, (ask) => requestKit(ask, songId, domains));
  }

  async #bring(versionId: string, report: Report): Promise<PreparationEnd> {
    // The system may be asking for the password of its store, and nobody answers.
    await beforeAbort(this.#account.settled(), this.#closing.signal);
    const { signIn } = this.#account;
    const version = this.#find(versionId);
    const mediaDomains = this.#running.deployment.karaFun?.mediaDomains;
    if (!version || !signIn || !mediaDomains)
      throw new Refusal('Sign in to KaraFun and check the show policy before preparing this song.');
    const { songId } = version.source;
    const signal = AbortSignal.any([signIn.ended, this.#closing.signal]);
    try {
      const described = await this.#describe(version.source, signal);
      const folder = await this.#accountFolder(signIn);
      const path = kitPath(folder, songId, described);
      const { fingerprint } =
        (await openKit(path, described, signal)) ??
        (await downloadKit(path, folder, {
          described,
          mediaDomains,
          signal,
          arriving: (received, total) => report({ phase: 'downloading', received, total }),
          checking: () => report({ phase: 'checking', received: 0, total: null }),
        }));
      signal.throwIfAborted();
      if (this.#find(versionId)?.source.songId !== songId) throw new Refusal(CHANGED);
      this.#running.store.save(this.#running.state, [{ id: versionId, path, fingerprint }], null);
      this.#services.preparation.arrived(versionId);
      this.#running.broadcast();
      return 'done';
    } catch (error) {
      // The next sign-in brings it.
      if (this.#account.signIn !== signIn) return 'withdrawn';
      throw this.#refusalOf(error);
    }
  }

  async #accountFolder(signIn: KaraFunSignIn): Promise<string> {
    const { mediaFolders } = this.#services;
    // No later run could use what belongs to a sign-in that ends with this one.
    const root = signIn.isRemembered
      ? await mediaFolders.subscription('karafun')
      : join(mediaFolders.temporary(), 'karafun');
    // Anew for each song: the host may have removed it.
    return makeAccountFolder(root, signIn.accountScope, NO_FOLDER);
  }

  #refusalOf(error: unknown): Refusal {
    if (error instanceof AccountError && error.cause instanceof ServiceError && error.cause.reason === 'unreachable') {
      return new NoConnection(error.message, { cause: error });
    }
    if (error instanceof Refusal) return error;
    // The disk's failures are nobody's fault here.
    if (errorCode(error) === '') this.#running.reportFault(error);
    return new Refusal(FAILED, { cause: error });
  }
}

/** The recording came with this sign-in. */
const isOf = ({ accountScope }: KaraFunSignIn, { path }: MediaRow): boolean => basename(dirname(path)) === accountScope;
