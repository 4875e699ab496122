/*
 * Looks after the singer window: opening it on a fitting screen, following its moves, and telling
 * the playback services when its picture and sound are gone. `open` is the way in for the host and
 * for playback, and lets one creation run at a time. `current` is the window in use; it is set
 * before the page loads and cleared when the window closes. Code that waits must look at it again
 * afterwards, as must the handlers of a window that may have been replaced.
 */
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { AppWindow, Rectangle, Screen } from '../../platform/platform.ts';
import { Refusal } from '../../shared/refusal.ts';
import { readDisplayPlacement, writeDisplayPlacement } from '../playback/display-placement.ts';
import { screenHolding, selectSingerDisplay } from '../playback/display-screen.ts';
import { loseSingerOutput } from '../playback/output-loss.ts';
import type { Running } from '../running.ts';
import type { Services } from '../services.ts';
import { chooseScreen } from './choose-screen.ts';
import type { HostEntrance } from './host-entrance.ts';
import { openSingerWindow, type SingerWindow, singerWindowBounds } from './singer-window.ts';

/**
 * The wait begins once `open` is done, so time spent on creating the window and loading its page
 * doesn't count. 8,000 ms at 50 ms a check makes about 160 checks.
 */
const LONGEST_START_MS = 8_000;
const CHECK_EVERY_MS = 50;

/** The window on which the singers see their song. It is made once, hidden, and then only shown and hidden. */
export interface SingerDisplay {
  readonly window: AppWindow | null;
  /** The page listens. */
  readonly ready: boolean;
  /** The host asks for it. A question for the screen comes only when the window was lost. */
  openForHost(): Promise<void>;
  ensureReady(visible: boolean): Promise<void>;
  toggleFullscreen(): void;
  pageReportsReady(): void;
  screenRemoved(removed: Screen): void;
}

/**
 * 'hidden' only loads the page, 'unfocused' shows the window without giving it the focus, and
 * 'focused' is the host's own wish.
 */
type Manner = 'hidden' | 'unfocused' | 'focused';

