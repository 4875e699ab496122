import { lstat, mkdir, realpath } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { SongProgress } from '../../bridges/preparation.ts';
import { isVersionAllowed } from '../../domain/show/allowed-versions.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { LibraryVersion, StreamingSource } from '../../domain/songs/library-version.ts';
import { ServiceError } from '../../machine/ask-service.ts';
import { removeLeftFolders } from '../../machine/own-folder.ts';
import { beforeAbort } from '../../shared/before-abort.ts';
import { errorCode, isSystemTrouble } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';
import { remembered } from '../../shared/remembered.ts';
import { sameStoredMedia } from '../media/cached-video.ts';
import type { Subscription } from '../preparation/media-folders.ts';
import {
  CUT_OFF,
  NoConnection,
  PassingTrouble,
  type PreparationEnd,
  PreparationQueue,
  type Reported,
} from '../preparation/preparation-queue.ts';
import {
  type IsRead,
  NOT_CONNECTED,
  ON_ITS_WAY,
  type PlayingRight,
  type SongSupplier,
  StillComing,
  stuck,
} from '../preparation/song-supplier.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { activeRequest } from '../show/song-media.ts';
import type { MediaRow } from '../store/media-rows.ts';
import type { Account, SignIn } from './account.ts';

type SourceOf<Provider> = Extract<StreamingSource, { readonly provider: Provider }>;
/** So long somebody who has pressed Play waits for it. */
const LONGEST_SIGN_IN_MS = 10_000;
/** Nothing of a song has come for so long: whoever waits for it reads why. */
const LONGEST_SILENCE_MS = 7_000;

type Report = (progress: Reported) => void;

/** A song on its way into the folder of its account. */
export interface Bringing<Provider, Offer> {
  readonly source: SourceOf<Provider>;
  readonly offer: Offer;
  readonly folder: string;
  readonly signal: AbortSignal;
  readonly report: Report;
  /** It is being sung: the file that it has must stay as it is. */
  isPlaying(): boolean;
}

/** A song that is about to play. */
export interface Starting<Offer> {
  readonly versionId: string;
  readonly offer: Offer;
  /** Null: none has come with this account. */
  readonly media: MediaRow | null;
  readonly signIn: SignIn;
  /** It goes on, as after a pause. */
  readonly isActive: boolean;
  readonly signal: AbortSignal;
  /** To be called now and then while something of a large file comes, and when it is whole. */
  readonly isRead: IsRead;
}

/** How one service finds, fetches and proves its recordings. `Offer`: what it has of a song at this moment. */
export interface SongService<Provider extends Subscription, Offer> {
  readonly provider: Provider;
  readonly sentences: {
    readonly signIn: string;
    readonly notReady: string;
    readonly preparing: string;
    readonly failed: string;
    /** Nobody answers, or not now. */
    readonly unavailable: string;
    /** Something else stands in the place of the account's folder. */
    readonly occupied: string;
  };
  /** False: this build doesn't know where the service is. */
  isKnown(): boolean;
  /** Refuses when this account may not play the song. */
  offerOf(source: SourceOf<Provider>, signal: AbortSignal): Promise<Offer>;
  /** The file that an earlier run has left whole, or a new one. */
  bring(song: Bringing<Provider, Offer>): Promise<Pick<MediaRow, 'path' | 'fingerprint'>>;
  /** A text: what the host reads while the song has to come first. */
  rightTo(song: Starting<Offer>): Promise<PlayingRight | string>;
}

export const PLAYS = 'Stop this performance first, then Retry and Play. Your request stays in the queue.';

/** Brings the songs of one of the host's accounts, one after the other, and lets them play as long as it holds. */
export class AccountSongs<Provider extends Subscription, Offer> implements SongSupplier {
  readonly needsRight = true;
  readonly #running: Running;
  readonly #services: Uses<'mediaFolders' | 'preparation'>;
  readonly #account: Account;
  readonly #service: SongService<Provider, Offer>;
  /** Of all songs, as long as the account can't play. */
  readonly #refused: readonly SongProgress[];
  readonly #queue: PreparationQueue;
  readonly #closing = new AbortController();
  /** Ends the download that runs: the show no longer allows its song. */
  #unwanted = new AbortController();
  /** Nobody has answered the last question: none of its songs can start. */
  #isSilent = false;
  /** Songs whose recording no start may use, with what the service has in its place. */
  readonly #outdated = new Map<string, Offer>();
  /** Songs that the service doesn't give to this account. */
  readonly #denied = new Set<string>();
  /** The sign-in that the songs were looked at with. A session that is renewed leaves it as it is. */
  #lookedAt: AbortSignal | null = null;

