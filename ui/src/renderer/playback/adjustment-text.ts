/*
 * Puts a key or tempo adjustment into words for the controls, and reads typed text back into a
 * value. What counts as original, and the range and step in the hint, come from the shared limits.
 * The semitone helpers feed the longer texts, so that sign and plural agree among them. Where a
 * whole adjustment state comes in, its value counts only while that state is ready or applying.
 */
import type { AdjustmentState } from '../../../../src/bridges/track-adjustments.ts';
import {
  type AdjustmentKind,
  isAdjustment,
  TRACK_ADJUSTMENT_LIMITS,
} from '../../../../src/shared/track-adjustments.ts';

export const ADJUSTMENT_TEXTS = {
  key: { label: 'Key', unit: 'Semitones', step: 'one semitone' },
  tempo: { label: 'Tempo', unit: '% of original tempo', step: 'five percentage points' },
} as const;

export type Direction = 'neutral' | 'negative' | 'positive';

export function directionOf(kind: AdjustmentKind, { state, value }: AdjustmentState): Direction {
  const { original } = TRACK_ADJUSTMENT_LIMITS[kind];
  // In any other state the value says nothing about the song, so it gets no direction even if it
  // differs from the original.
  if ((state !== 'ready' && state !== 'applying') || value === original) return 'neutral';
  return value < original ? 'negative' : 'positive';
}

export function signedSemitones(value: number): string {
  if (value === 0) return '0';
  // This is the real minus sign, not a hyphen: -3 gives "−3". typedAdjustment accepts it again.
  return value > 0 ? `+${value}` : `−${-value}`;
}

export function semitoneWord(value: number): string {
  return Math.abs(value) === 1 ? 'semitone' : 'semitones';
}

export function valueText(kind: AdjustmentKind, value: number): string {
  return kind === 'tempo' ? `${value}%` : `${signedSemitones(value)} ${semitoneWord(value)}`;
}

export function describeAdjustment(kind: AdjustmentKind, value: number): string {
  // With an original of 100, a tempo of 85 gives -15, and so "15% slower than original".
  const difference = value - TRACK_ADJUSTMENT_LIMITS[kind].original;
  if (difference === 0) return `Original ${kind}`;
  const size = Math.abs(difference);
  const way =
    kind === 'key'
      ? ` ${semitoneWord(difference)} ${difference < 0 ? 'lower' : 'higher'}`
      : `% ${difference < 0 ? 'slower' : 'faster'}`;
  return `${size}${way} than original`;
}

export function rangeHint(kind: AdjustmentKind): string {
  const { min, max, step } = TRACK_ADJUSTMENT_LIMITS[kind];
  if (kind === 'tempo') return `Enter ${min}% to ${max}% in ${step}-point steps.`;
  return `Enter ${signedSemitones(min)} to ${signedSemitones(max)} in whole semitones.`;
}

/** As typed, also with a real minus sign. Null: no value that the kind may have. */
export function typedAdjustment(kind: AdjustmentKind, text: string): number | null {
  // Number and the pattern below know only the hyphen.
  const typed = text.trim().replace('−', '-');
  // Empty text, "1.5" and "5%" fail the pattern and end as null.
  const value = /^[+-]?\d+$/.test(typed) ? Number(typed) : null;
  return isAdjustment(kind, value) ? value : null;
}

/** For the button's accessible name. */
export function spokenAdjustment(kind: AdjustmentKind, { state, value }: AdjustmentState): string {
  if (state === 'ready' || state === 'applying') return valueText(kind, value);
  if (state === 'checking') return `${kind} availability checking`;
  return `${kind} ${state === 'unconfirmed' ? 'unconfirmed' : 'unavailable'}`;
}
