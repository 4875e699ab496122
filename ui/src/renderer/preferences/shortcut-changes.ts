import {
  parseShortcuts,
  type ShortcutAction,
  type ShortcutActionId,
  type ShortcutMap,
} from '../../../../src/domain/settings/shortcuts.ts';

/** The key that is being recorded: in place of one that the action has, or, with null, as a further one. */
export interface ShortcutTarget {
  readonly action: ShortcutActionId;
  readonly place: number | null;
}

/** Refuses a key that one of the offered actions has, naming it. */
export function withShortcut(
  shortcuts: ShortcutMap,
  { action, place }: ShortcutTarget,
  binding: string,
  offered: readonly ShortcutAction[],
): ShortcutMap {
  const bindings = shortcuts[action];
  const changed = place === null ? [...bindings, binding] : bindings.with(place, binding);
  const kept = Object.entries(shortcuts).map(([id, keys]) => {
    const isOffered = offered.some((one) => one.id === id);
    return [id, isOffered ? keys : keys.filter((key) => key !== binding)];
  });
  return parseShortcuts({ ...Object.fromEntries(kept), [action]: changed });
}

export function withoutShortcut(shortcuts: ShortcutMap, action: ShortcutActionId, place: number): ShortcutMap {
  return { ...shortcuts, [action]: shortcuts[action].toSpliced(place, 1) };
}

export function areSameShortcuts(one: ShortcutMap, other: ShortcutMap): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}
