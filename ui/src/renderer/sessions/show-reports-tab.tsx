/*
 * Shows recorded shows by period and page, with totals and the songs of one opened show. Period,
 * page, open row and a refresh counter are kept in ShowReportsTab; the first two shape the
 * question to the bridge, and the counter goes along to useAnswer here and in the opened row. Rows
 * and totals come from the current answer, the pager and the end button from the last one. Opening
 * a row measures its button before the change and scrolls by the difference after it.
 */
import { type MouseEvent, useCallback, useLayoutEffect, useRef, useState } from 'react';
import type { ShowReport, ShowReportPage, ShowReportPeriod } from '../../../../src/bridges/show-reports.ts';
import { classNames } from '../../components/class-names.ts';
import { dateTimeText } from '../../components/date-time-text.ts';
import { Pick } from '../../components/field.tsx';
import { keepFocus } from '../../components/keep-focus.ts';
import { Pager } from '../../components/pager.tsx';
import { closeGaps, scrollBy } from '../../components/scroll-gaps.ts';
import { EmptyNote, Problem } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { Entry, EntryButton } from '../collections/entry-list.tsx';
import { useHost } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { ReportedSongs } from './reported-songs.tsx';
import styles from './show-reports.module.css';
import { useAnswer } from './use-answer.ts';

/**
 * Feeds the options of the picker and also checks the value that comes back from it.
 */
const PERIODS: readonly (readonly [ShowReportPeriod, string])[] = [
  ['all', 'All time'],
  ['90', 'Last 90 days'],
  ['30', 'Last 30 days'],
];

const number = new Intl.NumberFormat(undefined, { maximumFractionDigits: 1 });
/**
 * Milliseconds to minutes with at most one decimal: 90,000 gives 1.5 and 120,000 gives 2, with the
 * separators of the host's locale.
 */
const minutes = (milliseconds: number): string => number.format(milliseconds / 60_000);

