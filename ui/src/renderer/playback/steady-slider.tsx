import { Slider, type SliderProps } from '../../components/slider.tsx';
import styles from './steady-slider.module.css';

/**
 * A slider that keeps the focus while it can't be moved. One that is really disabled loses it, and the arrow
 * keys that move it would go elsewhere after the first step.
 */
export function SteadySlider({ isOff, onChange, ...rest }: SliderProps & { readonly isOff: boolean }) {
  return (
    <Slider
      className={styles.steady}
      aria-disabled={isOff || undefined}
      onChange={(event) => isOff || onChange?.(event)}
      {...rest}
    />
  );
}
