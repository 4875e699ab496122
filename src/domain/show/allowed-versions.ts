/*
 * Decides which library versions a show may use, from three sources: the version's own removal
 * mark, the policy of the show and the blacklists in the settings. Single versions and the whole
 * visible list go through the same check, so both give the same answer. The filtered list is
 * remembered by the identity of its inputs.
 */
import type { Settings } from '../settings/settings.ts';
import type { SongBlacklistMatcher } from '../songs/blacklist-matcher.ts';
import { compileSongBlacklist } from '../songs/blacklist-matcher.ts';
import type { LibraryVersion } from '../songs/library-version.ts';
import { byId, ids } from './keyed-lists.ts';
import type { ShowPolicy, ShowState } from './state.ts';

/** True when a version may be queued and played. */
export function allowedVersion(
  { policy }: Pick<ShowState, 'policy'>,
  version: LibraryVersion | undefined,
  blacklist: SongBlacklistMatcher,
): version is LibraryVersion {
  // The test for undefined has to come first, as the later ones read the version.
  return (
    version !== undefined &&
    version.removedFromLibrary !== true &&
    allowedByPolicy(policy, version) &&
    !blacklist.isBlocked(version)
  );
}

export function allowedByPolicy(policy: ShowPolicy, version: LibraryVersion): boolean {
  // An exclusion wins over an inclusion. Null as the inclusion list sets no limit, and under an
  // age restriction a version without a rating is shut out like one with another rating than
  // 'clean'.
  return (
    !ids.has(policy.excludeVersionIds, version.id) &&
    (policy.includeVersionIds === null || ids.has(policy.includeVersionIds, version.id)) &&
    (!policy.ageRestricted || version.rating === 'clean')
  );
}

export function isVersionAllowed(state: ShowState, versionId: string, settings: Partial<Settings> = {}): boolean {
  return allowedVersion(state, byId.find(state.versions, versionId), blacklistOf(settings));
}

type Allowed = WeakMap<SongBlacklistMatcher, readonly LibraryVersion[]>;

/** By library and policy: most changes of a show leave both as they are. */
const remembered = new WeakMap<readonly LibraryVersion[], WeakMap<ShowPolicy, Allowed>>();

/** The same list for as long as library, policy and blacklists are the same. */
export function visibleVersions(
  { versions, policy }: Pick<ShowState, 'versions' | 'policy'>,
  settings: Partial<Settings> = {},
): readonly LibraryVersion[] {
  const blacklist = blacklistOf(settings);
  // Found by object identity, not by content: a library or policy changed in place would still get
  // its old list, so changes must come as new objects.
  const known = remembered.get(versions)?.get(policy)?.get(blacklist);
  if (known) return known;
  const visible = versions.filter((version) => allowedVersion({ policy }, version, blacklist));
  const ofLibrary = remembered.get(versions) ?? new WeakMap<ShowPolicy, Allowed>();
  const ofPolicy = ofLibrary.get(policy) ?? new WeakMap();
  // Weak keys let a remembered list go once its library, policy or matcher is no longer used
  // elsewhere.
  remembered.set(versions, ofLibrary.set(policy, ofPolicy.set(blacklist, visible)));
  return visible;
}

export function blacklistOf(settings: Partial<Settings>): SongBlacklistMatcher {
  return compileSongBlacklist({
    songBlacklist: settings.songBlacklist ?? [],
    artistBlacklist: settings.artistBlacklist ?? [],
  });
}
