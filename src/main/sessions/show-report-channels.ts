/*
 * Answers requests for a page of reports, the tracks of one report and the end of the current one,
 * through one gate that throws a refusal or hands out the database.
 */
import type { Answers } from '../../bridges/members.ts';
import type { showReports as members } from '../../bridges/show-reports.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import type { ShowReportDatabase } from './show-report-database.ts';

const DAYS: ReadonlyMap<unknown, number | null> = new Map([
  ['all', null],
  ['90', 90],
  ['30', 30],
]);

export function showReportsAnswers(running: Running, { showReports }: Uses<'showReports'>): Answers<typeof members> {
  const reportsOr = (refusal: string, isAsked: boolean): ShowReportDatabase => {
    const { database } = showReports;
    // A malformed argument gets the same text as a closed database or a shutdown, and no query is
    // run.
    if (database === null || running.shuttingDown || !isAsked) throw new Refusal(refusal);
    return database;
  };
  return {
    showReports: {
      page: (period, page) => {
        const reports = reportsOr('Show reports are unavailable.', DAYS.has(period) && isPage(page));
        // Only 'all' still gives null here: a period outside the map was refused one line before.
        return reports.page(DAYS.get(period) ?? null, Number(page), Date.now());
      },
      tracks: (reportId, page) => {
        // Fits the ids from `randomUUID`: 36 characters, lower-case hex digits and dashes.
        const isId = typeof reportId === 'string' && /^[a-f\d-]{36}$/.test(reportId);
        return reportsOr('Show details are unavailable.', isId && isPage(page)).details(String(reportId), Number(page));
      },
      finish: () => {
        const reports = reportsOr('Show reports are unavailable.', true);
        // Any playback refuses, whatever its status.
        if (running.state.playback !== null) {
          throw new Refusal('Stop the current track before ending the show report.');
        }
        reports.finish(Date.now());
      },
    },
  };
}

function isPage(value: unknown): value is number {
  // Pages count from 0; fractions, strings and negative numbers fail.
  return Number.isSafeInteger(value) && Number(value) >= 0;
}
