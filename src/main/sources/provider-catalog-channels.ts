/*
 * Lets the window look up provider catalogs, open a found song's page and manage profile files.
 * Status and search pass straight to the `providerCatalogs` service. Opening a page goes through
 * its `pageOf`, so the latest search decides what may open. Choosing or clearing a profile writes
 * the settings first and then answers with a status read afresh from them.
 */
import type { Answers } from '../../bridges/members.ts';
import type { providerCatalogs as channel } from '../../bridges/provider-catalogs.ts';
import { isProviderCatalogId } from '../../domain/settings/provider-query.ts';
import type { ProviderCatalogId } from '../../shared/provider-catalogs.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { chooseFile } from '../windows/choose-file.ts';

const KIND = { sunfly: 'Sunfly Access Key', stingray: 'Stingray Developer JSON' } as const;

export function providerCatalogsAnswers(
  running: Running,
  { providerCatalogs }: Uses<'providerCatalogs'>,
): Answers<typeof channel> {
  let isChoosing = false;

  // An empty path clears the profile and changes nothing else, since spreading `false` adds no
  // fields. Any other path also turns on catalog search and shows that provider, so the chosen
  // profile counts at once.
  const takeProfile = (provider: ProviderCatalogId, path: string) =>
    running.changeSettings(({ providerCatalogProfiles, sourceVisibility }) => ({
      providerCatalogProfiles: { ...providerCatalogProfiles, [provider]: path },
      ...(path !== '' && {
        providerCatalogEnabled: true,
        sourceVisibility: { ...sourceVisibility, [provider]: true },
      }),
    }));

  return {
    getProviderCatalogStatus: providerCatalogs.status,
    searchProviderCatalog: providerCatalogs.search,
    async openProviderCatalogSong(song) {
      // Of what the caller sends, just these two fields are read; the address itself comes from
      // `pageOf`.
      const { provider, id } = isRecord(song) ? song : {};
      if (!isProviderCatalogId(provider) || typeof id !== 'string') {
        throw new Refusal('Choose a current provider search result.');
      }
      const page = providerCatalogs.pageOf(provider, id);
      if (page === null) throw new Refusal('Search again to open an available official provider page.');
      await running.desktop.programs.openAddress(page);
    },
    async chooseProviderCatalogProfile(provider) {
      if (provider !== 'sunfly' && provider !== 'stingray') {
        throw new Refusal('Public catalogs do not need a credential file.');
      }
      // While one dialog is open, a second request gets the present status instead of another
      // dialog. The flag falls in `finally`, or a failed choice would keep the dialog shut from
      // then on.
      if (isChoosing) return providerCatalogs.status();
      isChoosing = true;
      try {
        const path = await chooseFile(running, `Choose Private ${KIND[provider]} Profile`, []);
        if (path !== null) await takeProfile(provider, path);
        return await providerCatalogs.status();
      } finally {
        isChoosing = false;
      }
    },
    async clearProviderCatalogProfile(provider) {
      if (!isProviderCatalogId(provider)) throw new Refusal('Choose a provider.');
      await takeProfile(provider, '');
      return providerCatalogs.status();
    },
    async openKaraokeOnDemandCatalog() {
      const { karaokeOnDemandPage } = running.deployment;
      if (karaokeOnDemandPage === null) throw new Refusal('This build doesn’t know the address of Karaoke On Demand.');
      await running.desktop.programs.openAddress(karaokeOnDemandPage);
    },
  };
}
