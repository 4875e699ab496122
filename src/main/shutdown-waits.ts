/*
 * Starts the remaining shutdown work side by side, each piece with its own deadline, and gathers
 * the names of those that failed or came too late. Since all run at once, the deadlines don't add
 * up: the longest, 12 seconds, bounds the whole wait. Nothing is cancelled at a deadline; the work
 * is merely no longer waited for.
 */
import type { Stopped } from './ordered-shutdown.ts';
import type { Services } from './services.ts';

interface Wait {
  readonly name: string;
  /** False, and a failure: it didn't end well. */
  readonly work: Promise<unknown>;
  readonly longestMs: number;
  /** False: the end of the application is clean whatever becomes of it. */
  readonly counts: boolean;
}

/**
 * Ends all that takes its time, all at once. Null: nothing has to be waited for. Otherwise the names of those that
 * didn't end well.
 */
export function startShutdownWaits(
  services: Readonly<Services>,
  stopped: Stopped,
  reportFault: (error: unknown) => void,
): Promise<readonly string[]> | null {
  const { lanRoom, internetRoom, sessionFiles, exports, libraryImports, lyricPairImport } = services;
  const { videoDownloads, playbackTimeline, localControl, temporaryMedia } = services;
  const { presence, providers, remoteController, singerScreens } = stopped;

  // Read before the first shutdown below is called, so it tells what was going on until then.
  const isNeeded =
    [presence, providers, remoteController, singerScreens, libraryImports.runningJob, sessionFiles.loading].some(
      (work) => work !== null,
    ) ||
    [lanRoom, internetRoom, sessionFiles, exports].some(({ needsShutdownWait }) => needsShutdownWait) ||
    temporaryMedia.present ||
    localControl.present ||
    lyricPairImport.active ||
    videoDownloads.busy ||
    sessionFiles.restorePending ||
    playbackTimeline.seeking;

  const waits: Wait[] = [];
  // The work begins right here. Promise.try turns a synchronous throw into a rejection, so one
  // failing piece doesn't keep the next from starting. Methods are handed over without their
  // object and must work without it.
  const wait = (name: string, longestMs: number, counts: boolean, work: (() => Promise<unknown>) | null) => {
    if (work) waits.push({ name, longestMs, counts, work: Promise.try(work) });
  };
  wait('pair conversion', 12_000, false, lyricPairImport.shutdown);
  wait('local control', 12_000, true, localControl.stop);
  wait('downloads', 12_000, true, async () => {
    await Promise.all([videoDownloads.shutdown(), providers]);
  });
  // The rooms have deadlines of 5 seconds themselves, and tell what came of it.
  wait('room in the local network', 6_000, true, lanRoom.shutdown);
  wait('room on the internet', 6_000, true, internetRoom.shutdown);
  wait('session backup', 5_000, true, sessionFiles.shutdown);
  wait('exports', 5_000, true, exports.shutdown);
  wait('import', 5_000, true, libraryImports.runningJob === null ? null : libraryImports.wait);
  wait('seek', 5_000, true, playbackTimeline.waitForSeek);
  wait('loading of a session', 5_000, true, async () => sessionFiles.loading);
  wait('singer screens', 12_000, true, async () => singerScreens);
  wait('remote controller', 6_000, true, async () => remoteController);
  wait('presence', 750, false, async () => presence);

  // Also set up when null is returned below, so that failures of work already begun still reach
  // reportFault.
  const results = Promise.all(waits.map((one) => endedWell(one, reportFault)));
  if (!isNeeded) return null;
  // Results keep the order of waits, so the index fits both lists. If pair conversion and exports
  // both end badly, only exports is named.
  return results.then((ended) => waits.filter(({ counts }, index) => counts && !ended[index]).map(({ name }) => name));
}

async function endedWell({ work, longestMs }: Wait, reportFault: (error: unknown) => void): Promise<boolean> {
  const { promise: tooLate, resolve } = Promise.withResolvers<false>();
  const timer = setTimeout(resolve, longestMs, false);
  try {
    // Only false, a rejection or the deadline count as a bad end; undefined is a good one.
    return (await Promise.race([work, tooLate])) !== false;
  } catch (error) {
    reportFault(error);
    return false;
  } finally {
    clearTimeout(timer);
  }
}
