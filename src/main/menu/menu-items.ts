/*
 * Makes the items that the application menu consists of, and names the actions they send. A
 * dispatch function goes into `itemMakers` once; the makers it returns wrap an action in the
 * item's `choose`, so whoever shows the menu needs to know neither the action nor who performs it.
 * The items are plain data whose state is settled when they are made: to grey one out or mark it,
 * make the menu again.
 */
import type { HostAction } from '../../bridges/shell.ts';
import type { HostPanel } from '../../domain/settings/host-layout.ts';
import type { MenuCommand, MenuItem, StandardRole } from '../../platform/menus.ts';
import type { LiveQueueAction } from '../rooms/internet-room.ts';

export type QueueDisplayAction = 'open' | 'move' | 'toggleFullscreen' | 'previousPage' | 'nextPage';

/** What the main process does itself. */
type MainAction =
  | 'about'
  | 'aboutPublisher'
  | 'documentation'
  | 'exportConfiguration'
  | 'importConfiguration'
  | 'resetVisiblePanels'
  | 'showHostWindow'
  | 'whatsNew'
  | 'zoomIn'
  | 'zoomOut'
  | 'resetZoom';

export type ApplicationMenuAction =
  | HostAction
  | MainAction
  | { readonly type: 'liveQueue'; readonly action: LiveQueueAction }
  | { readonly type: 'queueDisplay'; readonly action: QueueDisplayAction }
  | { readonly type: 'togglePanel'; readonly id: HostPanel };

export type DispatchMenuAction = (action: ApplicationMenuAction) => void;

const separator: MenuItem = { type: 'separator' };

export function itemMakers(dispatch: DispatchMenuAction) {
  // The spread of `differences` comes last, so what a maker passes replaces the defaults: `zoom`
  // keeps `enabled: true` but puts its keys over `shortcut: null`.
  const make = (
    action: ApplicationMenuAction,
    differences: Pick<MenuCommand, 'type' | 'label'> & Partial<MenuCommand>,
  ): MenuItem => ({ enabled: true, checked: false, shortcut: null, choose: () => dispatch(action), ...differences });
  return {
    item: (label: string, action: ApplicationMenuAction, enabled: boolean) =>
      make(action, { type: 'command', label, enabled }),
    radio: (label: string, action: ApplicationMenuAction, checked: boolean) =>
      make(action, { type: 'radio', label, checked }),
    checkbox: (label: string, action: ApplicationMenuAction, checked: boolean) =>
      make(action, { type: 'checkbox', label, checked }),
    /** The only items with keys of their own. */
    zoom: (label: string, action: ApplicationMenuAction, key: string, platform: NodeJS.Platform) =>
      make(action, { type: 'command', label, shortcut: `${platform === 'darwin' ? 'Meta' : 'Control'}+${key}` }),
  };
}

export function submenu(label: string, enabled: boolean, items: readonly MenuItem[]): MenuItem {
  return { type: 'submenu', label, enabled, items };
}

export function standard(...roles: readonly StandardRole[]): readonly MenuItem[] {
  return roles.map((role) => ({ type: 'standard', role }));
}

/** Groups with a line between them, without those of which nothing is left. */
export function grouped(...groups: readonly (readonly MenuItem[])[]): readonly MenuItem[] {
  // Empty groups go first, so that the index counts what remains: from [], [a], [b] come a, a
  // line, b. Counted with the empty group, a would be at index 1 and the menu would open with a
  // line.
  return groups
    .filter((group) => group.length > 0)
    .flatMap((group, index) => (index > 0 ? [separator, ...group] : group));
}
