/*
 * Checks a host's policy for a show and returns just its three fields, or null if one of them is
 * unfit.
 */
import { isRecord } from '../../shared/record.ts';
import { shortString } from '../../shared/short-string.ts';
import type { ShowPolicy } from '../show/state.ts';

export const MAX_POLICY_IDS = 10000;

export function parseHostPolicy(value: unknown): ShowPolicy | null {
  if (!isRecord(value)) return null;
  const { ageRestricted, includeVersionIds, excludeVersionIds } = value;
  if (typeof ageRestricted !== 'boolean') return null;
  // Null and an empty list are both accepted here and stay distinct in the result. The exclusion
  // list can't be null.
  if (includeVersionIds !== null && !isVersionIdList(includeVersionIds)) return null;
  if (!isVersionIdList(excludeVersionIds)) return null;
  return { ageRestricted, includeVersionIds, excludeVersionIds };
}

function isVersionIdList(value: unknown): value is readonly string[] {
  return Array.isArray(value) && value.length <= MAX_POLICY_IDS && value.every(shortString);
}
