import { derived } from '../../../components/live-record.ts';
import type { HostState } from '../../host/host-state.ts';

/** Another one whenever the Karaoke Nerds catalog may answer otherwise. */
export const catalogScope = derived(
  ({ settings }: HostState) => [
    settings.sharedCatalogEnabled,
    settings.sharedCatalogConfigFile,
    settings.artistBlacklist,
    settings.songBlacklist,
    settings.sourceVisibility,
  ],
  (...parts) => parts,
);

/** Another one whenever a search on YouTube may find something else. */
export const youtubeScope = derived(
  ({ settings, show }: HostState) => [
    settings.youtubeSearchMode,
    settings.youtubeApprovedChannels,
    settings.youtubeBlockedChannels,
    settings.artistBlacklist,
    settings.songBlacklist,
    settings.ytDlpExecutable,
    settings.ytDlpChannel,
    show?.policy,
  ],
  (...parts) => parts,
);

/** Another one whenever the KaraFun account may find something else. */
export const karaFunScope = derived(
  ({ settings, show, karaFun }: HostState) => [
    karaFun,
    settings.artistBlacklist,
    settings.songBlacklist,
    settings.sourceVisibility,
    show?.policy,
  ],
  (...parts) => parts,
);

/** Another one whenever the Party Tyme account may find something else. */
export const partyTymeScope = derived(
  ({ settings, show, partyTyme }: HostState) => [
    partyTyme,
    settings.artistBlacklist,
    settings.songBlacklist,
    settings.sourceVisibility,
    show?.policy,
  ],
  (...parts) => parts,
);

/** Another one whenever the services may answer otherwise. */
export const servicesScope = derived(
  ({ settings, show, karaFun }: HostState) => [
    // Its catalog is for those who have signed in.
    karaFun.state,
    settings.providerCatalogEnabled,
    settings.showUnavailableSources,
    settings.providerCatalogProfiles,
    settings.artistBlacklist,
    settings.songBlacklist,
    settings.sourceVisibility,
    show?.policy,
  ],
  (...parts) => parts,
);

/** Another one whenever what was found before no longer counts. */
export const findsScope = derived(
  (state: HostState) => [
    catalogScope(state),
    youtubeScope(state),
    karaFunScope(state),
    partyTymeScope(state),
    servicesScope(state),
    state.show?.showId,
    state.show?.hostEpoch,
  ],
  (...parts) => parts,
);
