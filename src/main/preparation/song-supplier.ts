/*
 * To add a source of songs, first name it: in `StreamingSource`, and in `SOURCE_IDS` (read there what becomes of saved
 * preferences). Then its `SongSupplier`, which `services.ts` gives to `createSongPreparation`; `npm run check` names the
 * rest. `PreparationQueue` brings one song after the other. Once a song's file is saved in the store, the supplier says so
 * with `preparation.arrived`, and whatever else changes with `preparation.progressed`: nobody asks it again by himself.
 *
 * Where the host pays for an account, most of that is there: see `provider-subscription.ts`. Any other source is left out of
 * `Subscription` in `media-folders.ts`. `search-online.tsx` says how the host finds its songs.
 */

import type { SongProgress } from '../../bridges/preparation.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import type { Lyrics } from '../../domain/songs/lyrics.ts';
import type { Stem } from '../../domain/songs/stems.ts';
import { Refusal } from '../../shared/refusal.ts';
import { remembered } from '../../shared/remembered.ts';

/** Leave to play a song of an account, given anew for each start. */
export interface PlayingRight {
  /** Aborted when the leave ends, as when the host signs out. Its reason is a `Refusal` with the sentence for him. */
  readonly ended: AbortSignal;
  /** What the singer display mixes and draws itself. Absent: the song's file is a video. */
  readonly recording?: StemRecording;
}

/** A song in parts, with its words. */
export interface StemRecording {
  readonly lyrics: Lyrics;
  readonly stems: readonly (Stem & { readonly data: Uint8Array })[];
}

export type IsRead = (isWhole?: boolean) => void;

/** Brings the songs of one source to this computer, and knows what keeps them from playing. */
export interface SongSupplier {
  /** A file on the disk is not enough: its songs play with a right, and only as long as that holds. */
  readonly needsRight: boolean;
  /**
   * What only the host can put right before the song starts by itself, in one sentence. Null: it is here, or on its way.
   * Asked for whole queues: it looks at no disk.
   */
  obstacle(version: LibraryVersion, isHere: boolean): string | null;
  /**
   * What keeps a song from starting although its file is here, and passes without the host. Null: nothing. Asked for whole
   * queues, too.
   */
  delay(version: LibraryVersion): string | null;
  /**
   * Brings a song that isn't here, also after a failure, and gives the sentence to read meanwhile. Null: there is nothing
   * to bring, only the file that it has or lacks. Refuses when it can't.
   */
  prepare(version: LibraryVersion): string | null;
  /** Resolves when nothing is on its way any more. */
  idle(): Promise<void>;
  /**
   * Before each start, also when the file is here. Null: the file is enough. Refuses with its sentence, with
   * `StillComing` when the song has to be prepared anew. `isRead`: called when the service has answered, and from then on
   * now and then while something of a large file comes, until it is whole.
   */
  authorise(version: LibraryVersion, signal: AbortSignal, isRead?: IsRead): Promise<PlayingRight | null>;
  /** Of a requested song that isn't here; the same object while nothing changed. Null: there is nothing to tell. */
  progress(versionId: string): SongProgress | null;
  /**
   * The songs of this source that wait in the queue, in their order, whether they are here or not. `newcomers`: songs that
   * somebody has asked for since the last time.
   */
  follow(versionIds: readonly string[], newcomers: ReadonlySet<string>): void;
}

/** This build doesn't know where the service is. */
export const NOT_CONNECTED = 'Playback is not connected for this service.';

export const ON_ITS_WAY = 'The song is still on its way.';

/** However far it is: whoever waits for it is passed over. */
export const stuck = remembered((progress: SongProgress): SongProgress => ({ ...progress, isStuck: true }));

/** Not now, but without the host's help: the song is on its way. */
export class StillComing extends Refusal {}
