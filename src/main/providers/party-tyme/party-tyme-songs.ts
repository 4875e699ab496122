import { basename, dirname, join } from 'node:path';
import type { SongProgress } from '../../../bridges/preparation.ts';
import { PartyTymeError } from '../../../catalog/party-tyme/consumer-api.ts';
import { isVersionAllowed } from '../../../domain/show/allowed-versions.ts';
import { byId } from '../../../domain/show/keyed-lists.ts';
import type { LibraryVersion, StreamingSource } from '../../../domain/songs/library-version.ts';
import { ServiceError } from '../../../machine/ask-service.ts';
import { type InternetConnection, internetConnection } from '../../../machine/internet-connection.ts';
import { beforeAbort } from '../../../shared/before-abort.ts';
import { errorCode } from '../../../shared/failure.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { CheckSongFile } from '../../media/check-song-file.ts';
import { NoConnection, type PreparationEnd, PreparationQueue } from '../../preparation/preparation-queue.ts';
import { NOT_CONNECTED, type PlayingRight, type SongSupplier, StillComing } from '../../preparation/song-supplier.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import { activeRequest } from '../../show/song-media.ts';
import type { MediaRow } from '../../store/media-rows.ts';
import { makeAccountFolder } from '../account-folder.ts';
import type { PartyTymeAccount, PartyTymeSignIn } from './party-tyme-account.ts';
import {
  contentKeyOf,
  downloadVideo,
  OCCUPIED,
  savedFingerprint,
  type VideoDownload,
  videoPath,
} from './video-file.ts';

type PartyTymeVersion = LibraryVersion & {
  readonly source: Extract<StreamingSource, { readonly provider: 'partytyme' }>;
};
type Report = Parameters<ConstructorParameters<typeof PreparationQueue>[0]['prepare']>[1];

const SIGN_IN = 'Connect Party Tyme Premium in Sources, then press Play.';
const SIGNED_OUT: SongProgress = { phase: 'failed', received: 0, total: null, failure: SIGN_IN };
const PREPARING = 'Preparing the Party Tyme video. Press Play when it’s ready.';
const FAILED = 'Party Tyme preparation failed. Check storage space and retry.';
const PLAYS = 'Stop this performance first, then Retry and Play. Your request stays in the queue.';
const CHANGED = 'The recording or account changed. Retry preparation.';

/** Brings the songs of the host's Party Tyme account, one after the other, and lets them play as long as it holds. */
export class PartyTymeSongs implements SongSupplier {
  readonly needsRight = true;
  readonly #running: Running;
  readonly #services: Uses<'mediaFolders' | 'preparation'>;
  readonly #account: PartyTymeAccount;
  readonly #check: CheckSongFile;
  readonly #queue: PreparationQueue;
  readonly #closing = new AbortController();

  constructor(
    running: Running,
    services: Uses<'mediaFolders' | 'preparation'>,
    account: PartyTymeAccount,
    check: CheckSongFile,
    connection: InternetConnection = internetConnection,
  ) {
    this.#running = running;
    this.#services = services;
    this.#account = account;
    this.#check = check;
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
    this.#queue.wish(id);
    return PREPARING;
  }

  idle(): Promise<void> {
    return this.#queue.idle();
  }

