/*
 * Replaces the show's policy and ends a promotion that the new policy forbids. An invalid policy
 * is refused before a new state is built.
 */
import { allowedVersion } from './allowed-versions.ts';
import type { CommandOf } from './commands.ts';
import type { CommandContext } from './context.ts';
import { byId } from './keyed-lists.ts';
import { CommandRefusal } from './refusal.ts';
import type { ShowState } from './state.ts';
import { validPolicy } from './valid-policy.ts';

/** The staged and the current song stay: their next start or resume is refused if the policy forbids them. */
export function setPolicy(
  state: ShowState,
  { policy }: CommandOf<'setPolicy'>,
  { blacklist }: CommandContext,
): ShowState {
  if (!validPolicy(policy)) throw new CommandRefusal('INVALID', 'Invalid policy');
  const { ageRestricted, includeVersionIds, excludeVersionIds } = policy;
  // The lists are copied, so a later change to the command's arrays can't reach the state. A null
  // includeVersionIds stays null.
  const changed: ShowState = {
    ...state,
    policy: {
      ageRestricted,
      includeVersionIds: includeVersionIds && [...includeVersionIds],
      excludeVersionIds: [...excludeVersionIds],
    },
  };
  const promoted = byId.find(state.requests, state.promotedRequestId ?? '');
  if (promoted === undefined) return changed;
  // Passes the changed state, so that the new policy decides and not the one it replaces.
  const isAllowed = allowedVersion(changed, byId.find(state.versions, promoted.versionId), blacklist);
  return isAllowed ? changed : { ...changed, promotedRequestId: null };
}
