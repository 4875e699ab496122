/*
 * Describes each view of the host window: its label, icon, group and the component that draws it.
 * The workspace looks up the current view in this table and mounts its Content. Because the table
 * is a Record over View, a view added to that type doesn't compile until it has an entry here.
 */
import type { ComponentType } from 'react';
import type { IconName } from '../../components/icon.tsx';
import { CollectionsView } from '../collections/collections-view.tsx';
import type { View } from '../host/shell-state.ts';
import { LibraryView } from '../library/library-view.tsx';
import { RemoteView } from '../rooms/remote-view.tsx';
import { RequestsView } from '../show/requests-view.tsx';
import { SingersView } from '../show/singers-view.tsx';
import { SourcesView } from '../sources/sources-view.tsx';

export interface ViewDescription {
  readonly label: string;
  readonly icon: IconName;
  /**
   * Only these two names compile, so a third group has to be added to this type before an entry
   * can use it.
   */
  readonly group: 'Workspace' | 'Host Workspace';
  /** Null: not there yet, so the sidebar doesn't offer it. */
  readonly Content: ComponentType | null;
}

/** In the order of the sidebar. */
export const VIEWS: Readonly<Record<View, ViewDescription>> = {
  library: { label: 'Library', icon: 'library', group: 'Workspace', Content: LibraryView },
  playlists: { label: 'Playlists', icon: 'playlist', group: 'Workspace', Content: CollectionsView },
  sources: { label: 'Sources', icon: 'globe', group: 'Workspace', Content: SourcesView },
  requests: { label: 'Requests', icon: 'inbox', group: 'Host Workspace', Content: RequestsView },
  singers: { label: 'Singers', icon: 'singers', group: 'Host Workspace', Content: SingersView },
  remote: { label: 'Dada Rorav', icon: 'remote', group: 'Host Workspace', Content: RemoteView },
};
