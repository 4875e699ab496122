/*
 * Lays out the Sources view and decides which panels are there. The host's state answers that:
 * account panels and service catalogs are drawn only if the host offers them, while the search
 * sources, Karaoke Nerds and the YouTube importer are there in any case.
 */
import { useHostState } from '../host/host.ts';
import { ScrollingView } from '../host/scrolling-view.tsx';
import { Accounts } from '../providers/account-panel.tsx';
import { KaraFunPanel } from '../providers/karafun-panel.tsx';
import { PartyTymePanel } from '../providers/party-tyme-panel.tsx';
import { KaraokeNerdsPage } from './karaoke-nerds-page.tsx';
import { SearchSourcesPanel } from './search-sources-panel.tsx';
import { ServiceCatalogsPanel } from './service-catalogs-panel.tsx';
import styles from './sources-view.module.css';
import { YouTubeImporter } from './youtube-importer.tsx';

/** Where songs come from besides the library, and which of it a search shows. */
export function SourcesView() {
  const sources = useHostState(({ searchableSources }) => searchableSources);
  const hasKaraFun = useHostState(({ hasKaraFunAccounts }) => hasKaraFunAccounts);
  const hasPartyTyme = useHostState(({ hasPartyTymeAccounts }) => hasPartyTymeAccounts);
  // Either is enough. With Karaoke On Demand alone, the panel shows the card for it and leaves out
  // its search field.
  const hasServices = useHostState((state) => state.providerCatalogs.length > 0 || state.hasKaraokeOnDemand);
  return (
    <ScrollingView title="Sources">
      <div className={styles.parts}>
        <SearchSourcesPanel sources={sources} />
        {(hasKaraFun || hasPartyTyme) && (
          <Accounts>
            {hasKaraFun && <KaraFunPanel />}
            {hasPartyTyme && <PartyTymePanel />}
          </Accounts>
        )}
        <KaraokeNerdsPage />
        <YouTubeImporter />
        {hasServices && <ServiceCatalogsPanel />}
      </div>
    </ScrollingView>
  );
}
