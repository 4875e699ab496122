import { cloneElement, type FocusEvent, type ReactElement, useId, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { type Place, placeTip } from './place-tip.ts';
import styles from './tooltip.module.css';

export interface TooltipProps {
  readonly text: string;
  /** The control that it explains. */
  readonly children: ReactElement<{ readonly 'aria-describedby'?: string | undefined }>;
}

export function Tooltip({ text, children }: TooltipProps) {
  const [hovered, setHovered] = useState(false);
  const [focused, setFocused] = useState(false);
  const [dismissed, setDismissed] = useState(false);
  const wrapper = useRef<HTMLSpanElement>(null);
  const pressed = useRef(false);
  const id = useId();
  const shown = (hovered || focused) && !dismissed && text !== '';
  const descriptions = [children.props['aria-describedby'], shown ? id : undefined].filter(Boolean).join(' ');

  const enter = (set: (value: boolean) => void) => {
    setDismissed(false);
    set(true);
  };
  const leaveFocus = (event: FocusEvent) => {
    if (!event.currentTarget.contains(event.relatedTarget)) setFocused(false);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches what happens to the control inside.
    <span
      ref={wrapper}
      className={styles.wrapper}
      onPointerEnter={() => enter(setHovered)}
      onPointerLeave={() => setHovered(false)}
      onPointerDown={({ pointerType }) => {
        // It would lie over what comes of the press. A finger can't point, so what it presses shows its tip.
        setDismissed(true);
        pressed.current = pointerType !== 'touch';
      }}
      onPointerUp={() => {
        pressed.current = false;
      }}
      onFocus={() => pressed.current || enter(setFocused)}
      onBlur={leaveFocus}
    >
      {cloneElement(children, { 'aria-describedby': descriptions || undefined })}
      {shown && wrapper.current && (
        <Bubble id={id} text={text} anchor={wrapper.current} onDismiss={() => setDismissed(true)} />
      )}
    </span>
  );
}

interface BubbleProps {
  readonly id: string;
  readonly text: string;
  readonly anchor: HTMLElement;
  readonly onDismiss: () => void;
}

function Bubble({ id, text, anchor, onDismiss }: BubbleProps) {
  const bubble = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<Place | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has another size.
  useLayoutEffect(() => {
    const update = () => {
      if (!bubble.current) return;
      const { offsetWidth: width, offsetHeight: height } = bubble.current;
      setPlace(placeTip(anchor.getBoundingClientRect(), { width, height }, { width: innerWidth, height: innerHeight }));
    };
    // In the top layer it also stands above popups. While one of them closes and hands the focus back, nothing may open.
    const opening = requestAnimationFrame(() => {
      bubble.current?.showPopover();
      update();
    });
    addEventListener('resize', update);
    addEventListener('scroll', update, true);
    return () => {
      cancelAnimationFrame(opening);
      removeEventListener('resize', update);
      removeEventListener('scroll', update, true);
    };
  }, [anchor, text]);

  useLayoutEffect(() => {
    const dismiss = ({ key, target }: KeyboardEvent) => {
      // It may lie over the field that is typed in while the pointer rests.
      const isElsewhere = target instanceof Node && !anchor.contains(target);
      if (key === 'Escape' || isElsewhere) onDismiss();
    };
    addEventListener('keydown', dismiss, true);
    return () => removeEventListener('keydown', dismiss, true);
  }, [anchor, onDismiss]);

  // Everything outside a modal dialog is dead, for a screen reader too.
  return createPortal(
    <div
      ref={bubble}
      id={id}
      role="tooltip"
      popover="manual"
      className={styles.bubble}
      style={place ? { left: place.left, top: place.top } : { left: 8, top: 8, visibility: 'hidden' }}
    >
      {text}
    </div>,
    anchor.closest('dialog:modal') ?? document.body,
  );
}
