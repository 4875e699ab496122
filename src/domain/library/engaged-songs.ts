import type { QueueRequest } from '../show/state.ts';
import type { CollectionsSnapshot } from './collections.ts';

/** The songs that are not new to this host any more: once in a playlist, or sung to the end. */
export function engagedVersionIds(
  { everPlaylistedVersionIds, items, history }: CollectionsSnapshot,
  requests: readonly QueueRequest[],
): ReadonlySet<string> {
  const sung = [
    ...history.filter(({ outcome }) => outcome === 'completed'),
    ...requests.filter(({ status }) => status === 'completed'),
  ];
  return new Set([...everPlaylistedVersionIds, ...[...items, ...sung].map(({ versionId }) => versionId)]);
}
