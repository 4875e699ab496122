/*
 * Writes the part of the history that fits a filter to a new CSV file. `start` checks the filter
 * and picks the rows before it asks for a name, so the host sees no dialog for an export that
 * can't have a result. All work goes through one `ExportJobs`, which also keeps what a failed
 * cleanup left behind; until `retryCleanup` has dealt with that, `start` answers with it and
 * exports nothing.
 */
import type { HistoryExportFilter, HistoryExportResult, HistoryExportStatus } from '../../bridges/exports.ts';
import type { PerformanceHistoryEntry } from '../../domain/library/collections.ts';
import { historyView, MAX_HISTORY_QUERY } from '../../domain/library/history-view.ts';
import { hasExactKeys, isRecord } from '../../shared/record.ts';
import { ExportJobs, writeNewTextExport } from './export-jobs.ts';
import { historyCsv } from './history-csv.ts';

export interface HistoryExportPorts {
  /** Newest first. */
  history(): readonly PerformanceHistoryEntry[];
  /** The host's name for the new file; null: he gave up, or it is too late. */
  choose(): Promise<string | null>;
  reportFault(error: unknown): void;
}

/** What the host sees of the history, as a table for a spreadsheet program. */
export class HistoryExport {
  readonly #ports: HistoryExportPorts;
  readonly #jobs: ExportJobs<{ readonly status: 'saved'; readonly count: number }>;

  constructor(ports: HistoryExportPorts) {
    this.#ports = ports;
    this.#jobs = new ExportJobs(ports.reportFault);
  }

  start(filter: unknown): Promise<HistoryExportResult> {
    return this.#jobs.run(async (): Promise<HistoryExportResult> => {
      if (this.#jobs.leftover) return this.#jobs.leftover;
      if (!isFilter(filter)) return { status: 'invalid-filter' };
      const rows = historyView(this.#ports.history(), filter.query, filter.singerId);
      if (rows.length === 0) return { status: 'no-results' };
      const path = await this.#ports.choose();
      if (path === null) return { status: 'cancelled' };
      // `historyCsv` makes the text while it is written: 1200 rows come as the header and pieces
      // of 500, 500 and 200. File and `count` use the same `rows`, whatever is sung meanwhile.
      return this.#jobs.save(() => writeNewTextExport(path, historyCsv(rows)), { status: 'saved', count: rows.length });
    });
  }

  status(): HistoryExportStatus {
    const { leftover } = this.#jobs;
    return { cleanupNeeded: leftover !== null, published: leftover?.published ?? false };
  }

  retryCleanup(): Promise<HistoryExportResult> {
    return this.#jobs.retryCleanup();
  }

  shutdown(): Promise<boolean> {
    return this.#jobs.shutdown();
  }
}

/**
 * The filter arrives as `unknown`, so its shape is checked before use. Both keys must be there and
 * no others; empty strings pass.
 */
function isFilter(value: unknown): value is HistoryExportFilter {
  if (!isRecord(value) || !hasExactKeys(value, ['query', 'singerId'])) return false;
  const { query, singerId } = value;
  return (
    typeof query === 'string' &&
    query.length <= MAX_HISTORY_QUERY &&
    typeof singerId === 'string' &&
    singerId.length <= 500
  );
}
