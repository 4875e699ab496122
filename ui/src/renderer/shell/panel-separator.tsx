import { type KeyboardEvent, type PointerEvent, useRef } from 'react';
import { DEFAULT_HOST_PANEL_SIZES, type HostPanelSizes } from '../../../../src/domain/settings/host-layout.ts';
import { classNames } from '../../components/class-names.ts';
import { useHost, useHostState } from '../host/host.ts';
import { panelRanges } from './panel-ranges.ts';
import styles from './panel-separator.module.css';

const STEP = 8;
const LARGE_STEP = 32;

export interface PanelSeparatorProps {
  readonly label: string;
  /** The panel that it makes larger or smaller. */
  readonly panel: keyof HostPanelSizes;
  /** Of the bar itself: a vertical one stands between columns. */
  readonly orientation: 'vertical' | 'horizontal';
  /** The panel lies to the right of the bar or below it, so it grows the other way. */
  readonly reverse: boolean;
  readonly className?: string | undefined;
}

interface Drag {
  readonly pointerId: number;
  readonly start: number;
  readonly startSize: number;
  size: number;
}

export function PanelSeparator({ label, panel, orientation, reverse, className }: PanelSeparatorProps) {
  const { changePanelSize, commitPanelSize } = useHost();
  const { shown, minimum, maximum } = useHostState((state) => panelRanges(state)[panel]);
  const drag = useRef<Drag | null>(null);

  const clamp = (pixels: number) => Math.round(Math.max(minimum, Math.min(maximum, pixels)));
  const placeOf = (event: PointerEvent) => (orientation === 'vertical' ? event.clientX : event.clientY);

  const press = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0 || drag.current) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    // The ring comes with the first key.
    event.currentTarget.focus({ focusVisible: false });
    drag.current = { pointerId: event.pointerId, start: placeOf(event), startSize: shown, size: shown };
  };
  const move = (event: PointerEvent) => {
    if (event.pointerId !== drag.current?.pointerId) return;
    const distance = placeOf(event) - drag.current.start;
    drag.current.size = clamp(drag.current.startSize + (reverse ? -distance : distance));
    changePanelSize(panel, drag.current.size);
  };
  const end = (event: PointerEvent) => {
    if (event.pointerId !== drag.current?.pointerId) return;
    const { size } = drag.current;
    drag.current = null;
    commitPanelSize(panel, size);
  };

  const keyDown = (event: KeyboardEvent<HTMLElement>) => {
    const step = event.shiftKey ? LARGE_STEP : STEP;
    const [back, forward] = orientation === 'vertical' ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown'];
    const sizes: Readonly<Record<string, number>> = {
      [reverse ? back : forward]: shown + step,
      [reverse ? forward : back]: shown - step,
      Home: minimum,
      End: maximum,
    };
    const size = sizes[event.key];
    if (size === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    if (!event.currentTarget.matches(':focus-visible')) {
      event.currentTarget.blur();
      event.currentTarget.focus();
    }
    commitPanelSize(panel, clamp(size));
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved.
    <div
      className={classNames(styles.separator, styles[orientation], className)}
      role="separator"
      tabIndex={0}
      aria-label={label}
      aria-orientation={orientation}
      aria-valuenow={shown}
      aria-valuemin={minimum}
      aria-valuemax={maximum}
      // Else the browser would start to drag the row of a list that has come under the place of the press.
      onMouseDown={(event) => event.preventDefault()}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
      onLostPointerCapture={end}
      onDoubleClick={() => commitPanelSize(panel, clamp(DEFAULT_HOST_PANEL_SIZES[panel]))}
      onKeyDown={keyDown}
    />
  );
}
