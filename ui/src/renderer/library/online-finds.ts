import type { MergeOptions } from '../../../../src/domain/library/merge-results.ts';
import type { CatalogVideo } from '../../../../src/domain/library/online-songs.ts';

/** What the searches outside the library have found for what is looked for now. */
export interface OnlineFinds
  extends Pick<
    MergeOptions,
    'karaFunConnected' | 'partyTymeConnected' | 'karaFun' | 'partyTyme' | 'youtube' | 'catalogs'
  > {
  /** Of the Karaoke Nerds community catalog. */
  readonly communityTracks: readonly CatalogVideo[];
}

export const NO_ONLINE_FINDS: OnlineFinds = {
  karaFunConnected: false,
  partyTymeConnected: false,
  communityTracks: [],
};
