import type { HostBridge } from '../../../../src/bridges/host-bridge.ts';
import { follow, type LiveRecord } from '../../components/live-record.ts';
import type { HostState } from '../host/host-state.ts';
import type { Notices } from '../host/notices.ts';
import { allowedLibrary } from '../show/queue.ts';
import { INITIAL_LIBRARY_STATE, isImporting } from './library-state.ts';
import { prepareSearch } from './prepare-search.ts';

const MISSING_FILES_MS = 15_000;
const NAMES_OF_IMPORT_MS = 10_000;

/** Keeps what the window knows of the library beside its songs, and the search ready. */
export function followLibrary(bridge: HostBridge, state: LiveRecord<HostState>, notices: Notices): void {
  bridge.imports.subscribe((importProgress) => state.change({ importProgress }));
  bridge.imports.status().then(
    (importProgress) => state.current.importProgress ?? state.change({ importProgress }),
    () => state.change({ importStatusFailed: true }),
  );
  // The names of a large library are megabytes: asked for only when songs or files have changed.
  let askedAt = Number.NEGATIVE_INFINITY;
  follow(
    state,
    (current) => [current.show?.versions, current.mediaRevision, isImporting(current)],
    ([versions, , importing]) => {
      if (!versions) return;
      let current = true;
      const ask = () => {
        askedAt = performance.now();
        bridge.getLibraryFilenames().then(
          (fileNames) => current && state.change({ fileNames }),
          () => notices.show('Filename search is unavailable.', 'error'),
        );
      };
      // An import brings songs every second; its last ones are asked for at its end.
      const asked = setTimeout(ask, importing ? askedAt + NAMES_OF_IMPORT_MS - performance.now() : 0);
      return () => {
        current = false;
        clearTimeout(asked);
      };
    },
  );
  follow(
    state,
    (current) => [allowedLibrary(current), current.fileNames],
    // Songs are found by their files too.
    ([versions, fileNames]) =>
      fileNames === INITIAL_LIBRARY_STATE.fileNames ? undefined : prepareSearch(versions, fileNames),
  );
  follow(
    state,
    (current) => [
      current.show?.versions.length,
      current.mediaRevision,
      // It finds files again.
      isImporting(current),
    ],
    // In every view, and also while the host has hidden his own songs: the queue tells of missing files too.
    ([versionCount]) => {
      if (versionCount === undefined) return;
      let current = true;
      let asking = false;
      const ask = async () => {
        if (asking) return;
        asking = true;
        // Null, and a failure: not known now. What is known stays.
        const missing = await bridge.getMissingLocalMedia().catch(() => null);
        asking = false;
        if (!current || !missing) return;
        const held = state.current.missingMedia;
        if (missing.length === held.size && missing.every((id) => held.has(id))) return;
        state.change({ missingMedia: new Set(missing) });
      };
      const asked = setInterval(ask, MISSING_FILES_MS);
      void ask();
      return () => {
        current = false;
        clearInterval(asked);
      };
    },
  );
}
