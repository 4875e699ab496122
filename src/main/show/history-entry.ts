import type { PerformanceHistoryEntry } from '../../domain/library/collections.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { ShowState } from '../../domain/show/state.ts';
import { activeRequest, singersOf } from './song-media.ts';

/** The history takes no longer text, and a song must be able to end whatever its name is. */
const MAX_TEXT = 500;

/** What the history keeps of the song that was active, seen from the show before it ended. */
export function historyEntry(
  state: ShowState,
  outcome: PerformanceHistoryEntry['outcome'],
  now: Date,
): PerformanceHistoryEntry | null {
  const { playback, versions } = state;
  const request = activeRequest(state);
  if (!playback || !request) return null;
  const { singerId, versionId } = request;
  const version = byId.find(versions, versionId);
  return {
    generationId: playback.generationId,
    singerId,
    singer: shortened(singersOf(state, request)),
    versionId,
    title: shortened(version?.title ?? 'Unknown song'),
    artist: version?.artist ?? '',
    outcome,
    at: now.toISOString(),
  };
}

function shortened(text: string): string {
  return text.trim().slice(0, MAX_TEXT);
}
