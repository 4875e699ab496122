/*
 * Checks an unknown value as a show's policy, where `includeVersionIds` may be null but
 * `excludeVersionIds` must be a list, even if empty.
 */
import { isRecord } from '../../shared/record.ts';
import { isBoolean, isListOf, nonempty } from './field-checks.ts';
import type { ShowPolicy } from './state.ts';

export function validPolicy(value: unknown): value is ShowPolicy {
  return (
    isRecord(value) &&
    isBoolean(value.ageRestricted) &&
    (value.includeVersionIds === null || isListOf(value.includeVersionIds, nonempty)) &&
    isListOf(value.excludeVersionIds, nonempty)
  );
}
