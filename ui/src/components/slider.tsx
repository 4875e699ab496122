/*
 * Draws a native range input and hands the filled share of its track to the stylesheet as `--at`,
 * from 0 to 1.
 */
import type { ComponentProps, CSSProperties } from 'react';
import { classNames } from './class-names.ts';
import styles from './slider.module.css';

/** What moves a slider that has the focus. */
export const SLIDER_KEYS: readonly string[] = [
  ...['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown'],
  ...['PageUp', 'PageDown', 'Home', 'End'],
];

export interface SliderProps extends Omit<ComponentProps<'input'>, 'value' | 'min' | 'max'> {
  readonly value: number;
  readonly min: number;
  readonly max: number;
}

/** What has been played or turned up is accent. */
export function Slider({ value, min, max, className, ...rest }: SliderProps) {
  // From 20 to 40, a value of 30 gives 0.5, while 50 is clamped to 40 and gives 1. An empty range
  // gives 0 instead of a division by zero.
  const share = max > min ? (Math.min(Math.max(value, min), max) - min) / (max - min) : 0;
  return (
    <input
      type="range"
      className={classNames(styles.slider, className)}
      style={{ '--at': share } as CSSProperties}
      value={value}
      min={min}
      max={max}
      {...rest}
    />
  );
}
