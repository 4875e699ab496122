/*
 * Reads the stored show reports from SQLite, a page at a time: either the reports since a given
 * time with their totals, or the tracks of one report. Both readers count first, let `pageOf` turn
 * that count and the wanted page into one that exists, and then select its rows. Pages count from
 * zero, and the result names the page that was really read, which may not be the wanted one.
 */
import type { DatabaseSync } from 'node:sqlite';
import type { ShowReportDetails, ShowReportPage } from '../../bridges/show-reports.ts';

const REPORTS_A_PAGE = 25;
const TRACKS_A_PAGE = 50;

/** The reports that began since then, newest first. */
export function readReports(db: DatabaseSync, since: number, wanted: number, activeId: string | null): ShowReportPage {
  // The totals cover the whole period, not just the page. `?1` stands in both queries, so one
  // bound value limits both. Without reports the sum is null, which coalesce turns into 0.
  const totals = db
    .prepare(
      `SELECT count(*) AS shows, coalesce(sum(last_at - started_at), 0) AS duration,
          (SELECT count(*) FROM report_tracks JOIN reports ON reports.id = report_id WHERE started_at >= ?1) AS tracks
        FROM reports WHERE started_at >= ?1`,
    )
    .get(since);
  const shows = Number(totals?.shows);
  const { page, pageCount } = pageOf(wanted, shows, REPORTS_A_PAGE);
  // Each count is a query of its own, because joining the tables would multiply singers by tracks.
  // Ordering by `id` as well settles equal start times, so that no report appears on two pages or
  // on none.
  const rows = db
    .prepare(
      `SELECT id, started_at, last_at - started_at AS duration,
          (SELECT count(*) FROM report_tracks WHERE report_id = reports.id) AS tracks,
          (SELECT count(*) FROM report_singers WHERE report_id = reports.id) AS singers,
          (SELECT count(*) FROM report_engagement WHERE report_id = reports.id AND kind = 'photo') AS photos,
          (SELECT count(*) FROM report_engagement WHERE report_id = reports.id AND kind = 'applause') AS applause
        FROM reports WHERE started_at >= ? ORDER BY started_at DESC, id LIMIT ? OFFSET ?`,
    )
    .all(since, REPORTS_A_PAGE, page * REPORTS_A_PAGE);
  return {
    totals: { shows, durationMs: Number(totals?.duration), tracks: Number(totals?.tracks) },
    rows: rows.map((row) => ({
      id: String(row.id),
      startedAt: Number(row.started_at),
      durationMs: Number(row.duration),
      tracks: Number(row.tracks),
      singers: Number(row.singers),
      photos: Number(row.photos),
      applause: Number(row.applause),
      active: row.id === activeId,
    })),
    page,
    pageCount,
    active: activeId !== null,
  };
}

/** In the order in which they were sung. */
export function readReportedTracks(db: DatabaseSync, reportId: string, wanted: number): ShowReportDetails {
  const count = db.prepare('SELECT count(*) AS tracks FROM report_tracks WHERE report_id = ?').get(reportId);
  const { page, pageCount } = pageOf(wanted, Number(count?.tracks), TRACKS_A_PAGE);
  const rows = db
    .prepare(
      `SELECT generation, song_id, title, artist FROM report_tracks WHERE report_id = ?
        ORDER BY recorded_at, generation LIMIT ? OFFSET ?`,
    )
    .all(reportId, TRACKS_A_PAGE, page * TRACKS_A_PAGE);
  return {
    tracks: rows.map((row) => ({
      id: String(row.generation),
      songId: String(row.song_id),
      title: String(row.title),
      artist: String(row.artist),
    })),
    page,
    pageCount,
  };
}

/** The last page in place of one beyond it. */
function pageOf(wanted: number, count: number, size: number) {
  // With 51 rows at 25 a page there are 3 pages, 0 to 2, so a wanted page 7 becomes 2. Without
  // rows `pageCount` is 0, but the page is still 0 and not -1.
  const pageCount = Math.ceil(count / size);
  return { page: Math.min(wanted, Math.max(0, pageCount - 1)), pageCount };
}
