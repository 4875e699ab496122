import { setTimeout as wait } from 'node:timers/promises';
import type { AppWindow, Monitor } from '../../platform/platform.ts';
import { Refusal } from '../../shared/refusal.ts';
import { pauseForOutputLoss, tellOfPause } from '../playback/output-loss.ts';
import { stopAutomation } from '../playback/show-automation.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import type { HostEntrance } from '../windows/host-entrance.ts';
import { chooseMonitor } from './choose-monitor.ts';
import { monitorHolding } from './display-monitor.ts';
import { loadDisplay } from './load-display.ts';
import { createSingerMonitor } from './singer-monitor.ts';
import { openSingerWindow, type SingerWindow, singerWindowBounds } from './singer-window.ts';

const LONGEST_START_MS = 8_000;
const CHECK_EVERY_MS = 50;

/** The window on which the singers see their song. It is made once, hidden, and then only shown and hidden. */
export interface SingerDisplay {
  readonly window: AppWindow | null;
  /** The id of the one it was given, or moved to by the host. Null: there is no window. */
  readonly monitor: number | null;
  /** The page listens. */
  readonly ready: boolean;
  /** The host asks for it. A question for the monitor comes only when the window was lost. */
  openForHost(): Promise<void>;
  ensureReady(visible: boolean): Promise<void>;
  toggleFullscreen(): void;
  pageReportsReady(): void;
  monitorAdded(): void;
  monitorRemoved(removed: Monitor): void;
}

type Manner = 'hidden' | 'unfocused' | 'focused';

