import { open, rmdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { lstatOrNull } from '../../../../machine/file-identity.ts';
import type { OwnFolder } from '../../../../machine/own-folder.ts';
import { publishFile } from '../../../../machine/publish-file.ts';
import { rename } from '../../../../machine/rename.ts';
import { ProgramError } from '../../../../machine/run-program.ts';
import { Refusal } from '../../../../shared/refusal.ts';
import type { CheckSongFile } from '../../../media/check-song-file.ts';
import type { YtDlpLaunch } from '../../../programs/yt-dlp-launch.ts';
import type { MediaRow } from '../../../store/media-rows.ts';
import { fetchingFailure, fetchVideo } from './fetch-video.ts';
import type { LeftFolders } from './left-folders.ts';
import { isOurDownload, markerOf, markerText, mp4Identity, ownedVideo } from './ownership-marker.ts';
import { removeStaging, STAGED_MARKER } from './staging-folder.ts';
import { makeVideoFolder, videoNames, type WantedVideo } from './video-place.ts';

export interface SavedVideo {
  readonly path: string;
  readonly fingerprint: string;
  /** It was there already. */
  readonly isReused: boolean;
}

export interface DownloadPorts {
  /** Where videos are kept. */
  readonly root: string;
  readonly check: CheckSongFile;
  readonly left: Pick<LeftFolders, 'begin' | 'ended'>;
  readonly signal: AbortSignal;
  /** What was saved, and has another content now; null: there is no such file. */
  readonly damaged: MediaRow | null;
  /** Makes room for the new one, where that is possible. */
  discardDamaged(): Promise<void>;
  findYtDlp(): Promise<YtDlpLaunch>;
  report(phase: 'downloading' | 'verifying', percent: number | null): void;
}

/**
 * Downloads a video out of sight and gives it its name when it is whole and proven, then its marker. One that an earlier
 * download has left, of this profile or another, is taken as it is. A damaged one stays until then. Refuses with its
 * sentence.
 */
export async function downloadVideo(video: WantedVideo, ports: DownloadPorts): Promise<SavedVideo> {
  const { damaged, left, signal } = ports;
  const folder = await makeVideoFolder(ports.root, video);
  const isReplaced = damaged !== null && (await isOurDownload(damaged, video.videoId));
  const saved = await findPlace(folder, video, ports, isReplaced ? damaged.path : null);
  if (typeof saved !== 'string') return saved;
  const launch = await ports.findYtDlp();
  signal.throwIfAborted();

  const staging = await left.begin(folder);
  let hasEnded = true;
  try {
    ports.report('downloading', null);
    const progress = (percent: number) => ports.report('downloading', percent);
    await fetchVideo(staging.path, video.videoId, { launch, signal, progress });
    ports.report('verifying', 100);
    const fingerprint = await prove(staging, ports);
    await writeFile(join(staging.path, STAGED_MARKER), markerText({ videoId: video.videoId, fingerprint }), {
      flag: 'wx',
      mode: 0o600,
      flush: true,
    });
    await requireStaging(staging);
    signal.throwIfAborted();
    if (isReplaced) await ports.discardDamaged();
    // Another profile may have been here meanwhile.
    const place = await findPlace(folder, video, ports, null);
    if (typeof place !== 'string') return place;
    await publishFile(join(staging.path, 'video.mp4'), place);
    // The marker of a video that is gone may still lie there.
    await rename(join(staging.path, STAGED_MARKER), markerOf(place));
    return { path: place, fingerprint, isReused: false };
  } catch (error) {
    if (!(error instanceof ProgramError)) throw error;
    hasEnded = error.hasEnded;
    throw await fetchingFailure(error, staging.path);
  } finally {
    await left.ended(staging.path, hasEnded ? await removeStaging(staging) : await removeEmpty(staging));
  }
}

/** The first name that is free, or the video itself where it lies. `replaced`: will be free, if no other name is. */
async function findPlace(
  folder: string,
  video: WantedVideo,
  { check, signal }: DownloadPorts,
  replaced: string | null,
): Promise<string | SavedVideo> {
  let place: string | null = null;
  for (const name of videoNames(video)) {
    const path = join(folder, name);
    const [file, beside] = await Promise.all([path, markerOf(path)].map(lstatOrNull));
    signal.throwIfAborted();
    if (!file && !beside) return path;
    const marker = await ownedVideo(path);
    if (marker?.videoId !== video.videoId) continue;
    // Who deletes a video by hand leaves the marker.
    if (!file) return path;
    const isVideo = (await mp4Identity(path).catch(() => null)) !== null;
    const content = isVideo ? await check(path, signal).catch(() => null) : null;
    signal.throwIfAborted();
    if (content?.fingerprint === marker.fingerprint) return { path, fingerprint: marker.fingerprint, isReused: true };
    if (path === replaced) place = path;
  }
  if (place !== null) return place;
  throw new Refusal('Both cache filenames are occupied. Choose another cache folder or review the existing files.');
}

/** Gives its fingerprint. */
async function prove(staging: OwnFolder, { check, signal }: DownloadPorts): Promise<string> {
  const path = join(staging.path, 'video.mp4');
  await requireStaging(staging);
  if ((await lstatOrNull(path)) === null) {
    // yt-dlp passes over what is too large, and calls that a success.
    throw new Refusal('This video is larger than 2 GB. Choose another recording of the song.');
  }
  if ((await mp4Identity(path)) === null) throw new Refusal('Invalid downloaded video.');
  await using file = await open(path, 'r+');
  await file.sync();
  return (await check(path, signal)).fingerprint;
}

async function requireStaging(staging: OwnFolder): Promise<void> {
  if (!(await staging.isThere().catch(() => false))) throw new Refusal('Download directory changed.');
}

/** A downloader that could not be ended may still write to its files. */
async function removeEmpty({ path }: OwnFolder): Promise<'worker' | null> {
  return rmdir(path).then(
    () => null,
    () => 'worker',
  );
}
