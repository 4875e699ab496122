import { recordListener, request } from './members.ts';
import type { HostActionResult } from './show.ts';

/** How far a song has come that isn't on this computer yet. */
export interface SongProgress {
  /** "ready": it is here by now, and the host has it prepared without a request. */
  readonly phase: 'waiting' | 'authorizing' | 'downloading' | 'checking' | 'failed' | 'ready';
  /** It only counts as failed: the host himself gave it up. */
  readonly isCancelled?: boolean;
  /** It only counts as failed: it comes as soon as the host is signed in. */
  readonly isSignedOut?: boolean;
  /** It failed for a trouble that passes, and is tried again by itself. */
  readonly comesAgain?: boolean;
  /** It is on this computer, and its start has failed. */
  readonly isHere?: boolean;
  /** Nothing brings it as things are: whoever waits for it is passed over. */
  readonly isStuck?: boolean;
  /** Bytes that have come. */
  readonly received: number;
  /** Null: nobody knows. */
  readonly total: number | null;
  /** One sentence; null unless it failed. */
  readonly failure: string | null;
}

/** By the ids of their versions: the songs that somebody wished for and that aren't here, or can't start. */
export type ComingSongs = Readonly<Record<string, SongProgress>>;

/** Every screen says so of a song, and only of such a one. Phones say it of all that can't start yet. */
export const isOnItsWay = (progress: SongProgress | undefined): boolean =>
  progress !== undefined && progress.phase !== 'failed' && !progress.isStuck;

/** It comes only when the host does something about it. */
export const isLost = (progress: SongProgress | undefined): boolean =>
  progress !== undefined && progress.failure !== null && !progress.comesAgain;

/** The failure of a song that is passed over: Play would start another singer's, and this one starts by itself once it can. */
export const withoutPlay = (failure: string): string => failure.replace(/, (then|and) press Play.*$/, '.');

/** Whoever still reads it while a song plays, and obeys, pauses the singer. */
export const asksForPlay = (sentence: string): boolean => /\bpress Play\b/i.test(sentence);

/** The songs that nobody can sing now. `missing`: the host's own whose file is gone. */
export function withStuckSongs(missing: ReadonlySet<string>, coming: ComingSongs): ReadonlySet<string> {
  const stuck = Object.keys(coming).filter((versionId) => coming[versionId]?.isStuck);
  return stuck.length > 0 ? new Set([...missing, ...stuck]) : missing;
}

const onComingSongs = recordListener<ComingSongs>('host:coming-songs');

export const preparation = {
  getComingSongs: { ...request<readonly [], ComingSongs>('host:get-coming-songs'), record: onComingSongs.channel },
  onComingSongs,
  /** Also after a failure. */
  prepareSong: request<readonly [versionId: string], HostActionResult>('host:prepare-song'),
};
