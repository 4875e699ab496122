/*
 * Answers the calls that come over the bridge about the community catalog: the arguments are
 * checked here, then the work goes to the catalog service or to the file chooser. Bad input ends
 * differently from call to call, in a failed page, a thrown Refusal or a plain status, so a caller
 * has to be ready for each.
 */
import type { communityCatalog } from '../../../bridges/community-catalog.ts';
import type { Answers } from '../../../bridges/members.ts';
import { failedPage } from '../../../catalog/community/failed-page.ts';
import { parseCatalogBrowseFilter } from '../../../domain/library/catalog-browse.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import { chooseFile } from '../../windows/choose-file.ts';

const LONGEST_LATEST_CURSOR = 100;
const LONGEST_PATH = 4096;

export function communityCatalogAnswers(
  running: Running,
  { communityCatalog: catalog }: Uses<'communityCatalog'>,
): Answers<typeof communityCatalog> {
  return {
    searchCommunityCatalog(query, cursor = null, filter = null) {
      const browse = parseCatalogBrowseFilter(filter);
      const isCursor = cursor === null || typeof cursor === 'string';
      // A null from the parser is an error only if a filter was given. Without this test a filter
      // that can't be read would search the catalog unfiltered.
      if (!isCursor || (filter !== null && browse === null)) return failedPage('invalid-request');
      if (typeof query !== 'string') throw new Refusal('Invalid catalog search.');
      return catalog.search(query, browse, cursor, 'host');
    },
    getLatestCommunityTracks(cursor) {
      // Only undefined stands for a missing cursor here; null is refused, unlike in the search.
      const isCursor = cursor === undefined || (typeof cursor === 'string' && cursor.length <= LONGEST_LATEST_CURSOR);
      if (!isCursor) throw new Refusal('Invalid latest-tracks cursor.');
      return catalog.latest(cursor ?? null);
    },
    chooseSharedCatalogConfiguration: () =>
      chooseFile(running, 'Choose private shared catalog configuration', [
        { name: 'Catalog client configuration', extensions: ['json'] },
      ]),
    getSharedCatalogStatus(path = null) {
      const isPath = path === null || (typeof path === 'string' && path.length <= LONGEST_PATH);
      return isPath ? catalog.status(path) : { status: 'configuration-error' };
    },
  };
}
