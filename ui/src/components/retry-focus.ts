import { type RefObject, useLayoutEffect, useRef } from 'react';

/**
 * For the main button of a dialog. What is disabled while an attempt runs loses the focus: when it has failed, this button
 * gets it.
 */
export function useRetryFocus(running: boolean): RefObject<HTMLButtonElement | null> {
  const button = useRef<HTMLButtonElement>(null);
  const wasRunning = useRef(running);
  useLayoutEffect(() => {
    if (wasRunning.current && !running) button.current?.focus();
    wasRunning.current = running;
  }, [running]);
  return button;
}
