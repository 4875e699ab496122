import { join } from 'node:path';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { Running } from '../running.ts';
import { activeRequest } from '../show/song-media.ts';
import type { UnderWay } from '../under-way.ts';
import { ShowReportDatabase } from './show-report-database.ts';

/** What was sung at each show, for the host's reports. Nothing here fails: the show goes on without them. */
export interface ShowReports {
  open(): void;
  /** Null: not open, or it could not be opened. */
  readonly database: ShowReportDatabase | null;
  /** The player tells where it is in the song that is on. */
  observe(position: number): void;
  /** The song doesn't simply go on: it was paused, stopped or sought in. */
  resetObservation(): void;
  /** A guest's photo or applause; `eventId` tells it from the others. */
  engagement(kind: 'applause' | 'photo', eventId: string): void;
  /** Ends the current report. */
  finish(): void;
  shutdown(): void;
}

export function createShowReports(running: Running, underWay: UnderWay): ShowReports {
  let database: ShowReportDatabase | null = null;
  let hasFailed = false;
  const write = (change: (reports: ShowReportDatabase) => void) => {
    if (database === null) return;
    try {
      change(database);
    } catch (error) {
      if (hasFailed) return;
      hasFailed = true;
      running.reportFault(error);
      running.diagnostics.record('show-reports-write-failed');
    }
  };

  return {
    open() {
      try {
        database = new ShowReportDatabase(join(running.profileFolder, 'show-reports.sqlite'));
      } catch (error) {
        running.reportFault(error);
        running.diagnostics.record('show-reports-open-failed');
      }
    },
    get database() {
      return database;
    },
    observe(position) {
      const { state } = running;
      const request = activeRequest(state);
      const version = request && byId.find(state.versions, request.versionId);
      if (!version || state.playback?.status !== 'playing' || underWay.has('restart')) return;
      const singerIds = [request.singerId, request.coSingerId ?? null];
      const track = { generation: state.playback.generationId, version, singerIds };
      write((reports) => reports.observe(state.showId, track, position, Date.now()));
    },
    resetObservation: () => write((reports) => reports.resetObservation()),
    engagement: (kind, eventId) =>
      write((reports) => reports.engagement(running.state.showId, kind, eventId, Date.now())),
    finish: () => write((reports) => reports.finish(Date.now())),
    shutdown() {
      write((reports) => reports.close());
      database = null;
    },
  };
}
