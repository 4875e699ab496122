import { parseShortcuts, type ShortcutActionId, type ShortcutMap } from '../../../../src/domain/settings/shortcuts.ts';

/** The key that is being recorded: in place of one that the action has, or, with null, as a further one. */
export interface ShortcutTarget {
  readonly action: ShortcutActionId;
  readonly place: number | null;
}

/** Refuses a key that is taken, naming who has it. */
export function withShortcut(shortcuts: ShortcutMap, { action, place }: ShortcutTarget, binding: string): ShortcutMap {
  const bindings = shortcuts[action];
  const changed = place === null ? [...bindings, binding] : bindings.with(place, binding);
  return parseShortcuts({ ...shortcuts, [action]: changed });
}

export function withoutShortcut(shortcuts: ShortcutMap, action: ShortcutActionId, place: number): ShortcutMap {
  return { ...shortcuts, [action]: shortcuts[action].toSpliced(place, 1) };
}

export function areSameShortcuts(one: ShortcutMap, other: ShortcutMap): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}