  constructor(
    running: Running,
    services: Uses<'mediaFolders' | 'preparation'>,
    account: Account,
    service: SongService<Provider, Offer>,
  ) {
    this.#running = running;
    this.#services = services;
    this.#account = account;
    this.#service = service;
    const refused = { phase: 'failed', received: 0, total: null } as const;
    this.#refused = [
      { ...refused, failure: service.sentences.signIn, isSignedOut: true },
      { ...refused, failure: NOT_CONNECTED },
    ];
    this.#queue = new PreparationQueue({
      prepare: (versionId, report) => this.#bring(versionId, report),
      changed: () => services.preparation.progressed(),
      reportFault: running.reportFault,
    });
  }

  obstacle({ id }: LibraryVersion, isHere: boolean): string | null {
    if (this.#isUnreached) return null;
    const refusal = this.#refusal();
    if (refusal !== null || !this.#queue.hasGivenUp(id) || (isHere && this.#isCurrent(id))) return refusal;
    return this.#queue.failureOf(id);
  }

  delay({ id }: LibraryVersion): string | null {
    if (this.#isSilent || this.#isUnreached) return this.#service.sentences.unavailable;
    return this.#isCurrent(id) ? null : ON_ITS_WAY;
  }

  prepare({ id }: LibraryVersion): string {
    const refusal = this.#refusal();
    if (refusal !== null) throw new Refusal(refusal);
    if (this.#isPlaying(id)) throw new Refusal(PLAYS);
    this.#queue.wish(id);
    return this.#service.sentences.preparing;
  }

  idle(): Promise<void> {
    return this.#queue.idle();
  }

  async authorise(
    { id, source }: LibraryVersion,
    signal: AbortSignal,
    isRead: IsRead = () => {},
  ): Promise<PlayingRight> {
    const { sentences } = this.#service;
    // It already comes: the service need not be asked again and again.
    const isComing = this.#queue.active === id || this.#queue.waiting.includes(id);
    if (isComing && !this.#isCurrent(id)) throw new StillComing(sentences.preparing);
    const offer = await this.#ask(id, source as SourceOf<Provider>, signal).catch((error: unknown) => {
      if (error instanceof NoConnection) this.#queue.cutOff(id);
      throw error;
    });
    isRead();
    const { signIn } = this.#account;
    if (!signIn) throw new Refusal(sentences.signIn);
    const isActive = activeRequest(this.#running.state)?.versionId === id;
    const media = this.#mediaOf(id);
    // The service has answered in time: the recording is read for as long as that takes.
    const reading = new AbortController();
    const stop = () => isTimeout(signal.reason) || reading.abort(signal.reason);
    signal.addEventListener('abort', stop, { once: true });
    const starting = { versionId: id, offer, media, signIn, isActive, signal: reading.signal, isRead };
    const right = await this.#service.rightTo(starting);
    if (typeof right !== 'string') return right;
    this.#outdated.set(id, offer);
    this.#queue.wish(id);
    throw new StillComing(right);
  }

  progress(versionId: string): SongProgress {
    if (this.#isUnreached) return CUT_OFF;
    const refusal = this.#refusal();
    const progress = this.#refused.find(({ failure }) => failure === refusal) ?? this.#queue.progress(versionId);
    // No song can start, also one that is here or on its way.
    return this.#isSilent && progress.failure === null ? stuck(progress) : progress;
  }

  follow(versionIds: readonly string[], newcomers: ReadonlySet<string>): void {
    const { active } = this.#queue;
    if (active !== null && !this.#sourceOf(active)) this.#unwanted.abort();
    // Also those that are here: once with each sign-in they are compared with what the service has.
    const wanted = this.#account.signIn?.mayPlay ? versionIds : [];
    for (const id of wanted) {
      // It had come in this run, and its file is gone since then.
      if (!this.#isSaved(id) && this.#queue.failureOf(id) === null) this.#queue.forget(id);
    }
    // One is enough to tell when somebody answers again.
    if (this.#isSilent && wanted[0] !== undefined) this.#queue.forget(wanted[0]);
    this.#queue.follow(wanted, newcomers);
  }

  accountChanged(): void {
    const { preparation } = this.#services;
    const { signIn } = this.#account;
    if (signIn && signIn.ended !== this.#lookedAt) {
      this.#lookedAt = signIn.ended;
      this.#isSilent = false;
      this.#denied.clear();
      this.#queue.forgetAll();
      preparation.forgive(this.#service.provider);
    }
    preparation.followQueue();
    preparation.progressed();
  }

  async shutdown(): Promise<void> {
    this.#closing.abort(new Refusal('The application is closing.'));
    await this.#queue.shutdown();
  }

  /** Nobody has answered the saved sign-in so far. */
  get #isUnreached(): boolean {
    return this.#account.accountScope === null && this.#account.isTriedAgain;
  }

  /** Null: the account can play, or will in a moment. */
  #refusal(): string | null {
    if (!this.#service.isKnown()) return NOT_CONNECTED;
    const { signIn, isConnecting } = this.#account;
    return signIn?.mayPlay || isConnecting ? null : this.#service.sentences.signIn;
  }

  #isPlaying(versionId: string): boolean {
    const isActive = activeRequest(this.#running.state)?.versionId === versionId;
    return isActive && this.#services.preparation.isHere(versionId);
  }

  /** Null: it is no song of this service, or the show doesn't allow it. */
  #sourceOf(versionId: string): SourceOf<Provider> | null {
    const { state, settings } = this.#running;
    const source = byId.find(state.versions, versionId)?.source;
    const isOurs = source?.provider === this.#service.provider && isVersionAllowed(state, versionId, settings);
    return isOurs ? (source as SourceOf<Provider>) : null;
  }

  /** Null: none has come with this account. */
  #mediaOf(versionId: string): MediaRow | null {
    const media = this.#running.store.media(versionId);
    return media && scopeOf(media) === this.#account.accountScope ? media : null;
  }

  /** What has come of it may be played, as far as anybody knows. */
  #isCurrent(versionId: string): boolean {
    return this.#mediaOf(versionId) !== null && !this.#outdated.has(versionId);
  }

  #isSaved(versionId: string): boolean {
    return this.#isCurrent(versionId) && this.#services.preparation.wasHere(versionId);
  }

  /** What the service has of a song. A line that is cut and one that hangs are the same. */
  async #ask(versionId: string, source: SourceOf<Provider>, signal: AbortSignal): Promise<Offer> {
    try {
      // A saved sign-in takes a moment after the start. For ever, while the system asks for the password of its store.
      const tooLong = AbortSignal.any([signal, AbortSignal.timeout(LONGEST_SIGN_IN_MS)]);
      const settled = async () => this.#account.isConnecting && beforeAbort(this.#account.settled(), tooLong);
      await settled();
      const offer = await beforeAbort(this.#service.offerOf(source, signal), signal);
      // Its session may have run out just now.
      await settled();
      this.#heard(true);
      this.#given(versionId);
      return offer;
    } catch (error) {
      if (signal.aborted && !isTimeout(signal.reason)) throw error;
      const isLost = this.#isUnreached || isTimeout(error) || isLineLost(error);
      this.#heard(!isLost);
      if (isLost) throw new NoConnection(this.#service.sentences.unavailable, { cause: error });
      // It answers, and says that it can't now.
      const isBusy = error instanceof Refusal && error.message === this.#service.sentences.unavailable;
      if (isBusy) throw new PassingTrouble(error.message, { cause: error });
      this.#denied.add(versionId);
      throw error;
    }
  }

  /**
   * Once the service gives a song that it had denied, as when the subscription is renewed, all others that it had denied are
   * tried again, and only once: from then on none counts as denied. A song that it has always given says nothing of them.
   */
  #given(versionId: string): void {
    if (!this.#denied.delete(versionId)) return;
    const others = [...this.#denied];
    this.#denied.clear();
    for (const id of others) {
      if (!this.#queue.progress(id).isCancelled) this.#queue.forget(id);
      this.#services.preparation.tryAgain(id);
    }
    if (others.length > 0) this.#services.preparation.followQueue();
  }

  #heard(isThere: boolean): void {
    if (this.#isSilent === !isThere) return;
    this.#isSilent = !isThere;
    // At once: whoever is called because of it is named by all screens.
    this.#services.preparation.publish();
  }

  async #bring(versionId: string, report: Report): Promise<PreparationEnd> {
    // The system may be asking for the password of its store, and nobody answers.
    await beforeAbort(this.#account.settled(), this.#closing.signal);
    const { signIn } = this.#account;
    const source = this.#sourceOf(versionId);
    if (!source || !signIn) {
      // Nothing is left that would tell.
      this.#heard(true);
      throw new Refusal(this.#service.sentences.notReady);
    }
    const unwanted = new AbortController();
    this.#unwanted = unwanted;
    const signal = AbortSignal.any([signIn.ended, unwanted.signal, this.#closing.signal]);
    using silence = watchSilence(report);
    try {
      const outdated = this.#outdated.get(versionId);
      const offer = await this.#ask(versionId, source, signal);
      silence.answered();
      const folder = await this.#makeFolder(signIn);
      const isPlaying = () => this.#isPlaying(versionId);
      const file = await this.#fetch(versionId, { source, offer, folder, signal, report: silence.report, isPlaying });
      signal.throwIfAborted();
      const isAsked =
        outdated === this.#outdated.get(versionId) && isDeepStrictEqual(this.#sourceOf(versionId), source);
      if (!isAsked) return 'withdrawn';
      const media = { id: versionId, ...file };
      const isKnown = sameStoredMedia(media, this.#running.store.media(versionId));
      if (isKnown && this.#isSaved(versionId)) return 'done';
      this.#outdated.delete(versionId);
      this.#running.store.save(this.#running.state, [media], null);
      this.#services.preparation.arrived(versionId);
      this.#running.broadcast();
      return 'done';
    } catch (error) {
      // It comes with the next sign-in, or when the show allows it again.
      if (this.#account.signIn !== signIn || unwanted.signal.aborted) return 'withdrawn';
      if (error instanceof Refusal) throw error;
      // The disk's failures are nobody's fault here.
      if (errorCode(error) === '') this.#running.reportFault(error);
      // A disk that is full has room again as soon as the host has made some.
      const Failure = isSystemTrouble(error) ? PassingTrouble : Refusal;
      throw new Failure(this.#service.sentences.failed, { cause: error });
    }
  }

  async #fetch(versionId: string, song: Bringing<Provider, Offer>): Promise<Pick<MediaRow, 'path' | 'fingerprint'>> {
    try {
      return await this.#service.bring(song);
    } catch (error) {
      // A line that goes dead in mid-download looks like a broken recording: the service tells which it was.
      if (isLineLost(error)) await this.#ask(versionId, song.source, song.signal);
      const isPassing = isLineLost(error) || serviceFailureOf(error) === 'status';
      throw isPassing && !(error instanceof NoConnection)
        ? new PassingTrouble((error as Refusal).message, { cause: error })
        : error;
    }
  }

  /** Anew for each song: the host may have removed it. What killed downloads have left there goes. */
  async #makeFolder({ accountScope, isRemembered }: SignIn): Promise<string> {
    const { mediaFolders } = this.#services;
    const { provider, sentences } = this.#service;
    // No later run could use what belongs to a sign-in that ends with this one.
    const root = isRemembered ? await mediaFolders.subscription(provider) : join(mediaFolders.temporary(), provider);
    const make = async (folder: string) => {
      await mkdir(folder, { recursive: true, mode: 0o700 });
      if (!(await lstat(folder)).isDirectory()) throw new Refusal(sentences.occupied);
      return folder;
    };
    const folder = await make(join(await realpath(await make(root)), accountScope));
    removeLeftFolders(folder);
    return folder;
  }
}

/** Reports of a song also when nothing comes any more. That ends nothing: a slow line may still bring it. */
function watchSilence(report: Report) {
  let last: Reported = { phase: 'authorizing', received: 0, total: null };
  const timer = setTimeout(() => report({ ...last, isStuck: true }), LONGEST_SILENCE_MS).unref();
  return {
    answered: () => void timer.refresh(),
    report(reported: Reported) {
      last = reported;
      // All of it is here: the disk may take its time.
      if (reported.phase === 'checking' || reported.received === reported.total) clearTimeout(timer);
      else timer.refresh();
      report(reported);
    },
    [Symbol.dispose]: () => clearTimeout(timer),
  };
}

const serviceFailureOf = (error: unknown) =>
  error instanceof Refusal && error.cause instanceof ServiceError ? error.cause.reason : null;

const isLineLost = (error: unknown) => ['unreachable', 'too-long'].includes(serviceFailureOf(error) ?? '');

const isTimeout = (error: unknown) => error instanceof DOMException && error.name === 'TimeoutError';

/** The folder of its account. Asked for whole queues at each change. */
const scopeOf = remembered((media: MediaRow) => basename(dirname(media.path)));
