import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import type { Host } from '../host.ts';
import { isBusy } from '../shell/host-state.ts';

/** Asks who will sing it. */
export function queueSong({ state, notices, openDialog }: Host, row: SearchResultRow): void {
  if (isBusy(state.current) || state.current.missingMedia.has(row.id)) return;
  if (row.catalogOnly) notices.show('Playback is not connected for this service.', 'info');
  else openDialog('addToQueue', { versionId: row.id });
}
