import { type KeyboardEvent, type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react';
import { classNames } from './class-names.ts';
import styles from './dialog.module.css';
import { focusAnew } from './focus-anew.ts';
import { keepFocus } from './keep-focus.ts';

export interface DialogProps {
  readonly title: string;
  /** Under the title: what it is about. */
  readonly subject?: ReactNode;
  /** Beside the title. */
  readonly tools?: ReactNode;
  /** What Escape does; null: nothing, now or ever. */
  readonly onCancel: (() => void) | null;
  /** Enter in a field, or the button of the type "submit". */
  readonly onSubmit?: () => void;
  /** In pixels, 440 by itself. */
  readonly width?: number;
  /** As high as the window allows, whatever it holds: a part of its content scrolls. */
  readonly tall?: boolean;
  readonly children: ReactNode;
}

/** Modal for as long as it is drawn. The focus goes to what has `autoFocus`, else to its first control. */
export function Dialog({
  title,
  subject,
  tools,
  onCancel,
  onSubmit,
  width = 440,
  tall = false,
  children,
}: DialogProps) {
  const dialog = useRef<HTMLDialogElement>(null);
  const titleId = useId();
  // What a closed dialog holds can't take the focus: its content comes once it is open.
  const [open, setOpen] = useState(false);
  useLayoutEffect(() => {
    const element = dialog.current;
    element?.showModal();
    setOpen(true);
    return () => {
      element?.close();
      focusAnew(document.activeElement);
    };
  }, []);
  useLayoutEffect(() => {
    if (!open || document.activeElement !== dialog.current) return;
    dialog.current?.querySelector<HTMLElement>(':is(input, select, textarea, button):enabled')?.focus();
  }, [open]);

  const keyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented || event.nativeEvent.isComposing) return;
    // It closes the open list of a select.
    if (event.target instanceof HTMLOptionElement) return;
    event.preventDefault();
    onCancel?.();
  };
  return (
    <dialog
      ref={dialog}
      closedby="none"
      className={styles.dialog}
      style={{ width }}
      aria-labelledby={titleId}
      onKeyDown={keyDown}
    >
      {open && (
        <form
          ref={keepFocus}
          noValidate
          className={classNames(styles.form, tall && styles.tall)}
          onSubmit={(event) => {
            event.preventDefault();
            onSubmit?.();
          }}
        >
          <header>
            <div className={styles.title}>
              <h2 id={titleId}>{title}</h2>
              {tools}
            </div>
            {subject && <p className={styles.subject}>{subject}</p>}
          </header>
          {children}
        </form>
      )}
    </dialog>
  );
}

interface DialogButtonsProps {
  /** What went wrong. Where something can, it has its place also while it is empty, so that nothing jumps. */
  readonly problem?: string;
  readonly children: ReactNode;
}

/** The last line of a dialog, the main action last. */
export function DialogButtons({ problem, children }: DialogButtonsProps) {
  return (
    <footer className={styles.buttons}>
      {problem !== undefined && (
        <p className={styles.problem} role="alert">
          {problem}
        </p>
      )}
      {children}
    </footer>
  );
}
