import type { CSSProperties } from 'react';
import { fitHostPanelSizes } from '../../../../src/domain/settings/host-layout.ts';
import { derived } from '../../components/live-record.ts';
import { useHostState } from '../host.ts';
import { LibraryView } from '../library/library-view.tsx';
import { Transport } from '../playback/transport.tsx';
import { RequestsView } from '../show/requests-view.tsx';
import { SingerRotation } from '../show/singer-rotation.tsx';
import { SingersView } from '../show/singers-view.tsx';
import type { HostState, View } from './host-state.ts';
import { Sidebar } from './sidebar.tsx';
import { TopBar } from './top-bar.tsx';
import styles from './workspace.module.css';

const panelSizes = derived(
  ({ settings, windowWidth, windowHeight }: HostState) => [settings, windowWidth, windowHeight],
  ({ hostPanelSizes, hostVisiblePanels }, width, height) =>
    fitHostPanelSizes(hostPanelSizes, width, height, hostVisiblePanels.navigation),
);

/** The regions of the host window. Each panel fills its region and scrolls in itself. */
export function Workspace() {
  const layout = useHostState((state) => state.settings.layout);
  const panels = useHostState((state) => state.settings.hostVisiblePanels);
  const sizes = useHostState(panelSizes);
  const places = {
    '--sidebar': `${sizes.sidebar}px`,
    '--queue': `${sizes.queue}px`,
    '--library-queue': `${sizes.libraryQueue}px`,
  } as CSSProperties;
  return (
    <div
      className={styles.workspace}
      data-layout={layout}
      data-sidebar={panels.navigation}
      data-main={panels.library}
      data-queue={panels.queue}
      style={places}
    >
      <TopBar />
      {panels.navigation && <Sidebar />}
      <main className={styles.main}>
        <CurrentView />
      </main>
      {panels.queue && (
        <aside className={styles.queue} aria-label="Singer rotation">
          <SingerRotation />
        </aside>
      )}
      {panels.playback && (
        <section className={styles.footer} aria-label="Playback controls">
          <Transport />
        </section>
      )}
    </div>
  );
}

const VIEWS: Readonly<Record<View, () => React.ReactNode>> = {
  library: LibraryView,
  playlists: () => null,
  sources: () => null,
  requests: RequestsView,
  singers: SingersView,
  remote: () => null,
};

function CurrentView() {
  const View = VIEWS[useHostState((state) => state.view)];
  const loaded = useHostState((state) => state.show !== null);
  return loaded ? <View /> : <p className={styles.loading}>Loading your show…</p>;
}
