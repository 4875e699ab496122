/*
 * Lists the outcome of each file of one import in a collapsible section, page by page. Opening it,
 * turning a page or a new processed count requests the rows at the current offset, and the reply
 * is drawn by ResultPage. The pager only sets another offset, which starts the next request. This
 * state belongs to the component, so two of them on screen turn independently.
 */
import { useEffect, useState } from 'react';
import type { ImportResultPage } from '../../../../../src/bridges/library.ts';
import { Problem } from '../../../components/signs.tsx';
import { Summary } from '../../../components/summary.tsx';
import { useHost } from '../../host/host.ts';
import { IMPORT_RESULTS_PAGE_SIZE, importOutcomeLabel } from '../import-texts.ts';
import styles from './import-progress.module.css';
import { Pager } from './pager.tsx';

export interface ImportResultsProps {
  /** Never another one: another import needs another component. */
  readonly jobId: string;
  /** Another number: the page may hold other rows. */
  readonly processed: number;
}

/** What became of each file, page by page; read while it is open. */
export function ImportResults({ jobId, processed }: ImportResultsProps) {
  const { bridge } = useHost();
  const [open, setOpen] = useState(false);
  const [offset, setOffset] = useState(0);
  // Null until the first reply, then the last page read, or 'failed' until a later request
  // succeeds.
  const [page, setPage] = useState<ImportResultPage | 'failed' | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: with each further result the page is read again.
  useEffect(() => {
    // While it is closed, a growing count causes no requests.
    if (!open) return;
    // Belongs to this run of the effect: the cleanup clears it, so a slow reply to an earlier
    // request cannot replace a newer page.
    let current = true;
    bridge.imports.results(jobId, offset, IMPORT_RESULTS_PAGE_SIZE).then(
      (read) => current && setPage(read),
      () => current && setPage('failed'),
    );
    return () => {
      current = false;
    };
  }, [bridge, jobId, open, offset, processed]);

  // Rows are shown only if they belong to the offset asked for. Turning from 0 to 25 shows the
  // loading text, while reading the same page again keeps its rows until the reply.
  return (
    <details className={styles.results} onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
      <Summary>{`File results (${processed})`}</Summary>
      <p>Results remain available until the next import or until the app closes.</p>
      {page === 'failed' ? (
        <Problem>Import results could not be loaded.</Problem>
      ) : page?.offset === offset ? (
        <ResultPage page={page} onTurn={setOffset} />
      ) : (
        <p>Loading results…</p>
      )}
    </details>
  );
}

interface ResultPageProps {
  readonly page: ImportResultPage;
  readonly onTurn: (offset: number) => void;
}

function ResultPage({ page: { items, offset, nextOffset, total }, onTurn }: ResultPageProps) {
  // Offsets count from 0, the text from 1: one row at offset 25 of 26 reads "Showing 26–26 of 26".
  // Going back stops at 0; going on uses the offset from the reply, where null means there is no
  // further page.
  return (
    <>
      {items.length === 0 && <p>No file results on this page.</p>}
      <ul key={offset}>
        {items.map((row, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: results never move, and two files may have the same name.
          <li key={index}>
            <strong dir="auto">{row.name}</strong>
            <span className={row.outcome === 'failed' ? styles.error : undefined}>
              {importOutcomeLabel(row)}
              {row.message && ` — ${row.message}`}
            </span>
          </li>
        ))}
      </ul>
      {total > 0 && (
        <Pager
          text={`Showing ${offset + 1}–${offset + items.length} of ${total}`}
          onPrevious={offset > 0 ? () => onTurn(Math.max(0, offset - IMPORT_RESULTS_PAGE_SIZE)) : null}
          onNext={nextOffset === null ? null : () => onTurn(nextOffset)}
        />
      )}
    </>
  );
}
