/** A message box on its way to the window that draws it. */
export interface DrawnMessageBox {
  readonly kind: 'none' | 'information' | 'question' | 'warning' | 'error';
  /** A data address, shown in place of the sign of the kind; null: none. */
  readonly picture: string | null;
  readonly title: string;
  readonly message: string;
  readonly detail: string;
  /** At least one. */
  readonly buttons: readonly string[];
  /** Index of the button that Enter presses. */
  readonly default: number;
  /** Index that Escape and the closing of the box give. */
  readonly cancel: number;
  /** True in a small window of its own, which it fills. */
  readonly alone: boolean;
}
