import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import { canonicalShortcut, formatShortcut } from './key-binding.ts';

export const KARAOKE_PAIR_IMPORT_LABEL = 'Import CD+G / LRC / ZIP';

/**
 * Scopes: "application" works in the host window and on the singer display, "host" in the host window only, "queue"
 * there while the request queue has the focus, "player" on the singer display only.
 *
 * To add a shortcut: its action here, with the keys that it has at first in `DEFAULT_SHORTCUTS`, and what it does in
 * `ui/src/renderer/shell/app-actions.ts`.
 */
export const SHORTCUT_ACTIONS = [
  { id: 'search', label: 'Search Song Library', group: 'Application', scope: 'application' },
  { id: 'preferences', label: 'Open Preferences', group: 'Application', scope: 'application' },
  { id: 'keybindings', label: 'Open Keyboard Shortcuts', group: 'Application', scope: 'application' },
  { id: 'backupShow', label: 'Back Up Show', group: 'Application', scope: 'application' },
  { id: 'restoreShow', label: 'Restore Show Backup', group: 'Application', scope: 'application' },
  { id: 'toggleRemoteRoom', label: 'Toggle Dada Rorav', group: 'Application', scope: 'host' },
  { id: 'toggleHostFullscreen', label: 'Toggle Host Full Screen', group: 'Application', scope: 'host' },
  { id: 'playPause', label: 'Play/Pause', group: 'Playback', scope: 'application' },
  { id: 'previous', label: 'Restart Current Song', group: 'Playback', scope: 'application' },
  { id: 'stop', label: 'Stop', group: 'Playback', scope: 'application' },
  { id: 'skip', label: 'Skip Song', group: 'Playback', scope: 'application' },
  { id: 'seekBackward', label: 'Rewind 10 Seconds', group: 'Playback', scope: 'application' },
  { id: 'seekForward', label: 'Forward 10 Seconds', group: 'Playback', scope: 'application' },
  { id: 'removeRequest', label: 'Remove Selected Queue Request', group: 'Queue', scope: 'queue' },
  { id: 'singerDisplay', label: 'Open Singer Display', group: 'Singer Display', scope: 'application' },
  { id: 'toggleFullscreen', label: 'Toggle Fullscreen', group: 'Singer Display', scope: 'player' },
  { id: 'importVideo', label: 'Import Video File', group: 'Library', scope: 'application' },
  { id: 'importDirectory', label: 'Import Custom Directory', group: 'Library', scope: 'application' },
  { id: 'importCdg', label: KARAOKE_PAIR_IMPORT_LABEL, group: 'Library', scope: 'application' },
  { id: 'appearance', label: 'Open Appearance Preferences', group: 'Appearance', scope: 'application' },
  { id: 'accentColor', label: 'Choose Accent Color', group: 'Appearance', scope: 'application' },
  { id: 'cycleAppearance', label: 'Cycle Appearance', group: 'Appearance', scope: 'application' },
  { id: 'cycleAccent', label: 'Cycle Accent Color', group: 'Appearance', scope: 'application' },
  { id: 'layoutStandard', label: 'Standard Layout', group: 'Layouts', scope: 'application' },
  { id: 'layoutRotation', label: 'Singer Rotation Layout', group: 'Layouts', scope: 'application' },
  { id: 'layoutLibrary', label: 'Song Library Layout', group: 'Layouts', scope: 'application' },
] as const;

export type ShortcutAction = (typeof SHORTCUT_ACTIONS)[number];
export type ShortcutActionId = ShortcutAction['id'];

/** The key bindings of every action, in canonical form and in the order of the actions. */
export type ShortcutMap = Readonly<Record<ShortcutActionId, readonly string[]>>;

export const MAX_SHORTCUTS_PER_ACTION = 16;

export const DEFAULT_SHORTCUTS: ShortcutMap = {
  search: ['Control+KeyF', 'Meta+KeyF'],
  preferences: ['Control+Comma', 'Meta+Comma', 'Alt+Comma'],
  keybindings: ['Control+Slash', 'Meta+Slash', 'F1'],
  backupShow: [],
  restoreShow: [],
  toggleRemoteRoom: ['Control+Alt+KeyR', 'Alt+Meta+KeyR'],
  toggleHostFullscreen: ['F11'],
  playPause: ['Space'],
  previous: [],
  stop: [],
  skip: [],
  seekBackward: [],
  seekForward: [],
  removeRequest: ['Delete'],
  singerDisplay: [],
  toggleFullscreen: ['KeyF', 'Shift+KeyF'],
  importVideo: [],
  importDirectory: [],
  importCdg: [],
  appearance: [],
  accentColor: [],
  cycleAppearance: [],
  cycleAccent: [],
  layoutStandard: [],
  layoutRotation: [],
  layoutLibrary: [],
};

/** Besides search and play/pause, those that had default keys from the first day. */
const FIRST_WITH_KEYS: readonly ShortcutActionId[] = [
  'preferences',
  'keybindings',
  'removeRequest',
  'toggleFullscreen',
];

/** A whole map of bindings from outside. Actions that it leaves out get their defaults. */
export function parseShortcuts(value: unknown): ShortcutMap {
  if (!isRecord(value)) throw new Refusal('Shortcuts must be an object.');
  if (!Object.keys(value).every((key) => Object.hasOwn(DEFAULT_SHORTCUTS, key))) {
    throw new Refusal('Unknown shortcut action.');
  }
  const defaults = defaultsBeside(value);
  const taken = new Map<string, ShortcutAction>();
  const shortcuts: Record<ShortcutActionId, readonly string[]> = { ...DEFAULT_SHORTCUTS };
  for (const action of SHORTCUT_ACTIONS) {
    const bindings = Object.hasOwn(value, action.id) ? value[action.id] : defaults(action.id);
    if (!isBindingList(bindings)) {
      throw new Refusal(`${action.label} must have between 0 and ${MAX_SHORTCUTS_PER_ACTION} bindings.`);
    }
    shortcuts[action.id] = bindings.map((written) => {
      const binding = canonicalShortcut(written);
      const owner = taken.get(binding);
      if (owner) {
        throw new Refusal(
          `Conflicting shortcut ${formatShortcut(binding)}: ${owner.label} and ${action.label}. Remove or change one binding.`,
        );
      }
      taken.set(binding, action);
      return binding;
    });
  }
  return shortcuts;
}

/**
 * A file written before an action existed may use the keys that are now its default. What the host wrote wins: for
 * search and play/pause against every default, for all actions against those that came later.
 */
function defaultsBeside(value: Readonly<Record<string, unknown>>): (id: ShortcutActionId) => readonly string[] {
  const written = new Set(Object.values(value).filter(Array.isArray).flat(1));
  const first = new Set(
    [value.search, value.playPause].filter(isBindingList).flatMap((bindings) => bindings.map(canonicalShortcut)),
  );
  return (id) => {
    if (id === 'search' || id === 'playPause') return DEFAULT_SHORTCUTS[id];
    const cameLater = !FIRST_WITH_KEYS.includes(id);
    return DEFAULT_SHORTCUTS[id].filter((binding) => !first.has(binding) && !(cameLater && written.has(binding)));
  };
}

function isBindingList(value: unknown): value is readonly unknown[] {
  return Array.isArray(value) && value.length <= MAX_SHORTCUTS_PER_ACTION;
}
