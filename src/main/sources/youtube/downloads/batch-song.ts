/*
 * Takes one song of a batch from the catalog to a saved video and answers with what became of it.
 * `look` decides from the present state whether there is anything to do, `bring` makes sure of
 * disk space, adds a new song to the library and waits for the background download. The wrapper
 * around them turns unexpected errors into a failed song. The video index lives as long as the
 * returned function, so it serves a whole batch.
 */
import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import type { SharedSong } from '../../../../catalog/community/shared-answers.ts';
import { catalogRecording, isCatalogRequestTrack } from '../../../../domain/library/catalog-recording.ts';
import { blacklistOf, isVersionAllowed } from '../../../../domain/show/allowed-versions.ts';
import { byId } from '../../../../domain/show/keyed-lists.ts';
import type { LibraryVersion } from '../../../../domain/songs/library-version.ts';
import { isBrandSlug } from '../../../../domain/songs/streaming-source.ts';
import { freeBytes } from '../../../../machine/free-space.ts';
import { Refusal } from '../../../../shared/refusal.ts';
import type { Running } from '../../../running.ts';
import type { Uses } from '../../../services.ts';
import type { BatchOutcome } from './video-batches.ts';
import type { VideoSupplier } from './video-supplier.ts';

/** The show, and whatever else the host does, need room, too. */
const KEPT_FREE_BYTES = 5 * 1000 ** 3;

/** Brings a song of a batch into the library and its video onto the disk, when nothing else is to be downloaded. */
export function createBatchSong(
  running: Running,
  services: Uses<'mediaFolders' | 'preparation' | 'underWay'>,
  supplier: VideoSupplier,
): (song: SharedSong, signal: AbortSignal) => Promise<BatchOutcome> {
  const findVideos = createVideoIndex();

  /** What there is to bring, or what has become of it already. */
  const look = (song: SharedSong): BatchOutcome | LibraryVersion => {
    const { state, settings, shuttingDown } = running;
    if (shuttingDown || services.underWay.has('restart') || blacklistOf(settings).isBlocked(song)) return 'skipped';
    const known = findVideos(state.versions).get(song.youtubeId);
    // With two versions of one video it is unclear which should get the file, so neither does.
    if (known === 'several') return 'skipped';
    if (known) {
      if (!isVersionAllowed(state, known.id, settings)) return 'skipped';
      return services.preparation.isHere(known.id) ? 'reused' : known;
    }
    const { ageRestricted, includeVersionIds } = state.policy;
    // A new song can't be on a show's own list, and nothing vouches for it in an age-restricted
    // show, so both leave it out.
    return ageRestricted || includeVersionIds !== null ? 'skipped' : (newVersion(song) ?? 'skipped');
  };

  const bring = async (song: SharedSong, signal: AbortSignal): Promise<BatchOutcome> => {
    const before = look(song);
    if (typeof before === 'string') return before;
    await requireRoom(services.mediaFolders.videos());
    // Looked at again because the show may have changed while the disk was asked. For a new song
    // this makes another version with another id; the first one is dropped.
    const version = look(song);
    if (typeof version === 'string') return version;
    const isKnown = byId.find(running.state.versions, version.id) !== undefined;
    // The download goes by version id, so the version has to be in the library before it is
    // queued.
    if (!isKnown && !running.perform({ type: 'addVersion', version }, 'host').ok) return 'failed';
    const end = await supplier.queue.bringInBackground(version.id, signal);
    if (signal.aborted || end === 'withdrawn') return 'skipped';
    if (end === 'done') return 'saved';
    // The download didn't finish as such, but the file may have arrived another way in the
    // meantime.
    if (services.preparation.isHere(version.id)) return 'reused';
    const { job } = supplier;
    // A job cancelled for this very version is no failure; a job of some other version says
    // nothing about this one.
    return job?.versionId === version.id && job.phase === 'cancelled' ? 'skipped' : 'failed';
  };

  return async (song, signal) => {
    try {
      return await bring(song, signal);
    } catch (error) {
      // A refusal, such as the one for a full drive, goes on to the caller with its sentence.
      // Other errors are reported and cost only this song.
      if (error instanceof Refusal) throw error;
      running.reportFault(error);
      return 'failed';
    }
  };
}

async function requireRoom(folder: string): Promise<void> {
  // The folder may not exist before the first download, and free space is measured on it.
  await mkdir(folder, { recursive: true });
  if ((await freeBytes(folder)) < KEPT_FREE_BYTES) {
    throw new Refusal('The batch leaves the last 5 GB of the drive free. Make room on it, or choose another folder.');
  }
}

function newVersion(song: SharedSong): LibraryVersion | null {
  const { youtubeId, title, artist, brandSlug, brandCode, publicationDate, uploadDate } = song;
  const facts = { youtubeId, title, artist, ...(isBrandSlug(brandSlug) && { brandSlug }) };
  // Tried with the brand code first, then without: an inadmissible code costs only itself, not the
  // song.
  const track = [{ ...facts, brandCode }, facts].find(isCatalogRequestTrack);
  if (!track) return null;
  const day = publicationDate ?? uploadDate;
  const name = publicationDate === undefined ? 'Video upload date' : 'Video publication date';
  const version = catalogRecording(track, randomUUID(), 'karaokenerds');
  return day === null ? version : { ...version, metadataFields: [{ name, value: day }] };
}

/** By the ids of their videos. Made anew only for another library: a batch asks thousands of times. */
function createVideoIndex() {
  let seen: readonly LibraryVersion[] | null = null;
  let videos: ReadonlyMap<string, LibraryVersion | 'several'> = new Map();
  return (versions: readonly LibraryVersion[]) => {
    // Relies on the library list being replaced, not changed in place, whenever a version comes or
    // goes.
    if (versions === seen) return videos;
    const found = new Map<string, LibraryVersion | 'several'>();
    for (const version of versions) {
      if (version.source?.provider !== 'youtube') continue;
      const { videoId } = version.source;
      // Once marked `several`, a video stays so, also at a third version.
      found.set(videoId, found.has(videoId) ? 'several' : version);
    }
    seen = versions;
    videos = found;
    return videos;
  };
}
