/*
 * Decides whether a song may start, resume or be played at once, and answers with the text for the
 * host or null for yes. The functions only read the state and settings they are given, so an
 * answer holds for that moment only.
 */
import type { Settings } from '../../domain/settings/settings.ts';
import { blacklistOf, isVersionAllowed } from '../../domain/show/allowed-versions.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { stagedRequest } from '../../domain/show/staged-request.ts';
import type { ShowState } from '../../domain/show/state.ts';

/** Why the staged song may not start; null: it may. `expectedRequestId`: the one that the host saw; null: any. */
export function startRefusal(state: ShowState, settings: Settings, expectedRequestId: string | null): string | null {
  const staged = stagedRequest(state);
  // With r1 staged, an expected r2 is refused, while null or r1 goes on to the policy check.
  // Nothing staged is refused in either case.
  if (staged?.status !== 'staged' || (expectedRequestId !== null && staged.id !== expectedRequestId)) {
    return 'The next song changed or is no longer available. Review the queue and press Play.';
  }
  return isVersionAllowed(state, staged.versionId, settings)
    ? null
    : 'The next song is unavailable under the current policy. Change the queue or policy before starting.';
}

/**
 * Asks only the blacklist, not `isVersionAllowed` as the other two do. Without a playback, or when
 * its request or version is no longer found, nothing is refused.
 */
export function resumeRefusal({ playback, requests, versions }: ShowState, settings: Settings): string | null {
  const request = playback ? byId.find(requests, playback.requestId) : undefined;
  const version = request && byId.find(versions, request.versionId);
  return version && blacklistOf(settings).isBlocked(version)
    ? 'The current song or artist is blacklisted in Preferences. Remove the rule before resuming.'
    : null;
}

export function playNowRefusal(state: ShowState, settings: Settings, versionId: string): string | null {
  return isVersionAllowed(state, versionId, settings) ? null : 'The song is unavailable under the current show policy.';
}
