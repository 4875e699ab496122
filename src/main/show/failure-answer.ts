import type { HostActionResult } from '../../bridges/show.ts';
import { sentenceOf } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';

export type FailedAction = Extract<HostActionResult, { readonly ok: false }>;

export function refused(error: string): FailedAction {
  return { ok: false, error };
}

/** What the host reads when an action broke off; what is no refusal also goes to the error output. */
export function failureAnswer(error: unknown, otherwise: string, reportFault: (error: unknown) => void): FailedAction {
  if (!(error instanceof Refusal)) reportFault(error);
  return refused(sentenceOf(error) || otherwise);
}
