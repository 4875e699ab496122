import type { MouseEvent, Ref } from 'react';
import type { ShortcutActionId } from '../../../../src/domain/settings/shortcuts.ts';
import { IconButton } from '../../components/button.tsx';
import type { IconName } from '../../components/icon.tsx';
import { useHostState } from '../host/host.ts';
import { shortcutHint } from '../host/shortcuts.ts';
import styles from './transport-button.module.css';

export interface TransportButtonProps {
  readonly icon: IconName;
  readonly label: string;
  /** Whose keys the tip names; null: it has none. */
  readonly action: ShortcutActionId | null;
  /** What the tip says in place of the label and its keys; null: those. */
  readonly tip?: string | null;
  readonly isOff: boolean;
  readonly isMain?: boolean;
  readonly onPress: (event: MouseEvent) => unknown;
  readonly ref?: Ref<HTMLButtonElement>;
}

/** Keeps the focus while it can't be pressed: each press makes the window busy for a moment. */
export function TransportButton({ icon, label, action, tip, isOff, isMain, onPress, ref }: TransportButtonProps) {
  const hint = useHostState((state) => (action ? shortcutHint(state.shortcuts, label, action) : label));
  return (
    <IconButton
      ref={ref}
      className={isMain ? styles.main : styles.button}
      icon={icon}
      label={label}
      tip={tip ?? hint}
      aria-disabled={isOff || undefined}
      onClick={(event) => isOff || onPress(event)}
    />
  );
}