export function createSingerDisplay(
  running: Running,
  services: Readonly<Services>,
  entrance: HostEntrance,
): SingerDisplay {
  const placementFile = join(running.profileFolder, 'singer-display-placement.json');
  let current: SingerWindow | null = null;
  let opening: Promise<void> | null = null;
  /** Undefined: the file wasn't read yet. */
  let rememberedScreen: number | null | undefined;

  const remember = (screen: number) => {
    // Set before the file is written: when writing fails, the choice still holds until the
    // application ends.
    rememberedScreen = screen;
    try {
      writeDisplayPlacement(placementFile, { displayId: screen });
    } catch {
      console.warn('Could not save singer display placement. The current display is still available.');
    }
  };

  const automaticScreen = (hostBounds: Rectangle) => {
    // `??=` reads the file again as long as no screen is known, also after a null. A screen with
    // the id 0 counts as known.
    rememberedScreen ??= readDisplayPlacement(placementFile)?.displayId ?? null;
    return selectSingerDisplay(running.desktop.screens.all(), hostBounds, rememberedScreen);
  };

  /** Nobody can see or hear the display any more. */
  const outputLost = () => {
    services.playbackTimeline.outputLost();
    services.trackAdjustments.outputLost();
    services.audienceOutput.clear();
    services.showAutomation.cancelBumper();
    services.showAutomation.cancelAdvance();
    services.bumperMusic.displayClosed();
    loseSingerOutput(running);
    services.bumperMusic.publish();
    if (!running.shuttingDown) running.refreshMenu();
  };

  const follow = (opened: SingerWindow) => {
    const { window } = opened;
    // Asked at each event, because events of an old window may still arrive after another has
    // taken its place.
    const isCurrent = () => current === opened;

    window.shownChanged.subscribe((shown) => {
      if (!isCurrent()) return;
      if (shown) services.queueDisplay.protectSingerOutput();
      running.refreshMenu();
    });
    window.enteredFullscreen.subscribe(services.queueDisplay.protectSingerOutput);
    window.moved.subscribe(() => {
      if (!isCurrent()) return;
      const screens = running.desktop.screens.all();
      // A window whose screen was unplugged is moved by the system: that is no wish of the host's.
      if (!screens.some(({ id }) => id === opened.screen)) return;
      // A window dragged from screen 1 to screen 2 gets 2 as its screen and keeps both in
      // `screensUsed`. Moves within one screen end here and write no file.
      const screen = screenHolding(screens, window.bounds());
      if (!screen || screen.id === opened.screen) return;
      opened.screen = screen.id;
      opened.screensUsed.add(screen.id);
      remember(screen.id);
      services.queueDisplay.screensChanged(null);
    });
    // Closing only hides the window, which keeps its page loaded for the next song. At shutdown
    // the request goes through.
    window.closeRequested.subscribe((closing) => {
      if (running.shuttingDown) return;
      closing.refuse();
      window.hide().catch(running.reportFault);
    });
    window.pageLost.subscribe(({ browserLost }) => {
      if (!isCurrent()) return;
      opened.ready = false;
      // When only this page is lost, the window is destroyed, and `outputLost` is left to the
      // `closed` handler.
      if (!browserLost || running.shuttingDown) return void window.destroy().catch(running.reportFault);
      // Told at once, since the reload may take a while. If that fails, the window is destroyed;
      // only a failure to destroy it is reported.
      outputLost();
      // From the host window the browser opens the others again.
      entrance
        .whenReady()
        .then(() => window.load())
        .catch(() => window.destroy())
        .catch(running.reportFault);
    });
    window.closed.subscribe(() => {
      services.singerScreens.forgetPicture();
      if (!isCurrent()) return;
      // Cleared first, so that whatever `outputLost` calls already finds the window gone.
      current = null;
      outputLost();
    });
  };

  const create = async (manner: Manner) => {
    const { hostWindow } = running;
    if (!hostWindow || running.shuttingDown) return;
    const screen = manner === 'focused' ? await chooseScreen(running) : automaticScreen(hostWindow.bounds());
    // The host may take long to choose, so the application and the host window are checked again.
    if (running.shuttingDown || !running.hostWindow) return;
    if (!screen) {
      // A host who chose no screen needs no message, but playback has to say why it can't go on.
      if (manner === 'focused') return;
      throw new Refusal(
        'No connected screen is available for the singer display. Check your displays and press Play again.',
      );
    }
    const opened = await openSingerWindow(running, screen);
    // Set before the page loads: `pageReportsReady` would otherwise find no window and the report
    // would be lost.
    current = opened;
    follow(opened);
    remember(screen.id);
    running.refreshMenu();
    try {
      await opened.window.load();
    } catch (error) {
      // A failed load is reported but not thrown. `ensureReady` notices it by the missing window.
      running.reportFault(error);
      await opened.window.destroy();
      return;
    }
    if (manner !== 'hidden') await show(opened, manner);
  };

  const show = async (opened: SingerWindow, manner: Manner) => {
    await opened.window.show(manner === 'focused');
    // Fullscreen is only switched on here. With the setting off, the window stays as it is.
    if (running.settings.singerDisplayFullscreen) opened.fullscreen.set(true);
  };

  const open = async (manner: Manner): Promise<void> => {
    if (current) {
      // A window that exists is enough for 'hidden', and one in view isn't hidden by it.
      if (manner === 'hidden') return;
      const { hostWindow } = running;
      // Only a hidden window gets its screen chosen anew; a visible one stays where the host put
      // it.
      const screen = !current.window.visible && hostWindow ? automaticScreen(hostWindow.bounds()) : null;
      if (screen) {
        current.screen = screen.id;
        current.screensUsed.clear();
        current.screensUsed.add(screen.id);
        remember(screen.id);
        await current.window.setBounds(singerWindowBounds(screen));
      }
      return show(current, manner);
    }
    // A second caller waits and then asks again in its own manner: 'focused' during a 'hidden'
    // opening ends with the window shown. If the first opening fails, the second caller gets the
    // same error.
    if (opening) {
      await opening;
      return open(manner);
    }
    // Cleared after a failure too, or no later call could try again.
    opening = create(manner).finally(() => {
      opening = null;
    });
    return opening;
  };

  return {
    get window() {
      return current?.window ?? null;
    },
    get ready() {
      return current?.ready ?? false;
    },
    openForHost: () => open('focused'),
    async ensureReady(visible) {
      await open(visible ? 'unfocused' : 'hidden');
      // Holds on to this very window: one opened in its place during the wait counts as closed.
      const awaited = current;
      const deadline = performance.now() + LONGEST_START_MS;
      for (;;) {
        if (running.shuttingDown) throw new Refusal('The application is closing.');
        if (!awaited || awaited !== current) {
          throw new Refusal('The singer display closed before it was ready. Press Play to reopen it.');
        }
        // Comes before the deadline, so a page that is ready at the last check still counts.
        if (awaited.ready) return;
        if (performance.now() > deadline) {
          throw new Refusal('The singer display did not become ready. Close it and press Play to retry.');
        }
        await wait(CHECK_EVERY_MS);
      }
    },
    toggleFullscreen() {
      if (!current) throw new Refusal('Open the singer display first.');
      current.fullscreen.toggle();
    },
    pageReportsReady() {
      if (!current) return;
      // A page that began anew has lost the song as a closed one has.
      if (current.ready) outputLost();
      current.ready = true;
    },
    screenRemoved({ id }) {
      services.queueDisplay.screensChanged(id);
      // Any screen used since the window was last placed counts, not just the present one, because
      // the system may already have moved the window away from the removed screen.
      if (!current?.window.visible || !current.screensUsed.has(id)) return;
      services.showAutomation.cancelAdvance();
      services.showAutomation.cancelBumper();
      services.bumperMusic.skipLaunch();
      loseSingerOutput(running);
      current.window.hide().catch(running.reportFault);
    },
  };
}
