/*
 * Drives followLibrary against a fixture host: the tests set the bridge's answers, change or push
 * state, and look at what reaches the host state or how often the bridge is asked. Answers are set
 * before followLibrary is called, as it asks for the import status at once.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { type ImportPhase, library } from '../../../../src/bridges/library.ts';
import { createInitialState } from '../../../../src/domain/show/initial-state.ts';
import { startHost } from '../host/host.fixture.ts';
import { followLibrary } from './follow-library.ts';

afterEach(() => void vi.useRealTimers());

test('files are looked after while the host has hidden his own songs, too', async () => {
  const host = startHost();
  host.answer(library.imports.status, () => null);
  // Never settles, so the file names stay as they were and no search is prepared.
  host.answer(library.getLibraryFilenames, () => new Promise(() => {}));
  host.answer(library.getMissingLocalMedia, () => ['gone']);
  const { settings } = host.state.current;
  host.state.change({ settings: { ...settings, sourceVisibility: { ...settings.sourceVisibility, local: false } } });
  followLibrary(host.bridge, host.state, host.notices);
  host.state.change({ show: createInitialState('show', 'epoch') });
  // The first look for missing files is made at once, so this needn't wait for the 15-second
  // interval.
  await vi.waitFor(() => expect(host.state.current.missingMedia).toEqual(new Set(['gone'])));
});

test('what the host does before the library is followed holds: his window is in sight already', () => {
  const host = startHost();
  host.state.change({ sortOverride: 'title-asc' });
  followLibrary(host.bridge, host.state, host.notices);
  expect(host.state.current.sortOverride).toBe('title-asc');
});

test('during an import the file names are asked for now and then, and once more at its end', () => {
  vi.useFakeTimers();
  const host = startHost();
  let asked = 0;
  host.answer(library.imports.status, () => null);
  host.answer(library.getMissingLocalMedia, () => null);
  host.answer(library.getLibraryFilenames, () => {
    asked += 1;
    return new Promise(() => {});
  });
  followLibrary(host.bridge, host.state, host.notices);
  const show = createInitialState('show', 'epoch');
  const tellImport = (phase: ImportPhase) =>
    host.push(library.imports.subscribe, {
      jobId: 'import',
      phase,
      discovered: 0,
      processed: 0,
      imported: 0,
      duplicates: 0,
      failed: 0,
      cancelled: 0,
      needsReview: 0,
      directoriesScanned: 0,
      skippedUnsupported: 0,
      current: null,
    });

  tellImport('hashing');
  for (let second = 0; second < 15; second += 1) {
    // A new array each second counts as changed songs, which cancels the timer for the names and
    // sets it anew.
    host.state.change({ show: { ...show, versions: [] } });
    vi.advanceTimersByTime(1000);
  }
  // The first request goes out at once, as nothing was asked before; the second about 10 seconds
  // later. The next would be due at about 20, past the 15 seconds played.
  expect(asked).toBe(2);
  tellImport('completed');
  // Once the import has ended, the request waits on a timer with a delay of 0, which this runs.
  vi.advanceTimersByTime(0);
  expect(asked).toBe(3);
});
