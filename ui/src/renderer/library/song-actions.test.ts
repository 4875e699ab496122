/*
 * Runs downloadVideo against a host whose bridge calls are answered by the test. A song of the
 * catalog must first be added, and the download must start with the id that adding returned, not
 * with the row's own. When adding is refused, no download may start.
 */
import { expect, test } from 'vitest';
import { youtubeDownloads } from '../../../../src/bridges/youtube-downloads.ts';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { startHost } from '../host/host.fixture.ts';
import { downloadVideo } from './song-actions.ts';

const TRACK = { youtubeId: 'umbrellas17', title: 'Umbrellas', artist: 'The Lanterns', brandSlug: 'parlour' };
const ROW: SearchResultRow = {
  id: 'catalog:youtube:umbrellas17',
  title: 'Umbrellas',
  artist: 'The Lanterns',
  rating: 'unrated',
  resultProvider: 'karaokenerds',
  persisted: false,
  catalogTrack: TRACK,
};

test('a song of the catalog comes into the library before its video is downloaded', async () => {
  const host = startHost();
  // Both calls write into this one list, so it proves their order too.
  const asked: unknown[] = [];
  // push returns the new length, so this answer is always true.
  host.answer(youtubeDownloads.youtubeDownloads.start, (id) => asked.push(id) > 0);
  host.answer(youtubeDownloads.addYouTube, (input) => {
    asked.push(input.url);
    return { ok: true as const, versionId: 'saved', notice: '' };
  });
  await downloadVideo(host, ROW);
  expect(asked).toEqual(['umbrellas17', 'saved']);
  expect(host.state.current.selectedResultId).toBe('saved');

  host.answer(youtubeDownloads.addYouTube, () => ({ ok: false as const, error: 'This song is blacklisted.' }));
  await downloadVideo(host, ROW);
  // Still the two entries of the first run: the new answer to addYouTube records nothing, and a
  // started download would have added a third.
  expect(asked).toHaveLength(2);
  expect(host.state.current.notice).toMatchObject({ message: 'This song is blacklisted.', tone: 'error' });
});
