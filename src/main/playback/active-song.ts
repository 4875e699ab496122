import type { OutputRecovery } from '../../bridges/display-event.ts';
import type { MediaIdentity } from '../media/media-identity.ts';
import type { PlayingRight } from '../preparation/song-supplier.ts';
import type { MediaRow } from '../store/media-rows.ts';
import type { EarlySong } from './early-loading.ts';

/** The file of the active song, as it was when its whole content was checked. */
export interface PlaybackCertificate extends MediaRow {
  readonly generation: string;
  readonly identity: MediaIdentity;
}

/** What is known of the active song beyond the show. */
export interface ActiveSong {
  /** Not active yet: the player gets ready for it. */
  early: EarlySong | null;
  certificate: PlaybackCertificate | null;
  /** The leave to play it, when its source gives one. */
  right: PlayingRight | null;
  /** The failure of the sound output that keeps the song silent until the host resumes it. */
  recovery: OutputRecovery | null;
  /** The generation whose failed media the host was told of. */
  toldOfFailure: string | null;
  /** The generation that plays while nothing comes of its file. */
  hanging: string | null;
}

export function noActiveSong(): ActiveSong {
  return { early: null, certificate: null, right: null, recovery: null, toldOfFailure: null, hanging: null };
}

export function certifies(
  certificate: PlaybackCertificate | null,
  generation: string | undefined,
  { id, path, fingerprint }: MediaRow,
): certificate is PlaybackCertificate {
  return (
    certificate !== null &&
    certificate.generation === generation &&
    certificate.id === id &&
    certificate.path === path &&
    certificate.fingerprint === fingerprint
  );
}
