import type { ReactNode } from 'react';
import { Summary } from '../../components/summary.tsx';
import { useHostState } from '../host.ts';
import { ScrollingView } from '../shell/scrolling-view.tsx';
import { LanRoomPanel } from './lan-room-panel.tsx';
import { LanSingerScreensPanel } from './lan-singer-screens-panel.tsx';
import { LiveQueuePanel } from './live-queue-panel.tsx';
import styles from './remote-view.module.css';

/** How others in the venue take part from their own screens. */
export function RemoteView() {
  const relayOrigin = useHostState((state) => state.relayOrigin);
  return (
    <ScrollingView title="Dada Rorav">
      {relayOrigin !== null && <LiveQueuePanel relayOrigin={relayOrigin} />}
      <More title="Local Network Room">
        <LanRoomPanel />
      </More>
      <More title="LAN Singer Screens">
        <LanSingerScreensPanel />
      </More>
    </ScrollingView>
  );
}

/** Closed until the host wants it; then it comes into sight. */
function More({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <details
      className={styles.more}
      onToggle={({ currentTarget }) => currentTarget.open && currentTarget.scrollIntoView({ block: 'nearest' })}
    >
      <Summary>{title}</Summary>
      <div>{children}</div>
    </details>
  );
}
