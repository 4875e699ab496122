import type { Settings, SettingsPatch } from '../../../../src/domain/settings/settings.ts';

/** Preferences being edited: nothing of it counts before it is saved. */
export interface PreferencesEdit {
  /** What the edit began with. */
  readonly baseline: Settings;
  readonly draft: Settings;
}

/** What the application's menu changes at once, also while Preferences is open. Each row changes as a whole. */
const CHANGED_FROM_OUTSIDE: readonly (readonly (keyof Settings)[])[] = [
  ['appearance'],
  ['accentColor'],
  ['fontFamily'],
  ['layout', 'hostWorkspaceViewName', 'hostPreviewPosition', 'hostVisiblePanels', 'hostPanelSizes'],
];

/** Takes over what was changed elsewhere meanwhile, so that it is no change of this edit. */
export function takeOutsideChanges(edit: PreferencesEdit, before: Settings, now: Settings): PreferencesEdit {
  const changed = CHANGED_FROM_OUTSIDE.filter((keys) => keys.some((key) => !isSame(before[key], now[key]))).flat();
  if (changed.length === 0) return edit;
  const taken = pick(now, changed);
  return { baseline: { ...edit.baseline, ...taken }, draft: { ...edit.draft, ...taken } };
}

/** Only what this edit changed: what somebody else changed meanwhile is never written back. */
export function changesOf({ baseline, draft }: PreferencesEdit): SettingsPatch {
  return pick(
    draft,
    KEYS(draft).filter((key) => !isSame(baseline[key], draft[key])),
  );
}

const KEYS = (settings: Settings) => Object.keys(settings) as (keyof Settings)[];

function pick(settings: Settings, keys: readonly (keyof Settings)[]): SettingsPatch {
  return Object.fromEntries(keys.map((key) => [key, settings[key]]));
}

function isSame(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}
