import { foldSearchText, searchTerms } from '../../../domain/library/search-text.ts';
import { allowedVersion, blacklistOf } from '../../../domain/show/allowed-versions.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { sourceForVersion, sourceIsVisible, type VersionSourceId } from '../../../domain/songs/version-source.ts';
import { isWireId } from '../../../remote/credentials.ts';
import { isGuestName, isGuestText, MAX_GUEST_TEXT } from '../../../remote/guest-text.ts';
import { dropOldest } from './drop-oldest.ts';
import type { GuestAccess } from './guest-access.ts';
import { JoinedTexts } from './joined-texts.ts';

/** More than a room has guests: each phone repeats the search that stands in its field. */
const MOST_SEARCHES = 250;
/** With more changes to the library than this, it is quicker to search again. */
const MOST_CHANGES = 20;

/**
 * The songs of the library that guests may ask for, in its order. Phones ask all the time, mostly for the same again, and
 * little changes in between: so only the songs that changed are looked at anew, and what was found stays, as the same list,
 * until a song that belongs to it changes.
 */
export class GuestSongs {
  readonly #access: Pick<GuestAccess, 'state' | 'settings'>;
  readonly #sources: () => readonly VersionSourceId[];
  /** By which the songs were chosen. */
  #rules: readonly unknown[] = [];
  #versions: readonly LibraryVersion[] = [];
  /** What each version is found by; null: it isn't for guests. */
  readonly #texts: (string | null)[] = [];
  /** The same; null: something has changed since. */
  #joined: JoinedTexts | null = null;
  /** By the words that were looked for, the latest last. */
  readonly #found = new Map<string, readonly LibraryVersion[]>();

  /** `sources`: those whose songs are listed. */
  constructor(access: Pick<GuestAccess, 'state' | 'settings'>, sources: () => readonly VersionSourceId[]) {
    this.#access = access;
    this.#sources = sources;
  }

  /** What `find` gives, from `offset` on and no more than so many. */
  part(query: string, offset: number, most: number): readonly LibraryVersion[] {
    if (query !== '') return this.find(query).slice(offset, offset + most);
    this.#follow();
    const part: LibraryVersion[] = [];
    let passed = 0;
    for (let place = 0; place < this.#versions.length && part.length < most; place += 1) {
      const version = this.#versions[place];
      if (!version || this.#texts[place] === null) continue;
      if (passed === offset) part.push(version);
      else passed += 1;
    }
    return part;
  }

  /** Those in whose artist or title each word of the query stands; all without one. */
  find(query: string): readonly LibraryVersion[] {
    this.#follow();
    const terms = termsOf(query);
    const key = terms.join(' ');
    const found = this.#found.get(key) ?? this.#search(terms);
    this.#found.delete(key);
    this.#found.set(key, found);
    dropOldest(this.#found, MOST_SEARCHES);
    return found;
  }

  #search(terms: readonly string[]): readonly LibraryVersion[] {
    if (terms.length === 0) return this.#versions.filter((_, place) => this.#texts[place] !== null);
    this.#joined ??= new JoinedTexts(this.#texts.map((text) => text ?? ''));
    return this.#joined.find(terms).flatMap((place) => this.#versions[place] ?? []);
  }

  #follow(): void {
    const state = this.#access.state();
    const settings = this.#access.settings();
    const { sourceVisibility } = settings;
    const sources = this.#sources();
    const blacklist = blacklistOf(settings);
    const rules = [state.policy, blacklist, JSON.stringify([sourceVisibility, sources])];
    const { versions } = state;
    const hasNewRules = rules.some((rule, place) => rule !== this.#rules[place]);
    if (!hasNewRules && versions === this.#versions) return;

    const textOf = (version: LibraryVersion) => {
      const isOffered = sources.includes(sourceForVersion(version)) && sourceIsVisible(version, sourceVisibility);
      if (!isOffered || !isFit(version) || !allowedVersion(state, version, blacklist)) return null;
      return foldSearchText(`${version.artist} ${version.title}`);
    };
    const changed = this.#texts.splice(versions.length);
    versions.forEach((version, place) => {
      if (!hasNewRules && version === this.#versions[place]) return;
      const text = textOf(version);
      changed.push(this.#texts[place] ?? null, text);
      this.#texts[place] = text;
    });
    this.#rules = rules;
    this.#versions = versions;
    if (changed.length > 0) this.#joined = null;
    this.#forget(changed);
  }

  /** What one of these texts belongs to. */
  #forget(texts: readonly (string | null)[]): void {
    if (texts.length > 2 * MOST_CHANGES) this.#found.clear();
    for (const key of this.#found.keys()) {
      const terms = termsOf(key);
      if (texts.some((text) => hasTerms(text, terms))) this.#found.delete(key);
    }
  }
}

/** Phones refuse the whole page that any other song stands on. */
function isFit({ id, artist, title }: LibraryVersion): boolean {
  return isWireId(id) && isGuestName(title, MAX_GUEST_TEXT) && isGuestText(artist, MAX_GUEST_TEXT);
}

/** Each once: a query of a hundred times the same letter would hold the main loop up. */
function termsOf(query: string): readonly string[] {
  return [...new Set(searchTerms(query))];
}

function hasTerms(text: string | null | undefined, terms: readonly string[]): boolean {
  return typeof text === 'string' && terms.every((term) => text.includes(term));
}
