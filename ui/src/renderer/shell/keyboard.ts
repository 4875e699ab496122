/*
 * Turns key presses in the page into application actions. A single keydown listener describes
 * where the focus is, hands that with the chord and the current state to a function without side
 * effects, and performs the action that comes back. The browser's own handling is stopped only
 * when there is such an action, so an unclaimed key still reaches the field or button that has the
 * focus.
 */
import { isTextEditingKey, type KeyChord, shortcutMatches } from '../../../../src/domain/settings/key-chord.ts';
import {
  SHORTCUT_ACTIONS,
  type ShortcutAction,
  type ShortcutActionId,
} from '../../../../src/domain/settings/shortcuts.ts';
import { SLIDER_KEYS } from '../../components/slider.tsx';
import { dialogsThat, isAnyOpen } from '../host/dialogs.ts';
import type { Host } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';
import { silencesRoom } from '../playback/can-play.ts';
import { performAppAction } from './app-actions.ts';

/** Where the focus is, as far as it matters to a key. */
export interface KeyFocus {
  readonly inField: boolean;
  readonly onButton: boolean;
  readonly inQueue: boolean;
}

const ANYWHERE: readonly ShortcutActionId[] = [
  'search',
  'preferences',
  'keybindings',
  'appearance',
  'accentColor',
  'toggleHostFullscreen',
];
/** While one of these is open, keys don't reach the show. */
const BLOCKING_DIALOGS = dialogsThat({
  hostSetup: false,
  preferences: true,
  saveView: false,
  visiblePanels: false,
  editRequest: true,
  addToQueue: true,
  addToPlaylist: true,
  editSong: true,
  missingFiles: false,
  libraryFiles: false,
  question: true,
});

/** The action that a key press asks for now; null: the key is somebody else's. */
export function actionOfKey(
  chord: KeyChord,
  { inField, onButton, inQueue }: KeyFocus,
  state: Pick<HostState, 'shortcuts' | 'dialogs' | 'actionsRunning' | 'show'>,
): ShortcutActionId | null {
  if (inField && isTextEditingKey(chord)) return null;
  const isMeantHere = ({ scope }: ShortcutAction) =>
    scope === 'application' || scope === 'host' || (scope === 'queue' && inQueue);
  // The first match in the list wins, so its order decides when two actions share a chord. A queue
  // action counts only while the focus is within the queue.
  const action = SHORTCUT_ACTIONS.find(
    (candidate) => isMeantHere(candidate) && shortcutMatches(state.shortcuts, candidate.id, chord),
  );
  if (!action) return null;
  const taken = inField || onButton;
  // Shift alone isn't enough: Shift+Enter stays with a focused button, while Ctrl+Enter or F5 goes
  // on to the checks below.
  if (taken && !(chord.control || chord.meta || chord.alt || /^F\d+$/.test(chord.code))) return null;
  if (ANYWHERE.includes(action.id)) return action.id;
  // What is left acts on the show, so not even a chord with Ctrl gets it from a field or a button.
  if (taken || isAnyOpen(state.dialogs, BLOCKING_DIALOGS)) return null;
  return state.actionsRunning > 0 && !silencesRoom(state, action.id) ? null : action.id;
}

/** A slider takes the keys that move it, and no letters. */
function isInField(target: Element, key: string): boolean {
  if (target.matches('input[type=range]')) return SLIDER_KEYS.includes(key);
  return (
    target.matches('input, textarea, select, option') || (target instanceof HTMLElement && target.isContentEditable)
  );
}

export function listenToKeys(host: Host): void {
  addEventListener('keydown', (event) => {
    const { target, code, ctrlKey: control, altKey: alt, shiftKey: shift, metaKey: meta } = event;
    // A key that is held down acts once, and keys that compose a character belong to the input
    // method.
    if (event.defaultPrevented || event.repeat || event.isComposing || !(target instanceof Element)) return;
    if (target.closest('[data-shortcut-capture]')) return;
    const focus = {
      inField: isInField(target, event.key),
      onButton: target.matches('button, summary, a[href]'),
      inQueue: target.closest('[data-shortcut-scope="queue"]') !== null,
    };
    // The state is read at each press, so one listener serves for as long as the page lives.
    const action = actionOfKey({ code, control, alt, shift, meta }, focus, host.state.current);
    if (!action) return;
    event.preventDefault();
    performAppAction(host, action);
  });
}
