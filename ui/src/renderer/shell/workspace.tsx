/*
 * Lays out the host window as a grid of top bar, sidebar, main view, queue and playback controls,
 * with separators between the panels that can be resized. The visible-panel settings decide which
 * parts are there, and the panel ranges decide their sizes, which reach the stylesheet as custom
 * properties on the grid. The main part looks up the current view in VIEWS and mounts its content.
 * Parts are wrapped in a Region, so that a note can take the place of one that fails while the
 * others stay.
 */
import type { CSSProperties, ReactNode } from 'react';
import { classNames } from '../../components/class-names.ts';
import { derived } from '../../components/live-record.ts';
import { Region } from '../../components/region.tsx';
import { EmptyNote } from '../../components/signs.tsx';
import { useHostState } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';
import { ImportProgress } from '../library/files/import-progress.tsx';
import { KaraokePairImport } from '../library/files/karaoke-pair-import.tsx';
import { SearchOnline } from '../library/online/search-online.tsx';
import { Transport } from '../playback/transport.tsx';
import { Notifications } from './notifications.tsx';
import { OpenDialogs } from './open-dialogs.tsx';
import { isNarrow, isQueueBelow, panelRanges } from './panel-ranges.ts';
import { PanelSeparator } from './panel-separator.tsx';
import { isAsideShown, QueueAside } from './queue-aside.tsx';
import { Sidebar } from './sidebar.tsx';
import { TopBar } from './top-bar.tsx';
import { VIEWS } from './views.tsx';
import styles from './workspace.module.css';

/**
 * The stylesheet gets the shown sizes, not the saved ones. A queue saved at 900 in a window 1000
 * wide, beside a sidebar of 196, comes out as a --queue-width of 480px.
 */
const panelSizes = derived(
  (state: HostState) => [panelRanges(state)],
  ({ sidebar, queue, libraryQueue, preview }) =>
    ({
      '--sidebar-width': `${sidebar.shown}px`,
      '--queue-width': `${queue.shown}px`,
      '--queue-height': `${libraryQueue.shown}px`,
      '--preview-height': `${preview.shown}px`,
    }) as CSSProperties,
);

/** The regions of the host window. Each panel fills its region and scrolls in itself. */
export function Workspace() {
  return (
    <Region fallback={FAILED}>
      <Regions />
    </Region>
  );
}

/**
 * Read only when a component draws, by which time the module has been evaluated, so Workspace may
 * stand above it.
 */
const FAILED = <EmptyNote tone="failed">This part of the window has failed. It is being opened again…</EmptyNote>;

/** A region that takes its place in the grid by itself. */
function Place({ area, children }: { readonly area: string; readonly children: ReactNode }) {
  // Only the note gets a wrapper with the grid area; without it the grid would put the note in any
  // free cell. The children aren't wrapped and must name their own area.
  return <Region fallback={<div style={{ gridArea: area }}>{FAILED}</div>}>{children}</Region>;
}

/**
 * A separator is drawn only where there is a panel on both sides of it and the window isn't
 * narrow. The one at the sidebar needs the main part or the queue next to it, and the one at the
 * queue needs both the main part and the queue.
 */
function Regions() {
  const panels = useHostState((state) => state.settings.hostVisiblePanels);
  const narrow = useHostState(isNarrow);
  // Label, panel and orientation of the queue's separator must change together, since the height
  // below and the width beside are separate settings. It is reversed because the queue grows to
  // the left or upwards.
  const queueBelow = useHostState(isQueueBelow);
  const asideShown = isAsideShown(panels);
  return (
    <Grid>
      <Place area="top">
        <TopBar />
      </Place>
      {panels.navigation && (
        <Place area="side">
          <Sidebar />
        </Place>
      )}
      {panels.navigation && !narrow && (panels.library || asideShown) && (
        <PanelSeparator
          label="Resize Workspace Sidebar"
          panel="sidebar"
          orientation="vertical"
          reverse={false}
          className={styles.sidebarEdge}
        />
      )}
      {/* Hidden, it goes on with what it does. */}
      <main className={styles.main} hidden={!panels.library}>
        <div className={styles.progress}>
          <Region fallback={FAILED}>
            <KaraokePairImport />
            <ImportProgress />
          </Region>
        </div>
        <SearchOnline>
          <CurrentView />
        </SearchOnline>
      </main>
      {panels.library && asideShown && !narrow && (
        <PanelSeparator
          label={queueBelow ? 'Resize Host Queue Height' : 'Resize Host Queue Width'}
          panel={queueBelow ? 'libraryQueue' : 'queue'}
          orientation={queueBelow ? 'horizontal' : 'vertical'}
          reverse
          className={styles.queueEdge}
        />
      )}
      {asideShown && (
        <Place area="queue">
          <QueueAside />
        </Place>
      )}
      {panels.playback && (
        <section className={styles.footer} aria-label="Playback controls">
          <Region fallback={FAILED}>
            <Transport />
          </Region>
        </section>
      )}
      <Notifications />
      <OpenDialogs />
    </Grid>
  );
}

/** Apart from what it holds, so that dragging a separator doesn't draw every panel again. */
function Grid({ children }: { readonly children: ReactNode }) {
  const layout = useHostState((state) => state.settings.layout);
  const panels = useHostState((state) => state.settings.hostVisiblePanels);
  // Changes with each step of a drag. The children were created by Regions, which doesn't read the
  // sizes, so React gets the same elements again and can skip them.
  const sizes = useHostState(panelSizes);
  const shape = classNames(
    styles.workspace,
    layout === 'library' && styles.libraryLayout,
    !panels.navigation && styles.noSidebar,
    !isAsideShown(panels) && styles.noQueue,
    !panels.library && styles.noMain,
  );
  return (
    <div className={shape} style={sizes}>
      {children}
    </div>
  );
}

function CurrentView() {
  const view = useHostState((state) => state.view);
  const { Content } = VIEWS[view];
  const loaded = useHostState((state) => state.show !== null);
  // Guests may already join, whatever holds the show up.
  if (!loaded && view !== 'remote') return <EmptyNote tone="loading">Loading your show…</EmptyNote>;
  // The key gives each view a Region of its own, so neither a failure nor the state of one view
  // carries over to the next. A view without Content draws nothing.
  return (
    Content && (
      <Region key={view} fallback={FAILED}>
        <Content />
      </Region>
    )
  );
}
