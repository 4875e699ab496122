import type { ShortcutMap } from '../domain/settings/shortcuts.ts';
import { listener, request } from './members.ts';

export interface ShortcutsReply {
  readonly shortcuts: ShortcutMap;
  readonly path: string;
  /** Why the file couldn't be read; empty: it could. */
  readonly error: string;
}

export const shortcuts = {
  getShortcuts: request<readonly [], ShortcutsReply>('host:get-shortcuts'),
  saveShortcuts: request<readonly [shortcuts: ShortcutMap], ShortcutMap>('host:save-shortcuts'),
  editShortcutsFile: request<readonly [], void>('host:edit-shortcuts-file'),
  onShortcuts: listener<readonly [shortcuts: ShortcutMap]>('host:shortcuts'),
};
