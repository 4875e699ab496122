/*
 * Keeps performed songs in a SQLite file, grouped into reports. Positions come in one by one, and
 * each is compared with the one before; a pair that shows movement writes the song into the active
 * report or begins another. After that the report's end moves on at most every five seconds, while
 * progress in between stands in memory until the observation is reset, which finishing and closing
 * do as well. A report is active while it isn't ended and its last moment is less than 90 minutes
 * old.
 */
import { randomUUID } from 'node:crypto';
import { chmodSync, lstatSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import type { ShowReportDetails, ShowReportPage } from '../../bridges/show-reports.ts';
import { karaFunCatalogNumber } from '../../domain/library/search-text.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { createOwnerOnly } from '../../machine/create-owner-only.ts';
import { Refusal } from '../../shared/refusal.ts';
import { SAFE_FROM_POWER_CUTS } from '../store/show-file.ts';
import { readReportedTracks, readReports } from './read-show-reports.ts';

/** After such a pause the next song begins another report. */
const IDLE_LIMIT_MS = 90 * 60_000;
/**
 * Saves a write for every position: a song written at 1,000 isn't written again before 6,000,
 * unless the observation is reset.
 */
const CHECKPOINT_INTERVAL_MS = 5_000;

/**
 * Runs at each opening, so every statement must bear that its table or index is there already. The
 * primary keys do the counting once: one row for a generation, one for a singer in a report, one
 * for an event of a kind.
 */
const SCHEMA = `
  CREATE TABLE IF NOT EXISTS reports (
    id TEXT PRIMARY KEY, show_id TEXT NOT NULL, started_at INTEGER NOT NULL, last_at INTEGER NOT NULL,
    ended INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX IF NOT EXISTS reports_started ON reports (started_at DESC, id);
  CREATE INDEX IF NOT EXISTS reports_active ON reports (last_at DESC) WHERE ended = 0;
  CREATE TABLE IF NOT EXISTS report_tracks (
    generation TEXT PRIMARY KEY, report_id TEXT NOT NULL REFERENCES reports (id), recorded_at INTEGER NOT NULL,
    song_id TEXT NOT NULL, title TEXT NOT NULL, artist TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS report_tracks_order ON report_tracks (report_id, recorded_at, generation);
  CREATE TABLE IF NOT EXISTS report_singers (
    report_id TEXT NOT NULL REFERENCES reports (id), singer_id TEXT NOT NULL, PRIMARY KEY (report_id, singer_id)
  );
  CREATE TABLE IF NOT EXISTS report_engagement (
    event_id TEXT NOT NULL, kind TEXT NOT NULL CHECK (kind IN ('photo', 'applause')),
    report_id TEXT NOT NULL REFERENCES reports (id), PRIMARY KEY (event_id, kind)
  );
  CREATE INDEX IF NOT EXISTS report_engagement_counts ON report_engagement (report_id, kind);
`;

/** The performance that the player tells of. */
export interface ReportTrack {
  /**
   * Tells one performance from another, also of the same song: it is the key under which the track
   * is stored.
   */
  readonly generation: string;
  readonly version: LibraryVersion;
  readonly singerIds: readonly (string | null)[];
}

/** Where the player was at some time: seconds in the song, milliseconds of the clock. */
interface Observation {
  readonly generation: string;
  readonly position: number;
  readonly at: number;
}

/**
 * What was really performed, show by show. A song counts once two reports of the player in a row show that it moves
 * forward. Times are in milliseconds.
 */
export class ShowReportDatabase {
  readonly #db: DatabaseSync;
  #observation: Observation | null = null;
  /** The last song that was written, and how far it is known to have played since. */
  #tracked: { readonly generation: string; readonly writtenAt: number; progressAt: number } | null = null;

  constructor(path: string) {
    // Comes before SQLite opens the path, so a link or folder is refused before anything is
    // written through it.
    makePrivate(path);
    const db = new DatabaseSync(path);
    try {
      db.exec(
        `PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; ${SAFE_FROM_POWER_CUTS}; PRAGMA foreign_keys = ON`,
      );
      db.exec(SCHEMA);
    } catch (error) {
      // The constructor throws, so no caller gets an object on which to close the connection.
      db.close();
      throw error;
    }
    this.#db = db;
  }

  observe(showId: string, track: ReportTrack, position: number, now: number): void {
    const { generation } = track;
    const prior = this.#observation;
    // Replaced even if the pair proves nothing: after a jump, the next position is measured from
    // where the song landed.
    this.#observation = { generation, position, at: now };
    if (prior === null || !hasPlayed(prior, this.#observation)) return;
    if (this.#tracked?.generation === generation && now - this.#tracked.writtenAt < CHECKPOINT_INTERVAL_MS) {
      this.#tracked.progressAt = now;
      return;
    }
    // The song began no later than the first position of the pair, so that time becomes its start.
    this.#transaction(() => this.#keep(showId, track, prior.at, now));
    // Set only after the commit: if the write throws, the next moving pair tries again.
    this.#tracked = { generation, writtenAt: now, progressAt: now };
  }

  /** The song pauses, stops or is sought in: what comes next proves nothing about what was before. */
  resetObservation(): void {
    const tracked = this.#tracked;
    // Both are cleared before the database is touched, so an error below can't leave old progress
    // behind.
    this.#observation = null;
    this.#tracked = null;
    // Nothing has moved since the last write, so the stored end is right already.
    if (tracked === null || tracked.progressAt <= tracked.writtenAt) return;
    const { generation, progressAt } = tracked;
    const active = this.#active(progressAt);
    // A report that has ended, or given way to another, isn't prolonged by a song that began in
    // it.
    if (active !== null && this.#reportOf(generation) === active.id) this.#touch(active.id, progressAt);
  }

  /** A guest's applause or photo; one that is told again counts once. */
  engagement(showId: string, kind: 'applause' | 'photo', eventId: string, at: number): void {
    const active = this.#active(at);
    // Without an active report this compares undefined with the show, and the event is dropped.
    if (active?.showId !== showId) return;
    this.#db
      .prepare('INSERT OR IGNORE INTO report_engagement (event_id, kind, report_id) VALUES (?, ?, ?)')
      .run(eventId, kind, active.id);
  }

  finish(now: number): void {
    // Has to come first: once the report is ended, it is no longer active and the last seconds of
    // progress would be lost.
    this.resetObservation();
    const active = this.#active(now);
    if (active !== null) this.#db.prepare('UPDATE reports SET ended = 1 WHERE id = ?').run(active.id);
  }

  /** Of all days or the last ones. */
  page(days: number | null, page: number, now: number): ShowReportPage {
    const since = days === null ? 0 : now - days * 86_400_000;
    return readReports(this.#db, since, page, this.#active(now)?.id ?? null);
  }

  details(reportId: string, page: number): ShowReportDetails {
    return readReportedTracks(this.#db, reportId, page);
  }

  close(): void {
    try {
      // Writes the progress that is still in memory while the connection is open; the connection
      // closes even if that fails.
      this.resetObservation();
    } finally {
      this.#db.close();
    }
  }

  #keep(showId: string, { generation, version, singerIds }: ReportTrack, startedAt: number, now: number): void {
    const active = this.#active(now);
    const knownReport = this.#reportOf(generation);
    // A second insert would break the primary key. A song played on after its report was ended
    // stays in that report and begins no other.
    if (knownReport !== null) {
      if (knownReport === active?.id) this.#touch(knownReport, now);
      return;
    }
    // A report of another show isn't continued, even if it is only a minute old.
    const reportId = active?.showId === showId ? active.id : this.#begin(showId, startedAt, now);
    this.#db
      .prepare(
        `INSERT INTO report_tracks (generation, report_id, recorded_at, song_id, title, artist)
          VALUES (?, ?, ?, ?, ?, ?)`,
      )
      .run(generation, reportId, startedAt, trackIdentifier(version), version.title, version.artist);
    const addSinger = this.#db.prepare('INSERT OR IGNORE INTO report_singers (report_id, singer_id) VALUES (?, ?)');
    // A place without a singer is null and skipped; a singer who comes back in the same report is
    // counted once.
    for (const singerId of singerIds) if (singerId !== null) addSinger.run(reportId, singerId);
    this.#touch(reportId, now);
  }

  #begin(showId: string, startedAt: number, now: number): string {
    const id = randomUUID();
    // Leaves one open report at the most. This runs within the transaction of `#keep`, so a failed
    // insert opens the old one again.
    this.#db.exec('UPDATE reports SET ended = 1 WHERE ended = 0');
    this.#db
      .prepare('INSERT INTO reports (id, show_id, started_at, last_at) VALUES (?, ?, ?, ?)')
      .run(id, showId, startedAt, now);
    return id;
  }

  /** The report to which the next song belongs, if it is one of the same show. */
  #active(now: number): { readonly id: string; readonly showId: string } | null {
    const row = this.#db
      .prepare('SELECT id, show_id FROM reports WHERE ended = 0 AND last_at > ? ORDER BY last_at DESC LIMIT 1')
      .get(now - IDLE_LIMIT_MS);
    return row ? { id: String(row.id), showId: String(row.show_id) } : null;
  }

  #reportOf(generation: string): string | null {
    const row = this.#db.prepare('SELECT report_id FROM report_tracks WHERE generation = ?').get(generation);
    return row ? String(row.report_id) : null;
  }

  #touch(id: string, at: number): void {
    // The end never moves back, even if the clock does.
    this.#db.prepare('UPDATE reports SET last_at = max(last_at, ?) WHERE id = ?').run(at, id);
  }

  #transaction(write: () => void): void {
    this.#db.exec('BEGIN IMMEDIATE');
    try {
      write();
      this.#db.exec('COMMIT');
    } catch (error) {
      // SQLite rolls back by itself after some errors, such as a full disk. Another ROLLBACK would
      // then throw and hide the first error.
      if (this.#db.isTransaction) this.#db.exec('ROLLBACK');
      throw error;
    }
  }
}

/** A song that is slowed down or speeded up plays, too; one that jumps doesn't. */
function hasPlayed(prior: Observation, next: Observation): boolean {
  // After 1,000 ms a song may have moved up to 2.4 seconds: twice the speed, and 0.4 for imprecise
  // positions. With a gap of more than ten seconds nothing is proved.
  const elapsed = next.at - prior.at;
  const moved = next.position - prior.position;
  return (
    prior.generation === next.generation &&
    elapsed >= 0 &&
    elapsed <= 10_000 &&
    moved > 0 &&
    moved <= (elapsed / 1000) * 2 + 0.4
  );
}

/** The number or id by which the song's source knows it. */
function trackIdentifier({ id, source }: LibraryVersion): string {
  // Prefixes keep the ids of different sources apart; a song without a source goes by its own id.
  if (source === undefined) return id;
  if (source.provider !== 'karafun') return `${source.provider}:${source.videoId}`;
  return karaFunCatalogNumber(source) ?? `karafun-community:${source.songId}`;
}

function makePrivate(path: string): void {
  createOwnerOnly(path);
  // `lstat` looks at the link itself, so a link to a proper database is refused, too.
  if (!lstatSync(path).isFile()) throw new Refusal('Expected a local show report database file.');
  chmodSync(path, 0o600);
}
