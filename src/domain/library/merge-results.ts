import { SOURCE_IDS, type SourceId } from '../settings/vocabularies.ts';
import type { StreamingSource } from '../songs/library-version.ts';
import { catalogRow, karaFunRows, partyTymeRows, rowOf, withFacts, youTubeRows } from './found-rows.ts';
import { hideSupersededReissues } from './known-reissues.ts';
import type {
  KaraFunSong,
  PartyTymeSong,
  ProviderCatalogResult,
  ProviderSearchResult,
  SearchReceipt,
  YouTubeSearchResult,
} from './online-songs.ts';
import { withoutRepeatedVideos } from './repeated-videos.ts';
import { type LibraryResult, resultIdentity, type SearchResultRow } from './result-row.ts';

export interface MergeOptions {
  readonly karaFunConnected: boolean;
  readonly partyTymeConnected: boolean;
  readonly sourceVisibility: Readonly<Record<SourceId, boolean>>;
  /** Empty: every source. */
  readonly sourceFilters?: readonly SourceId[];
  readonly karaFun?: ProviderSearchResult<KaraFunSong> | null;
  readonly partyTyme?: ProviderSearchResult<PartyTymeSong> | null;
  readonly youtube?: YouTubeSearchResult | null;
  readonly catalogs?: readonly ProviderCatalogResult[] | null;
  readonly filenames?: Readonly<Record<string, string>>;
  readonly missingMedia?: ReadonlySet<string>;
  /**
   * The library's songs of other sources, by `resultIdentity`: what is found online may be one of them, also when its words
   * are others there.
   */
  readonly savedRecordings?: ReadonlyMap<string, LibraryResult>;
  readonly matches?: (row: SearchResultRow) => boolean;
}

/**
 * One list of the library's songs and of what each search has found. Of two rows for the same recording the first one
 * stays, so the order in which they are added counts. Videos that only YouTube itself offers come last.
 */
export function buildSearchResults(
  results: readonly LibraryResult[],
  options: MergeOptions,
): readonly SearchResultRow[] {
  const { karaFunConnected, partyTymeConnected, sourceVisibility, sourceFilters = [], matches } = options;
  const listed = new Set(
    SOURCE_IDS.filter((id) => sourceVisibility[id] && (sourceFilters.length === 0 || sourceFilters.includes(id))),
  );
  const { karaFun, partyTyme, youtube, catalogs } = options;
  /** Songs of an account are listed only while it is connected. */
  const isOpen: Readonly<Record<StreamingSource['provider'], boolean>> = {
    partytyme: partyTymeConnected,
    karafun: karaFunConnected,
    youtube: true,
  };
  /** In the order in which they are added. */
  const foundOn: Readonly<Record<SearchReceipt['kind'], readonly SearchResultRow[]>> = {
    partytyme: partyTyme && isOpen.partytyme ? partyTymeRows(partyTyme) : [],
    karafun: karaFun && isOpen.karafun ? karaFunRows(karaFun) : [],
    youtube: youtube ? youTubeRows(youtube) : [],
  };
  const foundOnline = Object.values(foundOn).flat();
  const online = new Map(foundOnline.map((row) => [resultIdentity(row), row]));

  const songs: SearchResultRow[] = [];
  const videos: SearchResultRow[] = [];
  const recordings = new Set<string>();
  const add = (row: SearchResultRow) => {
    if (!listed.has(row.resultProvider) || (matches && !matches(row))) return;
    // A local song is one entry of the library: no other row can be the same.
    if (row.source || row.catalogOnly) {
      const identity = row.catalogOnly ? row.id : resultIdentity(row);
      if (recordings.has(identity)) return;
      recordings.add(identity);
    }
    (row.resultProvider === 'youtube' ? videos : songs).push(row);
  };

  const addFind = (found: SearchResultRow) => {
    const saved = options.savedRecordings?.get(resultIdentity(found));
    add(saved ? withFacts(rowOf(saved), found) : found);
  };

  const onKaraFun = new Set<string>();
  for (const result of results) {
    const provider = result.source?.provider;
    const identity = provider ? resultIdentity(result) : '';
    if (provider === 'karafun') onKaraFun.add(identity);
    if (provider && !isOpen[provider]) continue;
    const same = online.get(identity);
    add(same ? withFacts(rowOf(result), same) : rowOf(result));
  }
  for (const row of foundOnline) {
    if (!onKaraFun.has(resultIdentity(row))) addFind(row);
  }
  for (const { provider, status, songs: found } of catalogs ?? []) {
    const isSearchedOtherwise = provider === 'karafun' || (provider === 'partytyme' && partyTymeConnected);
    if (status === 'ok' && !isSearchedOtherwise) for (const song of found) add(catalogRow(song));
  }

  return [
    ...hideSupersededReissues(songs, options.filenames, options.missingMedia),
    ...withoutRepeatedVideos(videos, songs, youtube?.songs ?? []),
  ];
}