/** What was really performed, show by show. */
export function ShowReportsTab() {
  const { bridge } = useHost();
  const [period, setPeriod] = useState<ShowReportPeriod>('all');
  const [page, setPage] = useState(0);
  // The number itself means nothing; that it has changed is what counts.
  const [refreshes, setRefreshes] = useState(0);
  // Holds one id at most, so opening a row closes the one before. Empty means that none is open.
  const [openId, setOpenId] = useState('');
  // Changes its identity with the period or the page, and stays the same when just the open row
  // changes.
  const ask = useCallback(() => bridge.showReports.page(period, page), [bridge, period, page]);
  const { current, last, failed } = useAnswer(ask, refreshes);
  // The open row belongs to the page that is left, so it is closed along with the turn.
  const turnTo = (next: number) => {
    setPage(next);
    setOpenId('');
  };
  // The updater form counts from the latest value, so two quick presses add two.
  const refresh = () => setRefreshes((count) => count + 1);
  return (
    <section className={styles.reports} aria-label="Show reports">
      <h3>Show Reports</h3>
      <p className={styles.note}>
        Saved on this computer from the first track played. A report closes after 90 minutes without playback or when
        you end it below.
      </p>
      <div ref={keepFocus} className={styles.tools}>
        <Pick
          label="Show dates"
          value={period}
          onChange={({ target }) => {
            // The select gives a plain string. Looking it up in the table yields a proper period,
            // and anything unlisted falls back to 'all'.
            setPeriod(PERIODS.find(([value]) => value === target.value)?.[0] ?? 'all');
            // Another period may have fewer pages, so a kept page number could lie past its end.
            turnTo(0);
          }}
        >
          {PERIODS.map(([value, label]) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </Pick>
        <SteadyButton onClick={refresh}>Refresh</SteadyButton>
        <EndReport isOffered={last?.active ?? false} onEnded={refresh} />
      </div>
      {failed && <EmptyNote tone="failed">Could not read the show reports. Try refreshing.</EmptyNote>}
      {!failed && !current && <EmptyNote tone="loading">Loading show reports…</EmptyNote>}
      {current && <Totals {...current.totals} />}
      {current?.rows.length === 0 && <EmptyNote>No shows recorded in this period.</EmptyNote>}
      {current && <Reports reports={current.rows} openId={openId} refreshes={refreshes} onOpen={setOpenId} />}
      {last && (
        <Pager label="Shows" page={last.page} pageCount={last.pageCount} onChange={turnTo}>
          {`${last.page + 1} of ${last.pageCount}`}
        </Pager>
      )}
    </section>
  );
}

/**
 * The button goes when no report is active, but the problem line is drawn regardless, so a failure
 * can still be read.
 */
function EndReport({ isOffered, onEnded }: { readonly isOffered: boolean; readonly onEnded: () => void }) {
  const { bridge } = useHost();
  const { busy, message, run } = useAction();
  const finish = () =>
    run(
      () => bridge.showReports.finish().then(onEnded),
      '',
      'Could not end the show report. Stop the current track and try again.',
    );
  return (
    <>
      {isOffered && (
        <SteadyButton disabled={busy} onClick={finish}>
          End Current Report
        </SteadyButton>
      )}
      <Problem>{message}</Problem>
    </>
  );
}

/**
 * Takes the totals that came with the page's answer; they aren't summed up from the rows shown.
 */
function Totals({ shows, durationMs, tracks }: ShowReportPage['totals']) {
  return (
    <p className={styles.totals}>
      <strong>{number.format(shows)}</strong> total shows · <strong>{minutes(durationMs)}</strong> total minutes ·{' '}
      <strong>{number.format(tracks)}</strong> total tracks
    </p>
  );
}

interface ReportsProps {
  readonly reports: readonly ShowReport[];
  /** The one whose songs are shown; empty: none. */
  readonly openId: string;
  readonly refreshes: number;
  readonly onOpen: (id: string) => void;
}

function Reports({ reports, openId, refreshes, onOpen }: ReportsProps) {
  const list = useRef<HTMLUListElement>(null);
  // What the last press left for the layout effect: the button, its distance from the top of the
  // window, and how it was pressed. A ref, as storing it needs no render.
  const pressed = useRef<{ readonly button: Element; readonly top: number; readonly byPointer: boolean } | null>(null);
  // The row stays under the pointer, also when an open one above it closes.
  useLayoutEffect(() => {
    const { current: press } = pressed;
    // Cleared at once, because the effect follows each render: songs that arrive later must not
    // scroll the list a second time.
    pressed.current = null;
    if (press && list.current) {
      // If the button stood at 400 and a closing row above took away 150, it now stands at 250,
      // and scrollBy gets -150. As a layout effect this runs before the browser paints, so the
      // jump isn't seen.
      scrollBy(list.current, press.button.getBoundingClientRect().top - press.top, press.byPointer);
    }
  });
  const open = ({ currentTarget: button, detail }: MouseEvent, id: string) => {
    // Must be measured before onOpen, while the old layout still stands. A click made with the
    // keyboard has a detail of 0, one made with a pointer counts from 1.
    pressed.current = { button, top: button.getBoundingClientRect().top, byPointer: detail > 0 };
    onOpen(id);
  };
  return (
    <div className={styles.list}>
      <ul ref={list} onPointerLeave={({ currentTarget }) => closeGaps(currentTarget)}>
        {reports.map(({ id, startedAt, durationMs, tracks, singers, photos, applause, active }) => {
          // Decides the label, the songs below, and what a press sends: an open row passes '' and
          // so closes itself.
          const isOpen = id === openId;
          // Also goes into the button's label, so that equal buttons in different rows can be told
          // apart by a screen reader.
          const time = dateTimeText(startedAt);
          const facts = [
            `${minutes(durationMs)} min`,
            `${tracks} tracks`,
            `${singers} singers`,
            `${photos} photos`,
            `${applause} applause`,
          ];
          return (
            <li key={id} className={classNames(isOpen && styles.opened)}>
              <Entry
                className={styles.report}
                title={time}
                remark={active ? 'Current report' : ''}
                names={[]}
                facts={facts}
              >
                <EntryButton
                  aria-label={`Song IDs for ${time}`}
                  aria-expanded={isOpen}
                  onClick={(event) => open(event, isOpen ? '' : id)}
                >
                  {isOpen ? 'Hide Songs' : 'View Songs'}
                </EntryButton>
              </Entry>
              {isOpen && <ReportedSongs reportId={id} refreshes={refreshes} />}
            </li>
          );
        })}
      </ul>
    </div>
  );
}
