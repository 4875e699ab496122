/*
 * Lets the host look through completed and skipped performances and write the matching ones to a
 * CSV file. The search text, the chosen singer and the state of an export are kept in the page
 * that comes in as a prop, not in the components: input goes out through change and comes back
 * with the next page. The filtered list feeds both the rows and the count that the export button
 * depends on. When the tab opens, the bridge is asked once whether an export still has something
 * to clean up.
 */
import { useEffect, useMemo } from 'react';
import type { HistoryExportResult } from '../../../../src/bridges/exports.ts';
import { historyView, MAX_HISTORY_QUERY } from '../../../../src/domain/library/history-view.ts';
import { dateTimeText } from '../../components/date-time-text.ts';
import { SelectField, TextField } from '../../components/field.tsx';
import { keepFocus } from '../../components/keep-focus.ts';
import { EmptyNote } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import styles from './collections-view.module.css';
import { Entry, EntryList } from './entry-list.tsx';
import { historyOutcome, NO_HISTORY_MATCHES } from './history-texts.ts';
import type { TabProps } from './page-state.ts';

/**
 * One array shared by all renders without a show, so the fallback keeps its identity.
 */
const NOBODY: readonly never[] = [];

export function HistoryTab({ page, change }: TabProps) {
  const history = useHostState(({ collections }) => collections.history);
  const singers = useHostState(({ show }) => show?.singers) ?? NOBODY;
  const { historySearch: query, historySingerId: singerId } = page;
  // Filtered anew only when the history, the text or the singer changes; the tab is also drawn
  // again for an export message, which leaves all three alone. An empty singer id is the "All
  // singers" option.
  const found = useMemo(() => historyView(history, query, singerId), [history, query, singerId]);
  return (
    <div className={styles.tab}>
      <p className={styles.note}>
        Shows completed and skipped performances recorded since history became available; earlier performances are not
        included.
      </p>
      <div className={styles.find}>
        <TextField
          type="search"
          label="Search history"
          placeholder="Singer, artist or title"
          maxLength={MAX_HISTORY_QUERY}
          value={query}
          onChange={(event) => change({ historySearch: event.target.value })}
        />
        <SelectField
          label="Filter by singer"
          value={singerId}
          onChange={(event) => change({ historySingerId: event.target.value })}
        >
          <option value="">All singers</option>
          {singers.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </SelectField>
      </div>
      <HistoryExport page={page} change={change} matches={found.length} />
      {found.length === 0 ? (
        <EmptyNote>{history.length === 0 ? 'No completed or skipped performances yet.' : NO_HISTORY_MATCHES}</EmptyNote>
      ) : (
        // What is looked for anew is read from its top.
        <div key={`${singerId} ${query}`} className={styles.list}>
          <EntryList items={found} idOf={({ generationId }) => generationId}>
            {({ title, singer, artist, outcome, at }) => (
              <Entry
                title={title}
                names={[singer || 'Unassigned', ...(artist ? [artist] : [])]}
                facts={[outcome, dateTimeText(at)]}
              />
            )}
          </EntryList>
        </div>
      )}
    </div>
  );
}

/** What is found, to a file. */
function HistoryExport({ page, change, matches }: TabProps & { readonly matches: number }) {
  const { bridge } = useHost();
  const busy = useHostState(isBusy);
  const { historyExporting: exporting, historyCleanupNeeded: cleanupNeeded } = page;
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once, as the tab is opened.
  useEffect(() => {
    // Turned off by the cleanup below, so an answer that arrives after the tab was closed changes
    // nothing on the page.
    let isOpen = true;
    bridge.historyExportStatus().then(
      (status) => {
        // Any other status is passed over, so the message already on the page stays as it is.
        if (isOpen && status.cleanupNeeded) {
          change(historyOutcome({ status: 'cleanup-needed', published: status.published }));
        }
      },
      () => isOpen && change({ historyMessage: 'Could not check the history export status.' }),
    );
    return () => {
      isOpen = false;
    };
  }, []);

  // Shared by export and retry, one at a time. The old message is cleared before the question is
  // asked. A rejected promise becomes an outcome with only a message: historyCleanupNeeded isn't
  // among its keys, so after a failed retry the retry button is still there.
  const run = async (ask: () => Promise<HistoryExportResult>, failure: string) => {
    if (exporting) return;
    change({ historyExporting: true, historyMessage: '' });
    const outcome = await ask().then(historyOutcome, () => ({ historyMessage: failure }));
    // The flag and the outcome go in one change, so the buttons come back together with the
    // message that explains them.
    change({ historyExporting: false, ...outcome });
  };
  const save = () => {
    // The filter is sent, not the rows found here, and it is the one on the page at the moment of
    // the click.
    const filter = { query: page.historySearch, singerId: page.historySingerId };
    void run(() => bridge.exportHistory(filter), 'Could not export history. Please try again.');
  };
  // Unlike a new export, this isn't held back while the host is busy, only while another export or
  // retry runs.
  const retry = () => {
    const failure = 'Could not complete history export cleanup. Please try again.';
    void run(() => bridge.retryHistoryExportCleanup(), failure);
  };
  return (
    <div ref={keepFocus} className={styles.export}>
      <p>
        Export the matching saved history to a new CSV file. Formula-like text is prefixed with an apostrophe to reduce
        spreadsheet risk; saving or reopening it may remove that protection.
      </p>
      <div>
        <SteadyButton disabled={busy || exporting || cleanupNeeded || matches === 0} onClick={save}>
          Export matching history…
        </SteadyButton>
        {cleanupNeeded && (
          <SteadyButton disabled={exporting} onClick={retry}>
            Retry export cleanup
          </SteadyButton>
        )}
      </div>
      <p role="status">{page.historyMessage}</p>
    </div>
  );
}
