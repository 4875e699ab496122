import type { GuestCatalogItem, GuestSnapshot } from '../../../../../src/remote/guest-records.ts';
import type { TakenRequest } from './waiting-requests.ts';

/** All that the screens draw of the room. */
export interface SingerView {
  readonly joined: boolean;
  readonly snapshot: GuestSnapshot | null;
  readonly songs: readonly GuestCatalogItem[];
  /** Whether `songs` is what the room answered, also when there are none. */
  readonly listed: boolean;
  /** Of the next page; null: there is none. */
  readonly nextOffset: number | null;
  /** Nothing is found yet, but there may be something. */
  readonly searching: boolean;
  /** The search goes on: further songs may come. */
  readonly growing: boolean;
  /** The next page is on its way. */
  readonly readingOn: boolean;
  readonly busy: boolean;
  /** By the keys of the songs that the guest pressed. */
  readonly taken: ReadonlyMap<string, TakenRequest>;
  /** The one sentence for the guest. */
  readonly message: string;
  /** A command may or may not have been received. */
  readonly uncertain: boolean;
  /** The room knows nothing of it yet. */
  readonly retryAvailable: boolean;
  readonly joinUncertain: boolean;
}

export const FIRST_VIEW: SingerView = {
  joined: false,
  snapshot: null,
  songs: [],
  listed: false,
  nextOffset: null,
  searching: false,
  growing: false,
  readingOn: false,
  busy: false,
  taken: new Map(),
  message: '',
  uncertain: false,
  retryAvailable: false,
  joinUncertain: false,
};