  async authorise(version: LibraryVersion, signal: AbortSignal): Promise<PlayingRight> {
    const { id, source } = version as PartyTymeVersion;
    // It already comes: the service need not be asked again and again.
    if (this.#queue.active === id || this.#queue.waiting.includes(id)) throw new StillComing(PREPARING);
    const address = await this.#account.videoAddress(source.videoId, signal);
    const { signIn } = this.#account;
    if (!signIn) throw new PartyTymeError('expired');
    // Whatever the service has by now: the song is under way.
    if (activeRequest(this.#running.state)?.versionId === id) return signIn;
    const media = this.#running.store.media(id);
    if (media && isOf(signIn, media)) {
      const fingerprint = await savedFingerprint(media.path, contentKeyOf(address));
      signal.throwIfAborted();
      if (fingerprint === media.fingerprint) return signIn;
    }
    this.#queue.wish(id);
    throw new StillComing(PREPARING);
  }

  progress(versionId: string): SongProgress {
    return this.#refusal() === SIGN_IN ? SIGNED_OUT : this.#queue.progress(versionId);
  }

  follow(versionIds: readonly string[]): void {
    const { signIn } = this.#account;
    if (!signIn?.isPremium) {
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
    if (this.#running.deployment.partyTyme === null) return NOT_CONNECTED;
    const { premium, state } = this.#account.status;
    return premium || state === 'connecting' ? null : SIGN_IN;
  }

  #find(versionId: string): PartyTymeVersion | null {
    const { state, settings } = this.#running;
    const version = byId.find(state.versions, versionId);
    return version?.source?.provider === 'partytyme' && isVersionAllowed(state, versionId, settings)
      ? (version as PartyTymeVersion)
      : null;
  }

  async #bring(versionId: string, report: Report): Promise<PreparationEnd> {
    // The system may be asking for the password of its store, and nobody answers.
    await beforeAbort(this.#account.settled(), this.#closing.signal);
    const { signIn } = this.#account;
    const version = this.#find(versionId);
    const origins = this.#running.deployment.partyTyme?.videoOrigins;
    if (!version || !signIn || !origins)
      throw new Refusal('Connect Party Tyme in Sources before preparing this recording.');
    const { videoId } = version.source;
    const signal = AbortSignal.any([signIn.ended, this.#closing.signal]);
    try {
      const address = await this.#account.videoAddress(videoId, signal);
      const folder = await this.#accountFolder(signIn);
      const path = videoPath(folder, videoId);
      const arriving = (received: number, total: number | null) => report({ phase: 'downloading', received, total });
      const fingerprint =
        (await this.#saved(path, contentKeyOf(address), signal)) ??
        (await this.#download(versionId, path, { folder, address, origins, signal, arriving }));
      signal.throwIfAborted();
      if (this.#find(versionId)?.source.videoId !== videoId) throw new Refusal(CHANGED);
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

  /** The fingerprint of a video that an earlier run has left whole. */
  async #saved(path: string, contentKey: string, signal: AbortSignal): Promise<string | null> {
    const noted = await savedFingerprint(path, contentKey);
    if (noted === null) return null;
    const found = await this.#check(path, signal).catch(() => null);
    signal.throwIfAborted();
    return found?.fingerprint === noted ? noted : null;
  }

  #download(versionId: string, path: string, video: VideoDownload): Promise<string> {
    const isActive = activeRequest(this.#running.state)?.versionId === versionId;
    // A song is sung to its end from the video that it was begun with.
    if (isActive && this.#services.preparation.isHere(versionId)) throw new Refusal(PLAYS);
    return downloadVideo(path, video);
  }

  async #accountFolder(signIn: PartyTymeSignIn): Promise<string> {
    const { mediaFolders } = this.#services;
    // No later run could use what belongs to a sign-in that ends with this one.
    const root = signIn.isRemembered
      ? await mediaFolders.subscription('partytyme')
      : join(mediaFolders.temporary(), 'partytyme');
    // Anew for each song: the host may have removed it.
    return makeAccountFolder(root, signIn.accountScope, OCCUPIED);
  }

  #refusalOf(error: unknown): Refusal {
    if (
      error instanceof PartyTymeError &&
      error.cause instanceof ServiceError &&
      error.cause.reason === 'unreachable'
    ) {
      return new NoConnection(error.message, { cause: error });
    }
    if (error instanceof Refusal) return error;
    // The disk's failures are nobody's fault here.
    if (errorCode(error) === '') this.#running.reportFault(error);
    return new Refusal(FAILED, { cause: error });
  }
}

/** The video came with this account. */
const isOf = ({ accountScope }: PartyTymeSignIn, { path }: MediaRow): boolean =>
  basename(dirname(path)) === accountScope;
