/*
 * Records what is played in a database of its own and lets the host window read it back. Playback
 * reports positions through the service, while the channels read pages and details. The database
 * may be absent, because it couldn't be opened or was closed at shutdown: then the service does
 * nothing and the channels refuse.
 */
import { join } from 'node:path';
import { showReports } from '../../bridges/show-reports.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { Services } from '../services.ts';
import { activeRequest } from '../show/song-media.ts';
import type { WindowChannels } from '../window-channels.ts';
import { ShowReportDatabase } from './show-report-database.ts';

/**
 * The keys are strings, so '30' is known and the number 30 isn't. As 'all' stands for null, only
 * `has` tells it from an unknown period, and `get` alone doesn't.
 */
const DAYS: ReadonlyMap<unknown, number | null> = new Map([
  ['all', null],
  ['90', 90],
  ['30', 30],
]);

/** Takes its place among the services and answers the host window. */
export function startShowReports(channels: WindowChannels, running: Running, services: Services): void {
  const { diagnostics, reportFault } = running;
  let database: ShowReportDatabase | null = null;
  try {
    database = new ShowReportDatabase(join(running.profileFolder, 'show-reports.sqlite'));
  } catch (error) {
    reportFault(error);
    diagnostics.record('show-reports-open-failed');
  }

  let hasFailed = false;
  const write = (change: (reports: ShowReportDatabase) => void) => {
    if (database === null) return;
    try {
      change(database);
    } catch (error) {
      // Only the first failed write is reported, or a lasting fault would be reported with every
      // position. Later writes are still tried.
      if (hasFailed) return;
      hasFailed = true;
      reportFault(error);
      diagnostics.record('show-reports-write-failed');
    }
  };

  services.showReports = {
    observe(position) {
      const { state } = running;
      const request = activeRequest(state);
      const version = request && byId.find(state.versions, request.versionId);
      // A position counts only while the track plays. Without an active request, or when its song
      // is no longer in the show, there is no version to record.
      if (!version || state.playback?.status !== 'playing' || services.underWay.has('restart')) return;
      // Always two entries: a solo gives the singer's id and null.
      const singerIds = [request.singerId, request.coSingerId ?? null];
      const track = { generation: state.playback.generationId, version, singerIds };
      write((reports) => reports.observe(state.showId, track, position, Date.now()));
    },
    resetObservation: () => write((reports) => reports.resetObservation()),
    finish: () => write((reports) => reports.finish(Date.now())),
    shutdown() {
      // Closing goes through `write`, so a failure is caught and the field is cleared all the
      // same. A second shutdown then does nothing.
      write((reports) => reports.close());
      database = null;
    },
  };

  const reportsOr = (refusal: string, isAsked: boolean): ShowReportDatabase => {
    if (database === null || running.shuttingDown || !isAsked) throw new Refusal(refusal);
    return database;
  };
  channels.serve(showReports.showReports.page, (period, page) => {
    const reports = reportsOr('Show reports are unavailable.', DAYS.has(period) && isPage(page));
    return reports.page(DAYS.get(period) ?? null, Number(page), Date.now());
  });
  channels.serve(showReports.showReports.tracks, (reportId, page) => {
    // Asks for 36 lowercase hex digits or hyphens in any order; capitals are refused.
    const isId = typeof reportId === 'string' && /^[a-f\d-]{36}$/.test(reportId);
    return reportsOr('Show details are unavailable.', isId && isPage(page)).details(String(reportId), Number(page));
  });
  channels.serve(showReports.showReports.finish, () => {
    const reports = reportsOr('Show reports are unavailable.', true);
    if (running.state.playback !== null) {
      throw new Refusal('Stop the current track before ending the show report.');
    }
    // Called without `write`, so that a failure reaches the host who asked for it.
    reports.finish(Date.now());
  });
}

/**
 * Pages count from 0: -1, 1.5 and the string '2' are all refused.
 */
function isPage(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) >= 0;
}