export function createSingerDisplay(
  running: Running,
  services: Uses<
    | 'audienceOutput'
    | 'bumperMusic'
    | 'playbackStart'
    | 'playbackTimeline'
    | 'queueDisplay'
    | 'showAutomation'
    | 'singerScreens'
    | 'trackAdjustments'
  >,
  entrance: HostEntrance,
): SingerDisplay {
  const singerMonitor = createSingerMonitor(running);
  let current: SingerWindow | null = null;
  /** One window is opened or loaded at a time; other calls of `open` wait. */
  let opening: Promise<void> | null = null;
  const openingIs = (work: Promise<void>) => {
    opening = work.finally(() => {
      opening = null;
    });
    return opening;
  };

  /** The singers can't see or hear the display any more. True: a song was paused. */
  const outputLost = (): boolean => {
    services.playbackTimeline.outputLost();
    services.trackAdjustments.outputLost();
    services.audienceOutput.clear();
    services.showAutomation.cancelBumper();
    services.showAutomation.interruptAdvance('The singer display closed.');
    services.bumperMusic.displayClosed();
    const isPaused = pauseForOutputLoss(running);
    services.bumperMusic.publish();
    if (!running.shuttingDown) running.refreshMenu();
    return isPaused;
  };

  const isConnected = (monitor: number) => running.desktop.monitors.all().some(({ id }) => id === monitor);

  const standOn = (opened: SingerWindow, monitor: Monitor) => {
    opened.monitor = monitor.id;
    opened.lacksMonitor = running.desktop.monitors.all().length < 2;
    opened.monitorsUsed.add(monitor.id);
    singerMonitor.remember(monitor);
  };

  const moveTo = async (opened: SingerWindow, monitor: Monitor) => {
    opened.monitorsUsed.clear();
    standOn(opened, monitor);
    await opened.window.setBounds(singerWindowBounds(monitor));
  };

  const follow = (opened: SingerWindow) => {
    const { window } = opened;
    const isCurrent = () => current === opened;

    window.shownChanged.subscribe((shown) => {
      if (!isCurrent()) return;
      if (shown) services.queueDisplay.protectSingerOutput();
      running.refreshMenu();
    });
    window.enteredFullscreen.subscribe(services.queueDisplay.protectSingerOutput);
    window.moved.subscribe(() => {
      if (!isCurrent()) return;
      // A window whose monitor was unplugged is moved by the system: that is no wish of the host's.
      if (!isConnected(opened.monitor)) return;
      const monitor = monitorHolding(running.desktop.monitors.all(), window.bounds());
      if (!monitor || monitor.id === opened.monitor) return;
      standOn(opened, monitor);
      services.queueDisplay.monitorsChanged(null);
    });
    window.closeRequested.subscribe((closing) => {
      if (running.shuttingDown) return;
      closing.refuse();
      window.hide().catch(running.reportFault);
    });
    window.pageLost.subscribe((loss) => {
      if (!isCurrent()) return;
      opened.ready = false;
      if (loss === 'page' || running.shuttingDown) return void window.destroy().catch(running.reportFault);
      comeBack(opened).catch(running.reportFault);
    });
    window.closed.subscribe(() => {
      services.singerScreens.forgetPicture();
      if (!isCurrent()) return;
      current = null;
      if (outputLost()) tellOfPause(running, false);
    });
  };

  const comeBack = async ({ window }: SingerWindow) => {
    const isPaused = outputLost();
    // While it is being opened, that hears of it too.
    if (opening) return;
    await openingIs(loadDisplay(running, window));
    // Only now: the host window may have been lost in the same moment.
    if (isPaused) tellOfPause(running, window.alive);
  };

  const create = async (manner: Manner) => {
    const { hostWindow } = running;
    if (!hostWindow || running.shuttingDown) return;
    const monitor = manner === 'focused' ? await chooseMonitor(running) : singerMonitor.find(hostWindow);
    if (running.shuttingDown || !running.hostWindow) return;
    if (!monitor) {
      if (manner === 'focused') return;
      throw new Refusal(
        'No connected screen is available for the singer display. Check your displays and press Play again.',
      );
    }
    const opened = await openSingerWindow(running, monitor);
    current = opened;
    follow(opened);
    standOn(opened, monitor);
    running.refreshMenu();
    // The window opens under the splash, for it takes the keyboard for a moment. Its page lets the host's come first.
    if (manner === 'hidden') await entrance.whenReady();
    await loadDisplay(running, opened.window);
    if (manner !== 'hidden' && opened.window.alive) await show(opened, manner);
  };

  const show = async (opened: SingerWindow, manner: Manner) => {
    const { window, fullscreen } = opened;
    const focus = manner === 'focused';
    if (running.settings.singerDisplayFullscreen) {
      await window.showFullscreen(focus);
      // Tells the host if it didn't come about.
      fullscreen.set(true);
    } else await window.show(focus);
    // It may have been unplugged while the window came into sight.
    if (!window.alive || isConnected(opened.monitor)) return;
    await window.hide();
    throw new Refusal('The selected screen disconnected. Check your displays and press Play again.');
  };

  const open = async (manner: Manner): Promise<void> => {
    if (opening) {
      await opening;
      return open(manner);
    }
    if (current) {
      if (manner === 'hidden') return;
      const { hostWindow } = running;
      const { window, monitor: stoodOn } = current;
      // One whose monitor was just unplugged may still be about to hide.
      const stands = window.visible && isConnected(stoodOn);
      const monitor = !stands && hostWindow ? singerMonitor.find(hostWindow) : null;
      if (monitor) await moveTo(current, monitor);
      return show(current, manner);
    }
    return openingIs(create(manner));
  };

  return {
    get window() {
      return current?.window ?? null;
    },
    get monitor() {
      return current?.monitor ?? null;
    },
    get ready() {
      return current?.ready ?? false;
    },
    openForHost: () => open('focused'),
    async ensureReady(visible) {
      await open(visible ? 'unfocused' : 'hidden');
      const awaited = current;
      const deadline = performance.now() + LONGEST_START_MS;
      for (;;) {
        if (running.shuttingDown) throw new Refusal('The application is closing.');
        if (!awaited || awaited !== current) {
          throw new Refusal('The singer display closed before it was ready. Press Play to reopen it.');
        }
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
      if (current.ready && outputLost()) tellOfPause(running, true);
      current.ready = true;
    },
    monitorAdded() {
      services.queueDisplay.monitorsChanged(null);
      const { hostWindow } = running;
      // A hidden one finds its monitor when it is shown.
      if (!current?.lacksMonitor || !current.window.visible || !hostWindow) return;
      const monitor = singerMonitor.find(hostWindow);
      if (!monitor || monitor.id === current.monitor) return;
      const { window } = current;
      const isFullscreen = window.fullscreen;
      const moving = moveTo(current, monitor);
      const move = isFullscreen ? moving.then(() => window.showFullscreen(false)) : moving;
      move.catch(running.reportFault);
    },
    monitorRemoved({ id }) {
      services.queueDisplay.monitorsChanged(id);
      if (!current?.window.visible || !current.monitorsUsed.has(id)) return;
      services.showAutomation.interruptAdvance('The singer display’s screen was disconnected.');
      stopAutomation(services);
      // Nobody would see a song whose file is still being checked.
      services.playbackStart.cancelPending();
      if (pauseForOutputLoss(running)) tellOfPause(running, false);
      current.window.hide().catch(running.reportFault);
    },
  };
}
