import { randomUUID } from 'node:crypto';
import type { Settings } from '../../../domain/settings/settings.ts';
import { blacklistOf, isVersionAllowed } from '../../../domain/show/allowed-versions.ts';
import type { ShowState } from '../../../domain/show/state.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { sourceForVersion, type VersionSourceId } from '../../../domain/songs/version-source.ts';
import type { GuestCatalogItem } from '../../../remote/guest-records.ts';
import { remembered } from '../../../shared/remembered.ts';
import type { GuestProviderCatalog, GuestProviderTrack } from './guest-providers.ts';
import { KeptForGuests } from './kept-for-guests.ts';
import { libraryRecordings } from './library-recordings.ts';
import { type CatalogCandidate, ProviderSearch } from './provider-search.ts';

/** Of each guest. */
const MOST_RESULTS = 1_000;

interface Result {
  readonly id: string;
  readonly candidate: CatalogCandidate;
}

/** What a guest asked for by the id of a result. */
export interface ResolvedResult {
  readonly version: LibraryVersion;
  /** Whether the show has the version already. */
  readonly existing: boolean;
}

/** The songs that guests find beside the library, each under an id that only its finder can use, as long as he looks. */
export class RemoteCatalog {
  readonly search: ProviderSearch;
  readonly #providers: GuestProviderCatalog;
  /** By their recordings. */
  readonly #results: KeptForGuests<Result>;

  constructor(providers: GuestProviderCatalog, now: () => number) {
    this.search = new ProviderSearch(providers, now);
    this.#providers = providers;
    this.#results = new KeptForGuests(MOST_RESULTS, now);
  }

  /** Where guests may take songs from, "local" among them. */
  sources(): readonly VersionSourceId[] {
    return this.#providers.sources();
  }

  /** Another text whenever the sources may find something else. */
  scope(): string {
    const sources = this.sources();
    const searched = sources.filter((source) => source !== 'local');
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
      if (generations.get(source) !== generation) return false;
      if (blacklist.isBlocked(track) || (track.reverseTitleGuess && blacklist.isBlocked(reversed(track)))) return false;
      if (ageRestricted && track.rating !== 'clean') return false;
      const version = recordings.get(recording);
      if (version === undefined) return includeVersionIds === null;
      // Karaoke Nerds and YouTube have the same videos: it may have come from the other one.
      if (version === 'several' || !generations.has(sourceForVersion(version))) return false;
      return isVersionAllowed(state, version.id, settings);
    });
  }

  /** As this guest sees it: the same recording always has the same id for him. */
  issue(guestId: string, candidate: CatalogCandidate): GuestCatalogItem {
    const { track, source, recording } = candidate;
    const id = this.#results.all(guestId)?.get(recording)?.id ?? randomUUID();
    this.#results.keep(guestId, recording, { id, candidate });
    return { id, title: track.title, artist: track.artist, source, recordingId: recording };
  }

  /** The version that a guest means by the id of a result, or null when it can't be had, or not by this guest. */
  resolve(id: string, guestId: string, state: ShowState, settings: Settings): ResolvedResult | null {
    const results = this.#results.all(guestId)?.values() ?? [];
    const candidate = [...results].find((result) => result.id === id)?.candidate;
    if (!candidate || this.visible(state, [candidate], settings).length === 0) return null;
    const known = libraryRecordings(state.versions).get(candidate.recording);
    if (known !== undefined && known !== 'several') return { version: known, existing: true };
    const { title, artist, rating, source, discoveryOrigin } = candidate.track;
    const version = { id: randomUUID(), title, artist, rating, source, ...(discoveryOrigin && { discoveryOrigin }) };
    return { version, existing: false };
  }
}

const reversed = remembered(({ artist, title }: GuestProviderTrack) => ({ artist: title, title: artist }));
