export type AdjustmentKind = 'key' | 'tempo';

/** Key in semitones from the original, tempo in percent of it. */
export const TRACK_ADJUSTMENT_LIMITS = {
  key: { min: -6, max: 6, step: 1, original: 0 },
  tempo: { min: 75, max: 125, step: 5, original: 100 },
} as const;

export function isAdjustment(kind: AdjustmentKind, value: unknown): value is number {
  const { min, max, step } = TRACK_ADJUSTMENT_LIMITS[kind];
  if (typeof value !== 'number' || !Number.isInteger(value)) return false;
  return value >= min && value <= max && (value - min) % step === 0;
}
