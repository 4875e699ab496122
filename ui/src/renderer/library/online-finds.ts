import type { MergeOptions } from '../../../../src/domain/library/merge-results.ts';
import type { CatalogVideo } from '../../../../src/domain/library/online-songs.ts';
import type { SourceId } from '../../../../src/domain/settings/vocabularies.ts';

/**
 * What the searches outside the library have found for what is looked for now. Each search puts its own here, and
 * takes it away as soon as something else is looked for.
 */
export interface OnlineFinds
  extends Pick<
    MergeOptions,
    'karaFunConnected' | 'partyTymeConnected' | 'karaFun' | 'partyTyme' | 'youtube' | 'catalogs'
  > {
  /** The sources that can be searched now. */
  readonly searched: readonly SourceId[];
  /** Of the Karaoke Nerds community catalog. */
  readonly communityTracks: readonly CatalogVideo[];
}

export const NO_ONLINE_FINDS: OnlineFinds = {
  searched: [],
  karaFunConnected: false,
  partyTymeConnected: false,
  communityTracks: [],
};
