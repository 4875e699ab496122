import { isDeepStrictEqual } from 'node:util';
import { parentPort } from 'node:worker_threads';
import type { MediaReviewIssue } from '../../../bridges/library.ts';
import { filenameOf, readMediaLocations } from '../../store/media-rows.ts';
import { openShowFile } from '../../store/show-file.ts';
import { inspectMediaLocationNow } from './media-location.ts';

export interface ScanOrder {
  readonly database: string;
  /** Ids of versions; null: the same ones as last time. */
  readonly songs: readonly string[] | null;
}

/** Null: the same issues as last time, of which there were none before the first. */
export type ScanAnswer = readonly MediaReviewIssue[] | null;

let songs: readonly string[] = [];
let told: readonly MediaReviewIssue[] = [];

/** Looks at the files of many songs, one after the other. */
function scan(database: string): readonly MediaReviewIssue[] {
  const paths = pathsIn(database);
  const issues: MediaReviewIssue[] = [];
  for (const versionId of songs) {
    // A song without a file has no path.
    const path = paths.get(versionId) ?? '';
    const reason = inspectMediaLocationNow(path);
    if (reason !== null) issues.push({ versionId, filename: filenameOf(path), reason });
  }
  return issues;
}

function pathsIn(database: string): ReadonlyMap<string, string> {
  using db = openShowFile(database, { readOnly: true });
  return new Map(readMediaLocations(db).map(({ id, path }) => [id, path]));
}

parentPort?.on('message', (order: ScanOrder) => {
  songs = order.songs ?? songs;
  const issues = scan(order.database);
  const answer: ScanAnswer = isDeepStrictEqual(issues, told) ? null : issues;
  told = issues;
  parentPort?.postMessage(answer);
});
