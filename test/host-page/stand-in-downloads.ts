/*
 * Answers download calls without loading anything. `status` is what the page sees, and it changes
 * through `tell`, which tests can call and which pushes each new state. Requests are written down
 * as text in `asked`, the same array that tests read.
 */
import { type VideoDownloadStatus, youtubeDownloads } from '../../src/bridges/youtube-downloads.ts';
import type { AnsweredBridge } from './answered-bridge.ts';

/** Nothing is downloaded. For tests: `tellDownloads(…)` says what would be, and `askedOfDownloads` what was asked for. */
export function answerDownloads({ answer, push }: AnsweredBridge): void {
  const { youtubeDownloads: members } = youtubeDownloads;
  let status: VideoDownloadStatus = {
    job: null,
    preparing: false,
    waiting: { count: 0, next: [] },
    failures: [],
    cleanupReview: null,
    bulk: null,
    bulkAvailable: false,
  };
  const asked: string[] = [];
  const tell = (change: Partial<VideoDownloadStatus>) => {
    status = { ...status, ...change };
    push(members.onStatus, status);
  };
  Object.assign(globalThis, { askedOfDownloads: asked, tellDownloads: tell });
  // Makes a handler for one action: `note('cancel')` called with `abc` records "cancel abc" and
  // reports success.
  const note = (action: string) => (id: string) => {
    asked.push(`${action} ${id}`);
    return true;
  };
  answer(members.status, () => status);
  answer(members.start, note('start'));
  answer(members.cancel, note('cancel'));
  const goesTo = (phase: 'planning' | 'stopping') => () => {
    asked.push(`batch ${phase}`);
    // The phase moves only if a test has told of a batch before. Without one the request is still
    // recorded and answered with true.
    if (status.bulk) tell({ bulk: { ...status.bulk, phase } });
    return true;
  };
  answer(members.startBulk, goesTo('planning'));
  answer(members.stopBulk, goesTo('stopping'));
  answer(members.cacheUsage, () => ({ bytes: 41_200_000_000, videos: 412, lyricKits: 96, partial: false }));
}
