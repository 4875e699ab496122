/*
 * Answers the player's requests for a song's video, either a song that is loaded early or the
 * active one. The active song needs a certificate, which ties a generation to the file that was
 * fingerprinted for it. Without a fitting one, the first request starts the check, later ones wait
 * for the same promise, and the result stays in the shared song state. Whether the song is still
 * current is asked again after the check, after opening and after a failure: a song left behind
 * ends in 404, while a failure of the current one pauses playback and gives 409.
 */
import type { FileHandle } from 'node:fs/promises';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { ServeMedia } from '../../platform/platform.ts';
import { emptyAnswer, rangedAnswer } from '../media/ranged-answer.ts';
import { openVerifiedMediaFile, VerifiedMediaFileError } from '../media/verified-media-file.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { activeRequest } from '../show/song-media.ts';
import type { MediaRow } from '../store/media-rows.ts';
import { warnHost } from '../windows/host-warning.ts';
import { certifies, type PlaybackCertificate } from './active-song.ts';
import type { EarlySong } from './early-loading.ts';
import { pauseForOutputLoss } from './output-loss.ts';
import type { PlaybackParts } from './playback-parts.ts';

interface Verification {
  readonly generation: string;
  readonly fingerprint: string;
  readonly result: Promise<PlaybackCertificate>;
}

/** Gives the singer display the video of the active song, and only as long as its file is the one that was checked. */
export function createSongServer(
  running: Running,
  services: Uses<'preparation'>,
  { song, fences, checkFile }: PlaybackParts,
): ServeMedia {
  let verification: Verification | null = null;

  const verify = async (
    generation: string,
    media: MediaRow,
    isCurrent: () => boolean,
  ): Promise<PlaybackCertificate> => {
    // Ended by another song or by quitting, and by nothing else: a failure would pause the song.
    const { fingerprint, identity } = await fences.within(isCurrent, ({ signal, wait }) =>
      wait(checkFile(media.path, signal)),
    );
    // This error type marks a changed file: songFailed warns the host about it but reports no
    // fault.
    if (fingerprint !== media.fingerprint) throw new VerifiedMediaFileError();
    // The identity is kept so that later requests can open the file against it without
    // fingerprinting it again.
    const certificate = { ...media, generation, identity };
    song.certificate = certificate;
    return certificate;
  };

  /** A player asks for several ranges at once: they wait for the same check. */
  const verified = (generation: string, media: MediaRow, isCurrent: () => boolean): Promise<PlaybackCertificate> => {
    const { fingerprint } = media;
    // Those who join share the outcome, failure included, and the check runs on the first one's
    // isCurrent. Each request therefore asks its own again afterwards.
    if (verification?.generation === generation && verification.fingerprint === fingerprint) return verification.result;
    const result = verify(generation, media, isCurrent).finally(() => {
      // A check of g1 may end after one of g2 has begun, and must not clear the entry of g2.
      if (verification?.result === result) verification = null;
    });
    verification = { generation, fingerprint, result };
    return result;
  };

  const songFailed = (generation: string, certificate: PlaybackCertificate | null, cause: unknown) => {
    // Drops only the certificate that this request used, so one that another request has stored
    // meanwhile stays. It is null here if the check itself failed.
    if (song.certificate === certificate) song.certificate = null;
    pauseForOutputLoss(running);
    // Requests for several ranges can fail together: each pauses, but only the first warns.
    if (song.toldOfFailure === generation) return;
    song.toldOfFailure = generation;
    if (!(cause instanceof VerifiedMediaFileError)) running.reportFault(cause);
    warnHost(
      running,
      'Song source changed or became unavailable',
      'Playback was paused without advancing the turn. Restore access to the original file and press Play. To relink a moved file, Stop to return the request to the queue, then choose Relink File in Song Library.',
    );
  };

  /** The player only loads it. Once the file is checked, it is asked for as the active song. */
  const serveEarly = async (early: EarlySong, range: string | null) => {
    // A failure here is a plain 404 that neither pauses nor warns, unlike one of the active song.
    const file = await openVerifiedMediaFile(early.path, early.identity).catch(() => null);
    return file ? rangedAnswer(file, early.identity.size, 'video/mp4', range) : emptyAnswer(404);
  };

  return async ({ path, headers }) => {
    const { early } = song;
    if (early && path === encodeURIComponent(early.generation)) return serveEarly(early, headers.range ?? null);
    const { playback, versions } = running.state;
    const request = activeRequest(running.state);
    if (running.shuttingDown || !playback || !request) return emptyAnswer(404);
    const { generationId: generation } = playback;
    if (path !== encodeURIComponent(generation)) return emptyAnswer(404);
    const version = byId.find(versions, request.versionId);
    const media = running.store.media(request.versionId);
    if (!version || !media || !services.preparation.mayPlay(version, song.right)) return emptyAnswer(404);

    // Reads the state and the store afresh on each call. A relinked file changes the path or
    // fingerprint of the row and so ends a request that began with the old one.
    const isCurrent = () => {
      if (running.shuttingDown || running.state.playback?.generationId !== generation) return false;
      if (!services.preparation.mayPlay(version, song.right)) return false;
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
      if (!isCurrent()) return emptyAnswer(404);
      file = await openVerifiedMediaFile(media.path, certificate.identity);
      // The await matters: without it a rejection would bypass the catch below, and with it the
      // closing of the file and the pause.
      if (isCurrent()) return await rangedAnswer(file, certificate.identity.size, 'video/mp4', headers.range ?? null);
      await file.close();
      return emptyAnswer(404);
    } catch (error) {
      await file?.close().catch(running.reportFault);
      // Comes before songFailed, so that a check cut short by a change of song doesn't pause the
      // next one.
      if (!isCurrent()) return emptyAnswer(404);
      songFailed(generation, certificate, error);
      return emptyAnswer(409);
    }
  };
}

export function songAddress(generation: string): string {
  return `qmr-media://play/${encodeURIComponent(generation)}`;
}
