/*
 * Runs imports and file operations on a fixture host whose bridge calls are answered by the tests.
 * They check the state that is left behind, and that a second call is turned down while the first
 * one runs.
 */
import { expect, test } from 'vitest';
import { library } from '../../../../src/bridges/library.ts';
import { startHost } from '../host/host.fixture.ts';
import { importSongs, relinkLibraryMedia, removeLibraryMedia } from './library-files.ts';

test('a relinked song is no longer missing, and its file is read again', async () => {
  const host = startHost();
  host.state.change({ missingMedia: new Set(['lost', 'other']) });
  host.answer(library.relinkMedia, () => ({ ok: true, notice: '' }) as const);
  await relinkLibraryMedia(host, 'lost');
  expect(host.state.current).toMatchObject({
    missingMedia: new Set(['other']),
    mediaRevision: 1,
    fileOperationRunning: false,
    notice: { message: 'Song file relinked.', tone: 'success' },
  });
});

test('one file operation and one import at a time; the second says so to its caller only', async () => {
  const host = startHost();
  // Stays pending so that the first import is still open when the second is tried. Null then
  // stands for a cancelled picker.
  const chosen = Promise.withResolvers<null>();
  host.answer(library.importFiles, () => chosen.promise);
  host.answer(library.removeLocalMedia, () => ({ ok: true, cancelled: true }) as const);
  // Not awaited: the running flag is set before the first `await` inside, so the relink right
  // after it is already refused.
  const removal = removeLibraryMedia(host, { kind: 'folder' });
  expect(await relinkLibraryMedia(host, 'song')).toEqual({
    ok: false,
    error: 'Finish the current file operation first.',
  });
  expect(await removal).toEqual({ ok: true, cancelled: true });
  const first = importSongs(host, 'files');
  expect(await importSongs(host, 'files')).toEqual({ ok: false, error: 'Wait for the current import to finish.' });
  chosen.resolve(null);
  expect(await first).toEqual({ ok: true, cancelled: true });
  expect(host.state.current).toMatchObject({ notice: null, mediaRevision: 0 });
});
