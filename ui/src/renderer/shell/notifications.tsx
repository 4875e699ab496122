/*
 * Gathers the window's messages in one labelled region: the downloads, then the current notice,
 * then the problems that are kept beside it until each is dismissed. The lower block is left out
 * while it would be empty.
 */
import { calmHastyHands } from '../../components/hasty-hands.ts';
import { HostNotice } from '../../components/notice.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { DownloadNotices } from '../sources/download-notices.tsx';
import styles from './workspace.module.css';

export function Notifications() {
  const { notices } = useHost();
  const notice = useHostState((state) => state.notice);
  // Plain texts. Each is both the key in the list and what is handed back to put it away, so no
  // text may occur twice.
  const kept = useHostState((state) => state.keptProblems);
  return (
    <section ref={calmHastyHands} className={styles.notices} aria-label="Notifications">
      <div className={styles.downloads}>
        <DownloadNotices />
      </div>
      {(notice || kept.length > 0) && (
        <div className={styles.answer}>
          {notice && <HostNotice tone={notice.tone} message={notice.message} onDismiss={notices.dismiss} />}
          {kept.map((problem) => (
            <HostNotice key={problem} tone="error" message={problem} onDismiss={() => notices.putAway(problem)} />
          ))}
        </div>
      )}
    </section>
  );
}
