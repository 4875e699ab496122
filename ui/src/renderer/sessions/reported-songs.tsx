/*
 * Lists the songs of one report, page by page. The page number is kept here, the question to the
 * bridge is built from it, and useAnswer turns that into the answer and a failure flag. The list
 * is drawn from the current answer, the pager from the last one, so the pager needn't vanish while
 * the current answer is missing.
 */
import { useCallback, useState } from 'react';
import { Pager } from '../../components/pager.tsx';
import { EmptyNote } from '../../components/signs.tsx';
import { useHost } from '../host/host.ts';
import styles from './show-reports.module.css';
import { useAnswer } from './use-answer.ts';

export interface ReportedSongsProps {
  readonly reportId: string;
  /**
   * A counter from the parent; a raised number stands for a press on refresh or an ended report.
   */
  readonly refreshes: number;
}

/** What was sung in one show. */
export function ReportedSongs({ reportId, refreshes }: ReportedSongsProps) {
  const { bridge } = useHost();
  // Counts from 0, so the pager text adds 1: page 0 of 3 reads '1 of 3'. The parent draws this
  // component just for the open row, so a reopened one starts at the first page.
  const [page, setPage] = useState(0);
  // Memoized so that the function changes with the report or the page, but not on a mere render.
  const ask = useCallback(() => bridge.showReports.tracks(reportId, page), [bridge, reportId, page]);
  const { current, last, failed } = useAnswer(ask, refreshes);
  return (
    <>
      {failed && <EmptyNote tone="failed">Could not read the songs. Try refreshing.</EmptyNote>}
      {!failed && !current && <EmptyNote tone="loading">Loading songs…</EmptyNote>}
      {current && (
        <ul className={styles.songs} aria-label="Songs played">
          {current.tracks.map(({ id, songId, title, artist }) => (
            <li key={id}>
              <bdi>{title}</bdi>
              {artist && (
                <>
                  {' · '}
                  <bdi>{artist}</bdi>
                </>
              )}
              {' · '}
              <code>{songId}</code>
            </li>
          ))}
        </ul>
      )}
      {last && (
        <Pager label="Songs" page={last.page} pageCount={last.pageCount} onChange={setPage}>
          {`${last.page + 1} of ${last.pageCount}`}
        </Pager>
      )}
    </>
  );
}
