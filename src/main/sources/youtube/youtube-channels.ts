/*
 * Answers what a window asks about YouTube: it searches, queues a found video, imports
 * subscriptions and opens the player. A window sends ids alone, and the song that gets queued is
 * the track which the search still holds for them. A request that fails a check here is answered
 * with a refusal, whereas a subscriptions file that can't be read throws one.
 */
import type { Answers } from '../../../bridges/members.ts';
import type { youtubeSearch as channel } from '../../../bridges/youtube-search.ts';
import { LARGEST_EXPORT_BYTES, parseYouTubeSubscriptions } from '../../../catalog/youtube/subscriptions.ts';
import { isYouTubeId } from '../../../domain/songs/streaming-source.ts';
import { readUnchangedFile } from '../../../machine/read-file.ts';
import { isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import { failureAnswer, refused } from '../../show/failure-answer.ts';
import { chooseFile } from '../../windows/choose-file.ts';

export function youtubeSearchAnswers(
  running: Running,
  {
    youtubeSearch,
    youtubePlayer,
    songSources,
    foundSongs,
  }: Uses<'youtubeSearch' | 'youtubePlayer' | 'songSources' | 'foundSongs'>,
): Answers<typeof channel> {
  return {
    youtubeSearch: {
      search: (query) => youtubeSearch.search(query),
      cancel: () => youtubeSearch.cancel(),
      async request(input) {
        if (!isRecord(input)) return refused('Choose a current YouTube search result.');
        const { searchId, videoId, singerId, requestId } = input;
        // This wait comes before the setting and the track are read. Either may change meanwhile,
        // so turned round, a song could be queued by rules that no longer hold.
        if (isYouTubeId(videoId)) await songSources.ownFilesChecked(videoId);
        if (!running.settings.sourceVisibility.youtube) return refused('YouTube search is disabled in Sources.');
        const track = youtubeSearch.track(searchId, videoId);
        if (!track) return refused('The YouTube result or channel rules changed. Search again before queueing.');
        return foundSongs.request({ track, singerId, requestId }, 'youtube');
      },
      async importSubscriptions() {
        const title = 'Import YouTube subscriptions from Google Takeout';
        const filters = [{ name: 'Subscriptions CSV or JSON', extensions: ['csv', 'json'] }];
        const path = await chooseFile(running, title, filters, 'Import');
        if (path === null) return null;
        // Whatever goes wrong in reading gets this one sentence, and the true error stays as its
        // cause. Parsing stands outside the catch and keeps its own errors.
        const content = await readUnchangedFile(path, LARGEST_EXPORT_BYTES).catch((cause: unknown) => {
          throw new Refusal('Choose a subscriptions CSV or JSON file smaller than 2 MiB.', { cause });
        });
        return parseYouTubeSubscriptions(content.toString());
      },
    },
    async openCommunityVideo(videoId) {
      try {
        // Returned without the await, a failed opening would slip past the catch below.
        await youtubePlayer.open(videoId);
        return { ok: true };
      } catch (error) {
        return failureAnswer(error, 'Could not open the YouTube player.', running.reportFault);
      }
    },
  };
}
