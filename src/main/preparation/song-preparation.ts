import { DRIVE_HANGS } from '../../bridges/playback.ts';
import { type ComingSongs, isLost, preparation, type SongProgress, withStuckSongs } from '../../bridges/preparation.ts';
import { isVersionAllowed, visibleVersions } from '../../domain/show/allowed-versions.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { orderedFuture } from '../../domain/show/ordered-future.ts';
import { isActive, isUpcoming } from '../../domain/show/request-status.ts';
import type { LibraryVersion, StreamingSource } from '../../domain/songs/library-version.ts';
import { isThere, prepareToLook } from '../../machine/is-there.ts';
import { sentenceOf } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';
import { sameStoredMedia } from '../media/cached-video.ts';
import { identityAt } from '../media/verified-media-file.ts';
import { createWatchFile } from '../media/watch-file.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { activeRequest } from '../show/song-media.ts';
import { mediaPathKey } from '../store/media-path-key.ts';
import type { MediaRow } from '../store/media-rows.ts';
import { localSongs } from './local-songs.ts';
import { NoConnection, PassingTrouble } from './preparation-queue.ts';
import { type IsRead, ON_ITS_WAY, type PlayingRight, type SongSupplier, StillComing, stuck } from './song-supplier.ts';

const TELL_MS = 250;
/** So long a song whose start was refused for its own sake lets others go first, when nothing about it becomes different. */
const STAYS_REFUSED_MS = 10 * 60_000;
/** The same for one whose service has trouble. */
const GIVES_WAY_MS = 60_000;
/** After so many starts within that time that a service refused for its own trouble, it is left alone for a while. */
const MOST_TROUBLES = 3;
const REST_MS = 15_000;
const COULD_NOT_START = 'The song could not start.';
const READY: SongProgress = { phase: 'ready', received: 0, total: null, failure: null };
const REFUSED = { ...READY, phase: 'failed', isHere: true, isStuck: true } as const;

/** A start that was refused for the song's own sake. */
interface RefusedStart {
  /** With its sentence. All screens pass over whoever waits for the song. */
  readonly progress: SongProgress;
  /** With another file the song is tried again. */
  readonly media: MediaRow;
  readonly endWatch: () => void;
}

/** Nothing comes of the song's file, though its drive is there. */
export class DriveHangs extends Refusal {
  /** Settles when the drive answers again. */
  readonly hanging: Promise<unknown>;

  constructor(hanging: Promise<unknown>) {
    super(DRIVE_HANGS);
    this.hanging = hanging;
  }
}

export type SongSuppliers = Readonly<Record<StreamingSource['provider'], SongSupplier>>;

/** Whether a song is on this computer, and who brings it. Nobody else looks at its source to decide that. */
export interface SongPreparation {
  /** Asks the disk. While a drive doesn't answer, as `wasHere`: the song's start finds out. */
  isHere(versionId: string): boolean;
  /** For whole queues: its file was there when all were last looked at. */
  wasHere(versionId: string): boolean;
  /** The same, and its supplier knows of nothing in its way. */
  isReady(versionId: string): boolean;
  /** As the supplier's: what only the host can put right before the song starts by itself. */
  obstacle(version: LibraryVersion): string | null;
  /** Why it can't start at this moment, whatever the reason. Null: it can. Asks the disk, when nothing else is in the way. */
  hindrance(versionId: string): string | null;
  /** Its start was refused for its own sake. */
  startRefused(versionId: string, error: unknown): void;
  /** The song may start again, if it was refused: the reason may be over. */
  tryAgain(versionId: string): void;
  /** Songs of this source whose start was refused may start again: the service or the account is another one. */
  forgive(provider: StreamingSource['provider']): void;
  /** As the supplier's. */
  prepare(version: LibraryVersion): string | null;
  /** Resolves when nothing of the song's source is on its way. */
  idle(version: LibraryVersion): Promise<void>;
  /** As the supplier's. */
  authorise(version: LibraryVersion, signal: AbortSignal, isRead?: IsRead): Promise<PlayingRight | null>;
  /** Whether the song may be seen and heard with this right. */
  mayPlay(version: LibraryVersion, right: PlayingRight | null): boolean;
  /** The songs that somebody wished for and that aren't here; the same record while nothing changed. */
  readonly coming: ComingSongs;
  /** The songs that can't be sung as things are, of the host and from elsewhere: their turns are passed over. */
  readonly missingSongs: ReadonlySet<string>;
  /** It is one of them, and doesn't come by itself. */
  isLost(versionId: string): boolean;

  /** After each change of the show: everybody who waits for songs hears how far they are. */
  publish(): void;
  /** For suppliers: a song came further. Told a few times a second at most. */
  progressed(): void;
  /** Tells the suppliers which songs wait in the queue. */
  followQueue(): void;
  /** After each change of the show or the preferences: the same, when they may be others now. */
  followChanges(): void;
  /** From now on the song's file is here: for suppliers, after they have saved where it lies. */
  arrived(versionId: string): void;
  /** The file is on its way to the trash until the returned function is called: no song can be played from it. */
  leaves(path: string): () => void;
}

