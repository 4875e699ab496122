/*
 * Offers the next page of catalog results as long as the last one left a cursor, and tells the
 * host when loading it failed.
 */
import { Button } from '../../../components/button.tsx';
import { SteadyButton } from '../../../components/steady-button.tsx';
import styles from './catalog-pager.module.css';
import type { CatalogPages } from './catalog-pages.ts';

interface CatalogPagerProps {
  readonly pages: CatalogPages;
  readonly onRestart: () => void;
}

/** Below the list and not in it: the button stays under the pointer while rows come in. */
export function CatalogPager({ pages: { page, loading, hasFailed, loadMore }, onRestart }: CatalogPagerProps) {
  // A page that failed to load leaves the shown one and its cursor in place, so the button stays
  // beside the alert and can try the same cursor again. Restarting asks for the first page
  // instead.
  if (!page?.nextCursor) return null;
  return (
    <p className={styles.pager}>
      {hasFailed && (
        <span role="alert">
          Could not load the next page.{' '}
          <Button tone="link" onClick={onRestart}>
            Restart Search
          </Button>
        </span>
      )}
      <SteadyButton disabled={loading} onClick={loadMore}>
        {loading ? 'Loading Karaoke Nerds…' : 'More Karaoke Nerds Results'}
      </SteadyButton>
    </p>
  );
}
