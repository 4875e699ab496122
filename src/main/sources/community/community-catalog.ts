import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { CatalogStatus } from '../../../bridges/community-catalog.ts';
import { failedPage } from '../../../catalog/community/failed-page.ts';
import { LocalCatalog } from '../../../catalog/community/local-catalog.ts';
import { type BrowseCatalog, type SharedAccess, SharedCatalog } from '../../../catalog/community/shared-catalog.ts';
import type { CatalogBrowseFilter } from '../../../domain/library/catalog-browse.ts';
import type { CatalogPage } from '../../../domain/library/online-songs.ts';
import { blacklistOf } from '../../../domain/show/allowed-versions.ts';
import type { LocalRecordingLookup } from '../../../domain/show/commands.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { CheckSongFile } from '../../media/check-song-file.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import { OwnRecordings } from './own-recordings.ts';
import { snapshotPath } from './snapshot-path.ts';

/**
 * The Karaoke Nerds catalog: with the host's private profile, from the public service, or as the copy on this computer.
 * What the preferences say is read anew for each question, and an answer counts only while they still say the same.
 */
export class CommunityCatalog {
  readonly #running: Running;
  readonly #local: LocalCatalog;
  readonly #shared: SharedCatalog;
  readonly #own: OwnRecordings;

  constructor(running: Running, services: Uses<'preparation'>, checkFile: CheckSongFile) {
    const { profileFolder } = running;
    this.#running = running;
    this.#local = new LocalCatalog(snapshotPath(profileFolder));
    this.#shared = new SharedCatalog(join(profileFolder, 'shared-catalog-cache', 'queries.json'));
    this.#own = new OwnRecordings(running, services, checkFile);
  }

  /** Another text whenever another catalog may answer, or isn't shown any more. */
  get basis(): string {
    const { sourceVisibilityRevision, settings } = this.#running;
    return JSON.stringify([sourceVisibilityRevision, settings.sharedCatalogEnabled, this.#profileFile()]);
  }

  /**
   * `cursor`: null for the first page. Guests' searches never push those of the host out of the saved ones, and what is on
   * a blacklist is still among their songs: that may change at any time.
   */
  async search(
    query: string,
    browse: CatalogBrowseFilter | null,
    cursor: string | null,
    asker: 'host' | 'guest',
  ): Promise<CatalogPage> {
    const { settings } = this.#running;
    if (!settings.sourceVisibility.karaokenerds) return failedPage('ready');
    const { basis } = this;
    const access = settings.sharedCatalogEnabled ? (this.#profileFile() ?? this.#publicAccess()) : null;
    const page = access
      ? await this.#shared.search(access, query, browse, cursor, asker === 'host')
      : await this.#local.search(query, browse, cursor);
    if (this.#running.shuttingDown || basis !== this.basis) return failedPage('unavailable');
    const allowed = this.#allowed(page);
    if (page.source !== 'offline-cache') this.#own.learn(basis, allowed.tracks);
    return asker === 'host' ? allowed : page;
  }

  /** From the copy on this computer: only it knows the days. */
  async latest(cursor: string | null): Promise<CatalogPage> {
    const { settings, sourceVisibilityRevision } = this.#running;
    const { sourceVisibility, latestTrackDays } = settings;
    if (!sourceVisibility.karaokenerds || latestTrackDays === 0) return failedPage('ready');
    const page = await this.#local.latest(latestTrackDays, cursor, Date.now());
    return sourceVisibilityRevision === this.#running.sourceVisibilityRevision
      ? this.#allowed(page)
      : failedPage('unavailable');
  }

  /** `chosen`: a profile that isn't saved yet, or empty for the usual one; null: as the preferences say. */
  async status(chosen: string | null): Promise<CatalogStatus> {
    const inUse = this.#profileFile();
    const file = chosen === null ? inUse : chosen || this.#usualProfile();
    const connectionMode = file === null ? ({ connectionMode: 'public' } as const) : {};
    const access = file ?? this.#publicAccess();
    if (!access) return { status: 'missing', ...connectionMode };
    const answer = await this.#shared.status(access, file === inUse);
    if (answer.status !== 'ready') return { ...answer, ...connectionMode };
    const { value, ...rest } = answer;
    return { ...value, ...rest, ...connectionMode };
  }

  /** For whole brands and artists: only the shared catalog, as it is now. Refuses with its sentence. */
  async openBrowsing(): Promise<BrowseCatalog> {
    const access = this.#profileFile() ?? this.#publicAccess();
    if (!this.#running.settings.sharedCatalogEnabled || !access) {
      throw new Refusal('Enable the shared Karaoke Nerds catalog and retry.');
    }
    const browse = await this.#shared.openBrowsing(access);
    if (!browse) throw new Refusal('The shared Karaoke Nerds catalog configuration could not be opened.');
    return browse;
  }

  readonly localRecordingFor: LocalRecordingLookup = (version, state) =>
    version.source?.provider === 'youtube' ? this.#own.find(this.basis, version, state) : null;

  /** Resolves when `localRecordingFor` knows whether the host has this video as a file of his own, or after a moment. */
  ownFilesChecked(youtubeId: string): Promise<void> {
    return this.#own.checked(youtubeId);
  }

  shutdown(): void {
    this.#own.shutdown();
    this.#shared.close();
  }

  close(): void {
    this.#local.close();
  }

  #allowed(page: CatalogPage): CatalogPage {
    const blacklist = blacklistOf(this.#running.settings);
    return { ...page, tracks: page.tracks.filter((track) => !blacklist.isBlocked(track)) };
  }

  /** Null: the host has no private profile. */
  #profileFile(): string | null {
    return this.#running.settings.sharedCatalogConfigFile || this.#usualProfile();
  }

  #usualProfile(): string | null {
    const file = join(this.#running.profileFolder, 'catalog-connection.json');
    return existsSync(file) ? file : null;
  }

  #publicAccess(): SharedAccess | null {
    const { catalogOrigin } = this.#running.deployment;
    return catalogOrigin === null ? null : { origin: catalogOrigin, token: null };
  }
}