export function createSongPreparation(
  running: Running,
  services: Uses<'mediaReview' | 'showAutomation'>,
  suppliers: SongSuppliers,
): SongPreparation {
  prepareToLook();
  const leaving = new Set<string>();
  /** The songs that the host has prepared without a request: he waits for them to be ready. */
  const prepared = new Set<string>();
  const refusedStarts = new Map<string, RefusedStart>();
  const watchFile = createWatchFile(identityAt);
  /** The last starts that a service refused for its own trouble. */
  const troubles = new Map<string, readonly { readonly at: number; readonly sentence: string }[]>();
  let coming: ComingSongs = {};
  let missing: { readonly files: unknown; readonly coming: unknown; readonly songs: ReadonlySet<string> } | null = null;
  let isTelling = false;
  /** What decided on the songs to come after the last change. Null: there was none, and the start tells the suppliers. */
  let basis: readonly unknown[] | null = null;
  /** The song of each request that the suppliers have heard of, also where the show doesn't allow it. */
  let followed: ReadonlyMap<string, string> = new Map();

  const supplierOf = ({ source }: LibraryVersion) => (source ? suppliers[source.provider] : localSongs);
  const pathOf = (versionId: string) => {
    const path = running.store.media(versionId)?.path ?? null;
    return path !== null && leaving.size > 0 && leaving.has(mediaPathKey(path)) ? null : path;
  };
  const isHere = (versionId: string) => {
    const path = pathOf(versionId);
    return path !== null && (isThere(path) ?? wasHere(versionId));
  };
  const wasHere = (versionId: string) => pathOf(versionId) !== null && !services.mediaReview.goneFiles.has(versionId);
  const isReady = (version: LibraryVersion) => {
    const supplier = supplierOf(version);
    return wasHere(version.id) && supplier.obstacle(version, true) === null && supplier.delay(version) === null;
  };

  const refusedStart = (versionId: string): SongProgress | null => {
    const refused = refusedStarts.get(versionId);
    return refused && sameStoredMedia(refused.media, running.store.media(versionId)) ? refused.progress : null;
  };

  const forgiveSong = (versionId: string) => {
    refusedStarts.get(versionId)?.endWatch();
    refusedStarts.delete(versionId);
  };

  /** Something about the song is different, or may be by now. */
  const trySongAgain = (versionId: string) => {
    if (running.shuttingDown || !refusedStarts.has(versionId)) return;
    forgiveSong(versionId);
    publish();
  };

  /** Else the room would be led through the whole queue within seconds. */
  const restOf = ({ source }: LibraryVersion): string | null => {
    const recent = source ? troubles.get(source.provider) : null;
    const last = recent?.length === MOST_TROUBLES ? recent.at(-1) : null;
    return last && performance.now() < last.at + REST_MS ? last.sentence : null;
  };

  const hindrance = (versionId: string): string | null => {
    const version = byId.find(running.state.versions, versionId);
    if (!version) return ON_ITS_WAY;
    const supplier = supplierOf(version);
    const known =
      supplier.obstacle(version, true) ??
      refusedStart(versionId)?.failure ??
      supplier.delay(version) ??
      restOf(version);
    if (known !== null || isHere(versionId)) return known;
    return supplier.obstacle(version, false) ?? ON_ITS_WAY;
  };

  const startRefused = (versionId: string, error: unknown) => {
    // Its supplier knows of these, and when they are over.
    if (error instanceof NoConnection || error instanceof StillComing) return;
    const sentence = sentenceOf(error) || COULD_NOT_START;
    const now = performance.now();
    const provider = byId.find(running.state.versions, versionId)?.source?.provider;
    if (provider && error instanceof PassingTrouble) {
      const recent = (troubles.get(provider) ?? []).filter(({ at }) => now < at + GIVES_WAY_MS);
      troubles.set(provider, [...recent, { at: now, sentence }].slice(-MOST_TROUBLES));
    }
    const media = running.store.media(versionId);
    const isHanging = error instanceof DriveHangs;
    // Once a file that is away is back, it can be played at once.
    if (!media || !(isHanging || isHere(versionId))) return;
    forgiveSong(versionId);
    const comesAgain = error instanceof PassingTrouble;
    const tryAgain = () => trySongAgain(versionId);
    const over = new AbortController();
    // Whoever asks a drive that hangs hangs, too, and keeps a thread. The one who still waits tells when it answers.
    const timer = isHanging ? undefined : setTimeout(tryAgain, comesAgain ? GIVES_WAY_MS : STAYS_REFUSED_MS).unref();
    if (isHanging) error.hanging.then(tryAgain, tryAgain);
    else watchFile(media.path, over.signal).then(tryAgain, () => {});
    refusedStarts.set(versionId, {
      progress: { ...REFUSED, failure: sentence, comesAgain },
      media,
      endWatch() {
        clearTimeout(timer);
        over.abort();
      },
    });
    publish();
  };

  /** Of a requested song; null: it can be sung. */
  const progressOf = (version: LibraryVersion): SongProgress | null => {
    const refused = refusedStart(version.id);
    // Only songs from elsewhere can come. Those that are here and can't start, as without their account, wait, too.
    if (!version.source) return refused;
    const supplier = supplierOf(version);
    const isSaved = wasHere(version.id);
    const needsHost = supplier.obstacle(version, isSaved) !== null;
    if (!needsHost && (refused || (isSaved && supplier.delay(version) === null))) return refused;
    const progress = supplier.progress(version.id);
    return progress && needsHost ? stuck(progress) : progress;
  };

  const findComing = (): ComingSongs => {
    const { requests, versions } = running.state;
    const found: Record<string, SongProgress> = {};
    // First: others may wait for the same song.
    const active = activeRequest(running.state);
    if (active) forgiveSong(active.versionId);
    for (const { status, versionId } of requests) {
      if (isActive(status)) prepared.delete(versionId);
      if (!isUpcoming(status)) continue;
      const version = byId.find(versions, versionId);
      const progress = version && progressOf(version);
      if (progress) found[versionId] = progress;
    }
    for (const versionId of prepared) {
      const version = byId.find(versions, versionId);
      const progress = version && (isReady(version) ? READY : supplierOf(version).progress(versionId));
      if (progress) found[versionId] = progress;
    }
    return found;
  };

  const followQueue = () => {
    const { state, settings } = running;
    const order = orderedFuture(state, settings.rotationMode, Date.now());
    const before = followed;
    followed = new Map(order.map(({ id, versionId }) => [id, versionId]));
    const asked = order.filter(({ id, versionId }) => before.get(id) !== versionId);
    const newcomers = new Set(asked.map(({ versionId }) => versionId));
    const queued = order
      .filter(({ versionId }) => isVersionAllowed(state, versionId, settings))
      .flatMap(({ versionId }) => byId.find(state.versions, versionId) ?? []);
    for (const [provider, supplier] of Object.entries(suppliers)) {
      const own = queued.filter(({ source }) => source?.provider === provider).map(({ id }) => id);
      supplier.follow([...new Set(own)], newcomers);
    }
  };

  const publish = () => {
    const found = findComing();
    if (isSame(coming, found)) return;
    const isShownOtherwise = !isSame(coming, found, (progress) => progress?.isStuck === true);
    coming = found;
    running.tellHost(preparation.onComingSongs, coming);
    // The displays say who is ready, and name nobody as the next whose song is stuck.
    if (isShownOtherwise) running.publishDisplay();
    services.showAutomation.changed();
  };

  return {
    isHere,
    wasHere,
    isReady(versionId) {
      const version = byId.find(running.state.versions, versionId);
      return version !== undefined && isReady(version);
    },
    obstacle(version) {
      const refused = refusedStart(version.id);
      const ofStart = refused && !refused.comesAgain ? refused.failure : null;
      return supplierOf(version).obstacle(version, refused !== null || isHere(version.id)) ?? ofStart;
    },
    hindrance,
    startRefused,
    tryAgain: trySongAgain,
    forgive(provider) {
      troubles.delete(provider);
      for (const versionId of refusedStarts.keys()) {
        const source = byId.find(running.state.versions, versionId)?.source;
        if (source?.provider === provider) forgiveSong(versionId);
      }
      publish();
    },
    prepare(version) {
      trySongAgain(version.id);
      const sentence = supplierOf(version).prepare(version);
      if (sentence !== null) prepared.add(version.id);
      return sentence;
    },
    idle: (version) => supplierOf(version).idle(),
    authorise: (version, signal, isRead) => supplierOf(version).authorise(version, signal, isRead),
    mayPlay: (version, right) => (right ? !right.ended.aborted : !supplierOf(version).needsRight),
    get coming() {
      return coming;
    },
    get missingSongs() {
      const files = services.mediaReview.missingSongs;
      if (missing?.files !== files || missing.coming !== coming) {
        missing = { files, coming, songs: withStuckSongs(files, coming) };
      }
      return missing.songs;
    },
    isLost: (versionId) => services.mediaReview.missingSongs.has(versionId) || isLost(coming[versionId]),

    publish,
    progressed() {
      if (isTelling) return;
      isTelling = true;
      setTimeout(() => {
        isTelling = false;
        if (!running.shuttingDown) publish();
      }, TELL_MS).unref();
    },
    followQueue,
    followChanges() {
      const { state, settings } = running;
      const before = basis;
      basis = [state.requests, visibleVersions(state, settings), settings.rotationMode, services.mediaReview.goneFiles];
      if (before && basis.some((part, place) => part !== before[place])) followQueue();
    },
    arrived(versionId) {
      forgiveSong(versionId);
      services.mediaReview.fileCame(versionId);
      publish();
    },
    leaves(path) {
      const key = mediaPathKey(path);
      leaving.add(key);
      return () => void leaving.delete(key);
    },
  };
}

/** `part`: what counts of each. */
function isSame(
  before: ComingSongs,
  now: ComingSongs,
  part = (progress: SongProgress | undefined): unknown => progress,
): boolean {
  const ids = Object.keys(now);
  return ids.length === Object.keys(before).length && ids.every((id) => part(before[id]) === part(now[id]));
}
