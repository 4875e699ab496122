import type { PerformanceHistoryEntry } from '../../domain/library/collections.ts';
import type { ShowState } from '../../domain/show/state.ts';

/** The history takes no longer text, and a song must be able to end whatever its name is. */
const MAX_TEXT = 500;

/** What the history keeps of the song that was active, seen from the show before it ended. */
export function historyEntry(
  { playback, requests, singers, versions }: ShowState,
  outcome: PerformanceHistoryEntry['outcome'],
  now: Date,
): PerformanceHistoryEntry | null {
  const request = playback && requests.find(({ id }) => id === playback.requestId);
  if (!request) return null;
  const { singerId, coSingerId, versionId } = request;
  const version = versions.find(({ id }) => id === versionId);
  const names = [singerId, coSingerId].flatMap((id) => singers.find((singer) => singer.id === id)?.name ?? []);
  return {
    generationId: playback.generationId,
    singerId,
    singer: shortened(names.join(' & ')),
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
