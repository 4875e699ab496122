/**
 * Narrows an unknown value to one of two exact, case-sensitive names.
 */
export type YtDlpChannel = 'stable' | 'nightly';

export function isYtDlpChannel(value: unknown): value is YtDlpChannel {
  return value === 'stable' || value === 'nightly';
}
