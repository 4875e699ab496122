/*
 * Follows the import of a lyrics and audio pair by asking the bridge for its status while mounted,
 * and draws the answer. An active import shows its name, its phase and a cancel button; an ended
 * one leaves its message. Cancelling only sends a request, and the next answers show whether it
 * took effect.
 */
import { useEffect, useState } from 'react';
import type { LyricPairImportProgress } from '../../../../../src/bridges/lyric-pairs.ts';
import { Problem } from '../../../components/signs.tsx';
import { SteadyButton } from '../../../components/steady-button.tsx';
import { useHost } from '../../host/host.ts';
import styles from './karaoke-pair-import.module.css';

const POLL_MS = 500;
const ACTIVE_PHASES: readonly LyricPairImportProgress['phase'][] = ['preparing', 'converting', 'importing'];

/** The pair of lyrics and audio that becomes a song, or how the last one ended. */
export function KaraokePairImport() {
  const { cdg } = useHost().bridge;
  // Passed on as it is: an arrow function made here would be new on each render and would start
  // the polling afresh.
  const { status, unreadable } = usePairImport(cdg.status);
  /** The import that goes on although the host wanted to end it. */
  const [notCancelled, setNotCancelled] = useState('');

  const active = status !== null && ACTIVE_PHASES.includes(status.phase);
  // A failed cancellation counts only while the same import is running, so it disappears by itself
  // when that ends or another begins.
  const problems = [
    !active && status?.phase === 'failed' ? status.message : '',
    active && notCancelled === status.id ? 'Could not cancel the karaoke pair import.' : '',
    unreadable ? 'Could not read karaoke pair import status.' : '',
  ].filter(Boolean);
  if (!active && !status?.message && problems.length === 0) return null;

  const cancel = async (id: string) => {
    // Cleared first, so that a second attempt does not stand beside the failure of the first.
    setNotCancelled('');
    await cdg.cancel(id).catch(() => setNotCancelled(id));
  };
  return (
    <section className={styles.import} aria-label="Karaoke pair import">
      {active && (
        <>
          <progress className={styles.spinner} aria-label="Converting karaoke pair" />
          <p>
            <bdi title={status.name}>{status.name}</bdi>
            {` · ${status.phase}`}
            {status.phase === 'converting' && ` · ${Math.floor(status.seconds)}s converted`}
          </p>
          <SteadyButton onClick={() => cancel(status.id)}>Cancel import</SteadyButton>
        </>
      )}
      {!active && status?.phase !== 'failed' && status?.message && <p role="status">{status.message}</p>}
      {problems.map((problem) => (
        <Problem key={problem}>{problem}</Problem>
      ))}
    </section>
  );
}

/** Asked all the time: nothing is pushed. */
function usePairImport(read: () => Promise<LyricPairImportProgress | null>) {
  const [status, setStatus] = useState<LyricPairImportProgress | null>(null);
  const [unreadable, setUnreadable] = useState(false);
  useEffect(() => {
    let isShown = true;
    let timer = 0;
    const follow = async () => {
      // Undefined marks a failed call, because null is a valid answer.
      const reply = await read().catch(() => undefined);
      // After unmounting no new timer may be set, as the cleanup has already run and would not
      // clear it.
      if (!isShown) return;
      // A failed call keeps the last known status on screen, with the problem beside it.
      if (reply !== undefined) setStatus(reply);
      setUnreadable(reply === undefined);
      // Set only after the answer, so slow answers do not pile up.
      timer = window.setTimeout(follow, POLL_MS);
    };
    void follow();
    return () => {
      isShown = false;
      clearTimeout(timer);
    };
  }, [read]);
  return { status, unreadable };
}
