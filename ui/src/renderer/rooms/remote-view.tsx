import { Summary } from '../../components/summary.tsx';
import { ScrollingView } from '../shell/scrolling-view.tsx';
import { LanSingerScreensPanel } from './lan-singer-screens-panel.tsx';
import styles from './remote-view.module.css';

/** How others in the venue take part from their own screens. */
export function RemoteView() {
  return (
    <ScrollingView title="Dada Rorav">
      <details className={styles.more}>
        <Summary>LAN Singer Screens</Summary>
        <LanSingerScreensPanel />
      </details>
    </ScrollingView>
  );
}
