/*
 * Connects the shared state of the host window with the main process. Listeners and followers are
 * set up first, all within one synchronous run; then the settings, the show and the library are
 * brought in one after the other. What arrives is written into the state record, from which the
 * followers pass changes on. Nothing is returned to undo the connections, so a second call would
 * double them.
 */
import { follow } from '../../components/live-record.ts';
import {
  keepDoubleClicksInPlace,
  keepDoublePressesInPlace,
  keepFocusFromMouse,
  keepHeldKeysInPlace,
} from '../../components/press-focus.ts';
import { followCollections } from '../collections/follow-collections.ts';
import { failureText } from '../host/action-runner.ts';
import { markAppearance } from '../host/appearance.ts';
import type { Host } from '../host/host.ts';
import { followTold } from '../host/told.ts';
import { followLibrary } from '../library/follow-library.ts';
import { searchTypedText } from '../library/search-typed-text.ts';
import { followTimeline } from '../playback/follow-timeline.ts';
import { followTrackAdjustments } from '../playback/track-adjustments.ts';
import { followAccounts } from '../providers/providers-state.ts';
import { followShow } from '../show/follow-show.ts';
import { followShowClock } from '../show/show-clock.ts';
import { performAppAction } from './app-actions.ts';
import { listenToKeys } from './keyboard.ts';
import { loadSettings } from './load-settings.ts';
import { menuContext } from './menu-context.ts';

/** Brings what the main process knows into the window, and keeps it current for as long as the page lives. */
export function connectHost(host: Host): void {
  const { bridge, state, notices } = host;

  // Every subscription comes before its question, so that nothing is lost in between.
  bridge.onShortcuts((shortcuts) => state.change({ shortcuts }));
  // The file's path comes only with this answer; the subscription above brings just the shortcuts.
  bridge.getShortcuts().then(
    ({ shortcuts, path, error }) => {
      state.change({ shortcuts, shortcutsPath: path });
      // A faulty file still gives an answer, with shortcuts that can be used and an error beside
      // them. The rejection below is the other case: no answer came at all.
      if (error) notices.show(`${error} Defaults are active until the file is fixed and the app restarted.`, 'error');
    },
    (error) => notices.show(`Could not load keyboard shortcuts: ${failureText(error)}`, 'error'),
  );
  // Without an answer the version stays as it was, and the host is not told.
  bridge.getAppVersion().then(
    (version) => state.change({ version }),
    () => {},
  );
  bridge.onShowNotice(notices.show);
  bridge.onBackupSaving(() => notices.show('Saving the session…', 'info', Number.POSITIVE_INFINITY));
  bridge.onAppAction((action) => performAppAction(host, action));

  const takeSize = () => state.change({ windowWidth: innerWidth, windowHeight: innerHeight });
  addEventListener('resize', takeSize);
  // The resize event comes only with a change, so the first size has to be taken by hand.
  takeSize();

  followTold(
    { ask: bridge.getComingSongs, hear: bridge.onComingSongs },
    (comingSongs) => state.change({ comingSongs }),
    () => {},
  );
  followTold(
    { ask: bridge.getAdvance, hear: bridge.onAdvance },
    (advances) => state.change({ advances }),
    () => {},
  );
  followTold(
    { ask: bridge.getHangingSong, hear: bridge.onHangingSong },
    (hangingSong) => state.change({ hangingSong }),
    () => {},
  );
  followShowClock(state);
  followTimeline(bridge, state);
  followTrackAdjustments(bridge, state);
  searchTypedText(host);
  // Another starting order counts at once.
  follow(
    state,
    ({ settings }) => [settings.libraryDefaultSort],
    () => void state.change({ sortOverride: null }),
  );
  followCollections(host);
  followAccounts(host);
  // A failed update is ignored, as the next change sends the whole context again.
  follow(
    state,
    (current) => [menuContext(current)],
    ([context]) => void bridge.updateMenuContext(context).catch(() => {}),
  );
  markAppearance(state);
  listenToKeys(host);
  keepFocusFromMouse();
  // It has to see the held keys, too.
  keepDoublePressesInPlace();
  keepHeldKeysInPlace();
  keepDoubleClicksInPlace();
  // Started last and not awaited: the followers above are in place when the loaded settings
  // arrive, so they see them as a change. connectHost returns while this still runs.
  void comeIntoSight(host);
}

/** One after the other: a large show is drawn once, and nothing that can wait keeps the host from seeing it. */
async function comeIntoSight(host: Host): Promise<void> {
  const { bridge, state, notices } = host;
  // Each step is reached only when the one before it has resolved. The settings are there before
  // the show is, and the main process hears that the window is ready only after the show has come.
  await loadSettings(host);
  await followShow(host);
  await bridge.appReady();
  // Not awaited, and after appReady, so the library does not hold up the window.
  followLibrary(bridge, state, notices);
}
