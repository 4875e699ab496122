import type { FileHandle } from 'node:fs/promises';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { MediaRequest, MediaResponse } from '../../platform/platform.ts';
import type { CheckSongFile } from '../media/check-song-file.ts';
import { openVerifiedMediaFile, VerifiedMediaFileError } from '../media/verified-media-file.ts';
import type { Running } from '../running.ts';
import { activeRequest, needsProvider } from '../show/song-media.ts';
import type { MediaRow } from '../store/media-rows.ts';
import { warnHost } from '../windows/host-warning.ts';
import { type ActiveSong, certifies, type PlaybackCertificate } from './active-song.ts';
import { mediaRange } from './media-range.ts';
import { pauseForOutputLoss } from './output-loss.ts';

/** Few large reads: each one is a way through the thread pool. */
const READ_BYTES = 256 * 1024;

/** A player shows its first picture once the first answer has ended, and asks for the rest of the song by itself. */
const PIECE_BYTES = 1_000_000;

const CHECK_EVERY_MS = 250;

/** Gives the singer display the video of the active song, and only as long as its file is the one that was checked. */
export type ServeSong = (request: MediaRequest) => Promise<MediaResponse>;

interface Verification {
  readonly generation: string;
  readonly fingerprint: string;
  readonly result: Promise<PlaybackCertificate>;
}

export function createSongServer(running: Running, song: ActiveSong, checkFile: CheckSongFile): ServeSong {
  let verification: Verification | null = null;

  const verify = async (
    generation: string,
    media: MediaRow,
    isCurrent: () => boolean,
  ): Promise<PlaybackCertificate> => {
    // Ended by another song or by quitting, and by nothing else: a failure would pause the song.
    const unneeded = new AbortController();
    const watch = setInterval(() => {
      if (!isCurrent()) unneeded.abort();
    }, CHECK_EVERY_MS);
    try {
      const { fingerprint, identity } = await checkFile(media.path, unneeded.signal);
      if (fingerprint !== media.fingerprint) throw new VerifiedMediaFileError();
      if (!isCurrent()) throw new Error('The playing track changed.');
      const certificate = { ...media, generation, identity };
      song.certificate = certificate;
      return certificate;
    } finally {
      clearInterval(watch);
    }
  };

  /** A player asks for several ranges at once: they wait for the same check. */
  const verified = (generation: string, media: MediaRow, isCurrent: () => boolean): Promise<PlaybackCertificate> => {
    const { fingerprint } = media;
    if (verification?.generation === generation && verification.fingerprint === fingerprint) return verification.result;
    const result = verify(generation, media, isCurrent).finally(() => {
      if (verification?.result === result) verification = null;
    });
    verification = { generation, fingerprint, result };
    return result;
  };

  const songFailed = (generation: string, certificate: PlaybackCertificate | null, cause: unknown) => {
    if (song.certificate === certificate) song.certificate = null;
    pauseForOutputLoss(running);
    if (song.toldOfFailure === generation) return;
    song.toldOfFailure = generation;
    if (!(cause instanceof VerifiedMediaFileError)) running.reportFault(cause);
    warnHost(
      running,
      'Song source changed or became unavailable',
      'Playback was paused without advancing the turn. Restore access to the original file and press Play. To relink a moved file, Stop to return the request to the queue, then choose Relink File in Song Library.',
    );
  };

  return async ({ method, address, headers }) => {
    const { playback, versions } = running.state;
    const request = activeRequest(running.state);
    if (running.shuttingDown || method !== 'GET' || !playback || !request) return refusal(404);
    const { generationId: generation } = playback;
    if (address !== songAddress(generation)) return refusal(404);
    const version = byId.find(versions, request.versionId);
    const media = running.store.media(request.versionId);
    if (!version || needsProvider(version) || !media) return refusal(404);

    const isCurrent = () => {
      if (running.shuttingDown || running.state.playback?.generationId !== generation) return false;
      const known = running.store.media(media.id);
      return (
        activeRequest(running.state)?.versionId === media.id &&
        known?.path === media.path &&
        known.fingerprint === media.fingerprint
      );
    };
    let certificate = certifies(song.certificate, generation, media) ? song.certificate : null;
    let file: FileHandle | null = null;
    try {
      certificate ??= await verified(generation, media, isCurrent);
      if (!isCurrent()) return refusal(404);
      file = await openVerifiedMediaFile(media.path, certificate.identity);
      if (isCurrent()) return await rangedAnswer(file, certificate.identity.size, headers.range ?? null);
      await file.close();
      return refusal(404);
    } catch (error) {
      await file?.close().catch(running.reportFault);
      if (!isCurrent()) return refusal(404);
      songFailed(generation, certificate, error);
      return refusal(409);
    }
  };
}

export function songAddress(generation: string): string {
  return `qmr-media://play/${encodeURIComponent(generation)}`;
}

function refusal(status: number): MediaResponse {
  return { status, headers: {}, body: null };
}

/** The body takes the file over and closes it. */
async function rangedAnswer(file: FileHandle, size: number, header: string | null): Promise<MediaResponse> {
  const range = mediaRange(header, size);
  if (!range) {
    await file.close();
    return { status: 416, headers: { 'Content-Range': `bytes */${size}` }, body: null };
  }
  const { start, partial } = range;
  const end = header?.endsWith('-') ? Math.min(range.end, start + PIECE_BYTES - 1) : range.end;
  return {
    status: partial ? 206 : 200,
    headers: {
      'Content-Type': 'video/mp4',
      'Accept-Ranges': 'bytes',
      'Content-Length': String(end - start + 1),
      'Cache-Control': 'no-store',
      ...(partial && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
    },
    body: file.createReadStream({ start, end, highWaterMark: READ_BYTES }),
  };
}
