import type { CSSProperties } from 'react';
import { fitHostPanelSizes } from '../../../../src/domain/settings/host-layout.ts';
import { classNames } from '../../components/class-names.ts';
import { derived } from '../../components/live-record.ts';
import { EmptyNote } from '../../components/signs.tsx';
import { useHostState } from '../host.ts';
import { ImportProgress } from '../library/files/import-progress.tsx';
import { Transport } from '../playback/transport.tsx';
import { SingerRotation } from '../show/singer-rotation.tsx';
import type { HostState } from './host-state.ts';
import { Notifications } from './notifications.tsx';
import { OpenDialogs } from './open-dialogs.tsx';
import { Sidebar } from './sidebar.tsx';
import { TopBar } from './top-bar.tsx';
import { VIEWS } from './views.tsx';
import styles from './workspace.module.css';

const panelSizes = derived(
  ({ settings, windowWidth, windowHeight }: HostState) => [
    settings.hostPanelSizes,
    settings.hostVisiblePanels.navigation,
    windowWidth,
    windowHeight,
  ],
  (saved, sidebarShown, width, height) => {
    const { sidebar, queue, libraryQueue } = fitHostPanelSizes(saved, width, height, sidebarShown);
    return {
      '--sidebar-width': `${sidebar}px`,
      '--queue-width': `${queue}px`,
      '--queue-height': `${libraryQueue}px`,
    } as CSSProperties;
  },
);

/** The regions of the host window. Each panel fills its region and scrolls in itself. */
export function Workspace() {
  const layout = useHostState((state) => state.settings.layout);
  const panels = useHostState((state) => state.settings.hostVisiblePanels);
  const sizes = useHostState(panelSizes);
  const shape = classNames(
    styles.workspace,
    layout === 'library' && styles.libraryLayout,
    !panels.navigation && styles.noSidebar,
    !panels.queue && styles.noQueue,
    !panels.library && styles.noMain,
  );
  return (
    <div className={shape} style={sizes}>
      <TopBar />
      {panels.navigation && <Sidebar />}
      <main className={styles.main} hidden={!panels.library}>
        <div className={styles.progress}>
          <ImportProgress />
        </div>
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
      <Notifications />
      <OpenDialogs />
    </div>
  );
}

function CurrentView() {
  const { Content } = VIEWS[useHostState((state) => state.view)];
  const loaded = useHostState((state) => state.show !== null);
  if (!loaded) return <EmptyNote tone="loading">Loading your show…</EmptyNote>;
  return Content && <Content />;
}
