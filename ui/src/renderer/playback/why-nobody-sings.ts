/*
 * Picks the one sentence that tells the host why no song starts, or null if there is nothing to
 * explain. The checks run from the stage to the queue: a playing song, a blocked staged song, then
 * the waiting turns.
 */
import { DRIVE_HANGS } from '../../../../src/bridges/playback.ts';
import { isLost, type SongProgress } from '../../../../src/bridges/preparation.ts';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import type { LibraryVersion } from '../../../../src/domain/songs/library-version.ts';
import type { HostState } from '../host/host-state.ts';
import { SOURCE_LABELS } from '../library/sources.ts';
import { waitingTurns } from '../show/waiting-turns.ts';
import { isHanging, isStagedBlocked, playingRequest } from './can-play.ts';
import { STAGED_BLOCKED } from './playback-actions.ts';

const FILE_MISSING = 'The next song file is missing. Relink it from the song menu.';

/**
 * Why nothing starts while nothing plays, although somebody is here who wants to sing, or why the one on stage can't. Null:
 * somebody can sing, or his song is on its way.
 */
export function whyNobodySings(state: HostState): string | null {
  if (playingRequest(state)) return isHanging(state) ? DRIVE_HANGS : null;
  if (isStagedBlocked(state)) return STAGED_BLOCKED;
  const turns = waitingTurns(state);
  // One singer who can go next is enough, whatever holds up the others.
  if (turns.some(({ isNext }) => isNext)) return null;
  // The first such turn in the list decides; turns with another obstacle give no reason.
  const waiting = turns.find(({ obstacle }) => obstacle === 'missing' || obstacle === 'blocked');
  if (!waiting) return null;
  if (waiting.obstacle === 'blocked') return STAGED_BLOCKED;
  const { versionId } = waiting.request;
  return whyMissing(byId.find(state.show?.versions ?? [], versionId), state.comingSongs[versionId]);
}

/**
 * A failure is quoted only if the song is here or lost. "Sign in." with comesAgain set gives the
 * provider's sentence instead.
 */
function whyMissing(version: LibraryVersion | undefined, progress: SongProgress | undefined): string {
  if (progress?.failure && (progress.isHere || isLost(progress))) return progress.failure;
  const provider = version?.source?.provider;
  return provider ? `${SOURCE_LABELS[provider]} doesn’t answer. Its songs wait until it does.` : FILE_MISSING;
}
