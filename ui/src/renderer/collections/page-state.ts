export type TabName =
  'singer-playlists' | 'latest-tracks' | 'imported' | 'kj-picks' | 'genres' | 'artists' | 'history' | 'show-reports';

/** What stays while the host looks at another tab; all of it goes with the page. */
export interface PageState {
  readonly tab: TabName;
  /** The singer playlist whose songs are shown; empty: none yet. */
  readonly playlistId: string;
  readonly playlistSearch: string;
  /** Of the next new playlist. */
  readonly newSingerId: string;
  readonly newName: string;
  readonly artist: string;
  readonly historySearch: string;
  /** Empty: every singer. */
  readonly historySingerId: string;
  readonly historyExporting: boolean;
  /** The last export has left something over that must be cleared away before the next. */
  readonly historyCleanupNeeded: boolean;
  /** How the last export ended. */
  readonly historyMessage: string;
}

export const INITIAL_PAGE_STATE: PageState = {
  tab: 'singer-playlists',
  playlistId: '',
  playlistSearch: '',
  newSingerId: '',
  newName: '',
  artist: '',
  historySearch: '',
  historySingerId: '',
  historyExporting: false,
  historyCleanupNeeded: false,
  historyMessage: '',
};

/** After a wait it is made of what the page has become. */
export type PagePatch = Partial<PageState> | ((page: PageState) => Partial<PageState>);

export interface TabProps {
  readonly page: PageState;
  readonly change: (patch: PagePatch) => void;
}
