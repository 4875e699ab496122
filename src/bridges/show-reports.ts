import { request } from './members.ts';

/** All reports, or those of the last days. */
export type ShowReportPeriod = 'all' | '90' | '30';

/** One show: from its first song that was really played to its last. Times are in milliseconds. */
export interface ShowReport {
  readonly id: string;
  readonly startedAt: number;
  readonly durationMs: number;
  readonly tracks: number;
  readonly singers: number;
  readonly photos: number;
  readonly applause: number;
  /** The next song belongs to it. */
  readonly active: boolean;
}

export interface ShowReportPage {
  /** Of the whole period. */
  readonly totals: { readonly shows: number; readonly durationMs: number; readonly tracks: number };
  /** Newest first. */
  readonly rows: readonly ShowReport[];
  /** From 0: the last page when the page that was asked for lies beyond it. */
  readonly page: number;
  readonly pageCount: number;
  /** Some report is active, on whichever page. */
  readonly active: boolean;
}

export interface ReportedTrack {
  readonly id: string;
  /** The number or id by which its source knows the song. */
  readonly songId: string;
  readonly title: string;
  readonly artist: string;
}

export interface ShowReportDetails {
  readonly tracks: readonly ReportedTrack[];
  readonly page: number;
  readonly pageCount: number;
}

export const showReports = {
  showReports: {
    page: request<readonly [period: ShowReportPeriod, page: number], ShowReportPage>('host:show-report-page'),
    tracks: request<readonly [reportId: string, page: number], ShowReportDetails>('host:show-report-tracks'),
    /** Ends the current report; refused while a song is on. */
    finish: request<readonly [], void>('host:finish-show-report'),
  },
};
