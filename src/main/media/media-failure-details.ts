/*
 * Turns failure codes into the sentences that the host reads. Codes from the singer display are
 * looked up in a table, while errors from the verification of a file are told apart by a switch on
 * their code. Both ways end in a general sentence, so an unknown code still gives the host
 * something to do.
 */
import { errorCode } from '../../shared/failure.ts';

/**
 * The end of two sentences below, after "edit it": hence the small first letter and the full stop.
 */
const UNSUPPORTED_MEDIA_ADVICE =
  'to use an imported copy with a supported codec, such as H.264 video and AAC audio in MP4.';

/**
 * Null is allowed as a key only so that a missing code can be looked up as it is. It has no entry
 * and gets the general sentence.
 */
const PLAYBACK_FAILURES: ReadonlyMap<string | null, string> = new Map([
  [
    'decode',
    'The KaraFun audio could not be decoded. Stop the song, retry preparation in Sources, and press Play when ready.',
  ],
  [
    'requires-premix',
    'This KaraFun recording exceeds the native audio preparation limit. Stop and choose another recording; a fixed audio mix is not available yet.',
  ],
  ['MEDIA_ERR_ABORTED', 'Playback was interrupted. Check the song file and resume when ready.'],
  [
    'MEDIA_ERR_NETWORK',
    'The song could not be read. Restore access to the drive or network location and press Play. To relink a moved file, Stop to return the request to the queue, then choose Relink File in Song Library.',
  ],
  [
    'MEDIA_ERR_DECODE',
    `The video could not be decoded. Press Play to retry. If it still fails, Stop to return the request to the queue and edit it ${UNSUPPORTED_MEDIA_ADVICE}`,
  ],
  [
    'MEDIA_ERR_SRC_NOT_SUPPORTED',
    `This file or its codec could not be played. Stop to return the request to the queue, then edit it ${UNSUPPORTED_MEDIA_ADVICE}`,
  ],
  ['PLAY_BLOCKED', 'Playback was blocked. Check the singer display and try resuming.'],
]);

/** What the host reads when the singer display reports a failure by its code. */
export function mediaErrorDetail(code: string | null): string {
  return (
    PLAYBACK_FAILURES.get(code) ??
    'Playback failed. Check the song file, relink the original if it moved, and verify its codec.'
  );
}

/** What the host reads when a song's file could not be verified before it plays. */
export function mediaVerificationDetail(error: unknown, resuming: boolean): string {
  switch (errorCode(error)) {
    case 'ENOENT':
    case 'ENOTDIR':
      // Only a missing file is worded differently on resuming, because the request has to go back
      // to the queue before it can be relinked.
      return resuming
        ? 'The source file is unavailable. Restore access and press Play, or Stop to return the request to the queue and relink its original file.'
        : 'The source file is unavailable. Right-click the song in Song Library and choose Relink File.';
    case 'EACCES':
    case 'EPERM':
      return 'Melvane could not read the source file because access was denied. Check its permissions, then press Play to retry.';
    // These five are also the `PASSING_FAILURES` of fingerprint-media.ts. A code that is added
    // only there would get the general sentence here.
    case 'ERR_MEDIA_CHANGED_DURING_READ':
    case 'ERR_STREAM_PREMATURE_CLOSE':
    case 'EIO':
    case 'EBUSY':
    case 'EAGAIN':
      return 'Melvane could not finish reading the song. Check the drive connection and let any download or file sync finish, then press Play to retry.';
    default:
      return 'The song file could not be verified. Check that the source is a readable original MP4, then press Play to retry.';
  }
}
