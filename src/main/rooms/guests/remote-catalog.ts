import { randomUUID } from 'node:crypto';
import type { Settings } from '../../../domain/settings/settings.ts';
import { blacklistOf, isVersionAllowed } from '../../../domain/show/allowed-versions.ts';
import type { ShowState } from '../../../domain/show/state.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { sourceForVersion, type VersionSourceId } from '../../../domain/songs/version-source.ts';
import type { GuestCatalogItem } from '../../../remote/guest-records.ts';
import { dropOldest } from './drop-oldest.ts';
import type { GuestProviderCatalog } from './guest-providers.ts';
import { libraryRecordings } from './library-recordings.ts';
import { type CatalogCandidate, ProviderSearch, RESULT_LIFETIME_MS, SEARCH_SOURCES } from './provider-search.ts';

const MOST_RECEIPTS = 4_000;

interface ResultReceipt {
  readonly guestId: string;
  readonly candidate: CatalogCandidate;
  readonly expiresAt: number;
}

/** What a guest asked for by the id of a result. */
export interface ResolvedResult {
  readonly version: LibraryVersion;
  /** Whether the show has the version already. */
  readonly existing: boolean;
}

/** The songs that guests find beside the library, each for a while under an id that only its finder can use. */
export class RemoteCatalog {
  readonly search: ProviderSearch;
  readonly #providers: GuestProviderCatalog;
  readonly #now: () => number;
  readonly #receipts = new Map<string, ResultReceipt>();

  constructor(providers: GuestProviderCatalog, now: () => number) {
    this.search = new ProviderSearch(providers, now);
    this.#providers = providers;
    this.#now = now;
  }

  /** Where guests may take songs from, "local" among them. */
  sources(): readonly VersionSourceId[] {
    return this.#providers.sources();
  }

  /** Another text whenever the sources may find something else. */
  scope(): string {
    const sources = this.sources();
    const searched = SEARCH_SOURCES.filter((source) => sources.includes(source));
    return JSON.stringify([sources, searched.map((source) => [source, this.#providers.generation(source)])]);
  }

  /** Those that may still be shown and asked for. */
  visible(state: ShowState, candidates: readonly CatalogCandidate[], settings: Settings): readonly CatalogCandidate[] {
    if (candidates.length === 0) return candidates;
    const { ageRestricted, includeVersionIds } = state.policy;
    const recordings = libraryRecordings(state.versions);
    const blacklist = blacklistOf(settings);
    const generations = new Map(this.sources().map((source) => [source, this.#providers.generation(source)]));
    return candidates.filter(({ track, recording, source, generation }) => {
      if (generations.get(source) !== generation || blacklist.isBlocked(track)) return false;
      if (ageRestricted && track.rating !== 'clean') return false;
      const version = recordings.get(recording);
      if (version === undefined) return includeVersionIds === null;
      if (version === 'several' || sourceForVersion(version) !== source) return false;
      return isVersionAllowed(state, version.id, settings);
    });
  }

  issue(guestId: string, candidate: CatalogCandidate): GuestCatalogItem {
    const id = randomUUID();
    this.#receipts.set(id, { guestId, candidate, expiresAt: this.#now() + RESULT_LIFETIME_MS });
    dropOldest(this.#receipts, MOST_RECEIPTS);
    const { track, source, recording } = candidate;
    return { id, title: track.title, artist: track.artist, source, recordingId: recording };
  }

  /** The version that a guest means by the id of a result, or null when it can't be had, or not by this guest. */
  resolve(id: string, guestId: string, state: ShowState, settings: Settings): ResolvedResult | null {
    const receipt = this.#receipts.get(id);
    if (receipt?.guestId !== guestId || receipt.expiresAt <= this.#now()) return null;
    const { candidate } = receipt;
    if (this.visible(state, [candidate], settings).length === 0) return null;
    const known = libraryRecordings(state.versions).get(candidate.recording);
    if (known !== undefined && known !== 'several') return { version: known, existing: true };
    const { title, artist, rating, source, discoveryOrigin } = candidate.track;
    const version = { id: randomUUID(), title, artist, rating, source, ...(discoveryOrigin && { discoveryOrigin }) };
    return { version, existing: false };
  }
}
