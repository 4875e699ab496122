/*
 * Supplies what the song service needs to prepare a Party Tyme video and to let it play. The offer
 * is the video's address; `bring` turns it into a file with a fingerprint, reusing the one on disk
 * where it can, and `rightTo` gives the sign-in back only when that file still fits. Both lean on
 * the note that a download leaves beside the video.
 */
import { PartyTymeError } from '../../../catalog/party-tyme/consumer-api.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { CheckSongFile } from '../../media/check-song-file.ts';
import type { Running } from '../../running.ts';
import { PLAYS, type SongService } from '../account-songs.ts';
import type { PartyTymeAccess } from './party-tyme-access.ts';
import { contentKeyOf, downloadVideo, OCCUPIED, savedFingerprint, videoPath } from './video-file.ts';

const PREPARING = 'Preparing the Party Tyme video. Press Play when it’s ready.';

export function partyTymeSongs(
  running: Running,
  access: PartyTymeAccess,
  check: CheckSongFile,
): SongService<'partytyme', URL> {
  /** The fingerprint of a video that an earlier run has left whole. */
  const findSaved = async (path: string, address: URL, signal: AbortSignal) => {
    const noted = await savedFingerprint(path, contentKeyOf(address));
    if (noted === null) return null;
    // A check that fails counts as no saved video. The catch swallows an abort as well, so the
    // signal has to be asked again before the result is used.
    const found = await check(path, signal).catch(() => null);
    signal.throwIfAborted();
    return found?.fingerprint === noted ? noted : null;
  };
  return {
    provider: 'partytyme',
    sentences: {
      signIn: 'Connect Party Tyme Premium in Sources, then press Play.',
      notReady: 'Connect Party Tyme in Sources before preparing this recording.',
      preparing: PREPARING,
      failed: 'Party Tyme preparation failed. Check storage space and retry.',
      unavailable: new PartyTymeError('unavailable').message,
      occupied: OCCUPIED,
    },
    isKnown: () => running.deployment.partyTyme !== null,
    offerOf: ({ videoId }, signal) => access.videoAddress(videoId, signal),
    async bring(song) {
      const path = videoPath(song.folder, song.source.videoId);
      const saved = await findSaved(path, song.offer, song.signal);
      if (saved !== null) return { path, fingerprint: saved };
      // A song is sung to its end from the video that it was begun with.
      if (song.isPlaying()) throw new Refusal(PLAYS);
      // Without a deployment entry the list is empty, and the download then approves no address.
      const origins = running.deployment.partyTyme?.videoOrigins ?? [];
      return { path, fingerprint: await downloadVideo(path, song, origins) };
    },
    async rightTo({ offer, media, signIn, isActive, signal }) {
      // Whatever the service has by now: the song is under way.
      if (isActive) return signIn;
      // Only the note, the address and the file's size are compared here; the content isn't
      // checked again as it is in `findSaved`. Null media gives null, and so the preparing
      // sentence.
      const fingerprint = media && (await savedFingerprint(media.path, contentKeyOf(offer)));
      signal.throwIfAborted();
      return fingerprint !== null && fingerprint === media?.fingerprint ? signIn : PREPARING;
    },
  };
}
