import { isDeepStrictEqual } from 'node:util';
import type { MediaReviewIssue } from '../../../bridges/library.ts';
import { answerOrders } from '../../../machine/ready-thread.ts';
import { filenameOf, readMediaLocations } from '../../store/media-rows.ts';
import { openShowFile } from '../../store/show-file.ts';
import { inspectMediaLocationNow } from './media-location.ts';

export interface ScanOrder {
  readonly database: string;
  /** Ids of versions. */
  readonly songs: readonly string[];
}

/** Null: the same issues as this thread has told last. */
export type ScanAnswer = readonly MediaReviewIssue[] | null;

let told: ScanAnswer = null;

/** Looks at the files of many songs, one after the other. */
function scan({ database, songs }: ScanOrder): readonly MediaReviewIssue[] {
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

answerOrders((order: ScanOrder): ScanAnswer => {
  const issues = scan(order);
  if (isDeepStrictEqual(issues, told)) return null;
  told = issues;
  return issues;
});
