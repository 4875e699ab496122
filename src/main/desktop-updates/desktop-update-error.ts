/*
 * Gives each way an update can fail a code and a fixed sentence. Callers branch on the code, the
 * sentence becomes the message of the Refusal, and the underlying error goes along as its cause.
 */
import { Refusal } from '../../shared/refusal.ts';

const MESSAGES = {
  configuration: 'Desktop updates are unavailable for this configuration.',
  unavailable: 'The release service is unavailable. Try again later.',
  manifest: 'The update information could not be verified.',
  artifact: 'The downloaded update could not be verified.',
  cancelled: 'The update operation was cancelled.',
  cache: 'The update cache could not be read or written safely.',
  installation: 'The installed AppImage could not be replaced safely.',
} as const;

export type DesktopUpdateFailure = keyof typeof MESSAGES;

export class DesktopUpdateError extends Refusal {
  readonly code: DesktopUpdateFailure;

  constructor(code: DesktopUpdateFailure, cause: unknown = null) {
    super(MESSAGES[code], { cause });
    this.code = code;
  }
}

/** Whatever isn't told apart yet gets this code. */
export function asUpdateError(error: unknown, code: DesktopUpdateFailure): DesktopUpdateError {
  return error instanceof DesktopUpdateError ? error : new DesktopUpdateError(code, error);
}

/**
 * Meant for the moment after an await: it turns an abort into the code 'cancelled', so the steps
 * that follow don't run.
 */
export function throwIfCancelled(signal: AbortSignal): void {
  if (signal.aborted) throw new DesktopUpdateError('cancelled', signal.reason);
}
