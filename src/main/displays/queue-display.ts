/*
 * Keeps at most one current queue window and steers it around the singer display. Opening picks a
 * monitor, creates the window hidden, loads its page and then shows it; the page gets its first
 * state once it reports that it is ready. Events of the window and changes of the monitors lead
 * either to hiding it or to storing its placement in a file in the profile folder. Nearly all
 * steps wait for the system, so the code asks again after a wait whether the window is still the
 * current one. The flags for opening and moving keep a second call from starting meanwhile.
 */
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { queueDisplayBridge } from '../../bridges/queue-display-bridge.ts';
import type { AppWindow, Monitor } from '../../platform/platform.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { tellWindow, type WindowChannels } from '../window-channels.ts';
import { monitorHolding, selectSingerDisplay } from './display-monitor.ts';
import { readDisplayPlacement, writeDisplayPlacement } from './display-placement.ts';
import { displayLook } from './display-publication.ts';
import { loadDisplay } from './load-display.ts';
import { createQueueView } from './queue-view.ts';
import { leavesFullscreen, openQueueWindow, type QueueWindow, queueWindowBounds } from './queue-window.ts';

const SEPARATE_MONITORS = 'Use a separate monitor for Queue Display fullscreen while the Singer Display is open.';
const MONITOR_GONE = 'That display is no longer available for the queue.';
/** Until a window that was moved is found on its new monitor. */
const MOVE_TAKES_MS = 250;

/** The window that shows the rotation to the room. It never covers the singer display. */
export interface QueueDisplay {
  /** Null: it isn't open. */
  readonly window: AppWindow | null;
  readonly visible: boolean;
  readonly canMove: boolean;
  /** From here on the page gets what it shows. */
  serve(channels: WindowChannels): void;
  open(): Promise<void>;
  /** Lets the host choose another monitor. */
  move(): Promise<void>;
  toggleFullscreen(): void;
  /** False: no page could be turned. */
  turnPage(direction: -1 | 1): boolean;
  publish(): void;
  /** A monitor came or went, or the singer display moved to another one. */
  monitorsChanged(removedMonitor: number | null): void;
  /** Gives way where it would cover the singer display. */
  protectSingerOutput(): void;
  /** For good. */
  shutdown(): void;
}

export function createQueueDisplay(running: Running, services: Uses<'internetRoom' | 'preparation'>): QueueDisplay {
  const placementFile = join(running.profileFolder, 'queue-display-placement.json');
  const queueView = createQueueView(running, services, 'venue');
  let current: QueueWindow | null = null;
  let isOpening = false;
  let isMoving = false;
  // The placement last written, as text. Events that change nothing therefore don't write the file
  // again.
  let lastPlacement = '';

  const notice = (message: string) => running.showNotice(message, 'error');
  const refreshMenu = () => {
    if (!running.shuttingDown) running.refreshMenu();
  };
  // To be asked after each wait that precedes further work on a window: it may have been closed or
  // replaced, or the application may be shutting down.
  const isCurrent = (opened: QueueWindow) => !running.shuttingDown && current === opened && opened.window.alive;
  const monitors = () => running.desktop.monitors.all();
  const monitorOf = (window: AppWindow) => monitorHolding(monitors(), window.bounds());

  /** Away from the singers, if there is another monitor. */
  const destinations = (): readonly Monitor[] => {
    // With monitors 1 and 2 and the singers on 2 this gives 1. With 2 alone it gives 2, so callers
    // must still check whether the queue would cover the singers.
    const free = monitors().filter(({ id }) => id !== running.singerMonitor);
    return free.length > 0 ? free : monitors();
  };
  /** Not asked of the singer display's window: one whose monitor was unplugged may lie on any other until it is hidden. */
  const isOnSingerMonitor = (monitor: Monitor | null) =>
    monitor !== null && running.singerDisplay?.visible === true && running.singerMonitor === monitor.id;
  const wouldCoverSingers = (monitor: Monitor | null) =>
    running.singerDisplay?.fullscreen === true && isOnSingerMonitor(monitor);

  const rememberPlacement = (opened: QueueWindow) => {
    const { window } = opened;
    // A window whose monitor was unplugged is moved by the system: that is no wish of the host's.
    if (!window.alive || !window.visible || opened.gaveWay) return;
    if (!monitors().some(({ id }) => id === opened.monitor)) return;
    const monitor = monitorOf(window);
    if (!monitor) return;
    const hasMoved = monitor.id !== opened.monitor;
    opened.monitor = monitor.id;
    const placement = { displayId: monitor.id, fullscreen: window.fullscreen };
    const text = JSON.stringify(placement);
    if (text !== lastPlacement) {
      try {
        writeDisplayPlacement(placementFile, placement);
        // Set only after the write succeeded: after a failure the next event tries again.
        lastPlacement = text;
      } catch (error) {
        running.reportFault(error);
        notice('Could not save the Queue Display placement.');
      }
    }
    // During a move the menu is left alone, for `move` refreshes it at its end.
    if (hasMoved && !isMoving) refreshMenu();
  };

  /** True: it had to be hidden. */
  const giveWay = (): boolean => {
    // Two ordinary windows may share a monitor. The queue yields when either of the two is
    // fullscreen there, and only while both are visible.
    if (!current?.window.visible || !isOnSingerMonitor(monitorOf(current.window))) return false;
    const wasFullscreen = current.window.fullscreen;
    if (!wasFullscreen && !running.singerDisplay?.fullscreen) return false;
    // Set before hiding, so that events which follow from it don't store this state as the host's
    // choice of placement.
    current.gaveWay = true;
    current.window.hide().catch(running.reportFault);
    return true;
  };

  const show = async (opened: QueueWindow, fullscreen: boolean) => {
    // From here on the placement is the host's again and may be stored.
    opened.gaveWay = false;
    if (!fullscreen) return opened.window.show(true);
    await opened.window.showFullscreen(true);
    // Tells the host if it didn't come about.
    opened.fullscreen.set(true);
  };

  const follow = (opened: QueueWindow) => {
    const { window } = opened;
    window.enteredFullscreen.subscribe(() => {
      if (giveWay()) notice(SEPARATE_MONITORS);
      else rememberPlacement(opened);
    });
    window.leftFullscreen.subscribe(() => rememberPlacement(opened));
    window.shownChanged.subscribe(refreshMenu);
    window.moved.subscribe(() => {
      // During a move the window may report places on the way; `moveTo` stores the placement
      // itself once it is done.
      if (!isMoving && !giveWay()) rememberPlacement(opened);
    });
    window.closeRequested.subscribe(() => rememberPlacement(opened));
    window.closed.subscribe(() => {
      // The end of an earlier window must not clear the one that has taken its place.
      if (current !== opened) return;
      current = null;
      refreshMenu();
    });
  };

  const comeBackWhenLost = (opened: QueueWindow) => {
    const { window } = opened;
    window.pageLost.subscribe((loss) => {
      // Nothing is published until the page reports again that it is ready. If the loss is "page"
      // the window is given up; otherwise the page is loaded once more.
      opened.ready = false;
      const isOver = loss === 'page' || running.shuttingDown;
      (isOver ? window.destroy() : loadDisplay(running, window)).catch(running.reportFault);
    });
  };

  const create = async (hostWindow: AppWindow) => {
    const placement = readDisplayPlacement(placementFile);
    const target = selectSingerDisplay(destinations(), hostWindow.bounds(), placement?.displayId ?? null);
    if (!target) throw new Refusal('No connected display is available for the queue.');
    if (wouldCoverSingers(target)) throw new Refusal(SEPARATE_MONITORS);
    // Forgets what an earlier window wrote, so the first placement of this one is written in any
    // case.
    lastPlacement = '';
    const opened = await openQueueWindow(running, target);
    // Set before the page loads, because the page's report that it is ready is accepted from the
    // current window alone.
    current = opened;
    follow(opened);
    try {
      await opened.window.load();
    } catch (error) {
      // A window that was closed during loading is no failure to tell the host about.
      if (!isCurrent(opened)) return;
      running.reportFault(error);
      await opened.window.destroy();
      throw new Refusal('The queue window could not load. Reopen it from the Window menu.');
    }
    if (!isCurrent(opened)) return;
    // Subscribed only after the first load, whose failure is handled above; earlier, a loss could
    // start a second load beside it.
    comeBackWhenLost(opened);
    // Asked a second time, since the singer display may have become fullscreen while the page was
    // loading.
    if (wouldCoverSingers(target)) {
      await opened.window.destroy();
      return notice(SEPARATE_MONITORS);
    }
    await show(opened, placement?.fullscreen === true && !isOnSingerMonitor(target));
    rememberPlacement(opened);
    refreshMenu();
  };

  /** Once it gave way it would stay hidden, while another monitor may be free. */
  const showAgain = async (opened: QueueWindow, hostWindow: AppWindow) => {
    if (!opened.window.visible && isOnSingerMonitor(monitorOf(opened.window))) {
      // Null instead of the remembered monitor: that one could be the very monitor on which the
      // window had to give way.
      const target = selectSingerDisplay(destinations(), hostWindow.bounds(), null);
      if (!target || wouldCoverSingers(target)) throw new Refusal(SEPARATE_MONITORS);
      opened.monitor = target.id;
      await opened.window.setBounds(queueWindowBounds(target));
    }
    await show(opened, false);
    rememberPlacement(opened);
  };

  const chooseMonitor = async (candidates: readonly Monitor[]) => {
    const answer = await running.askHost({
      kind: 'question',
      picture: null,
      title: 'Move Queue Display',
      message: 'Choose a display for the queue',
      detail: '',
      buttons: [...candidates.map((monitor) => monitorLabel(monitor, monitors())), 'Cancel'],
      default: candidates.length,
      cancel: candidates.length,
    });
    // Cancel comes after the monitors, so its index lies past the end of the candidates. With two
    // of them the buttons are 0 and 1, Cancel is 2, and `candidates[2]` gives null.
    return candidates[answer] ?? null;
  };

  // Looks the monitor up anew by id, because it may have gone, or been taken by the singer
  // display, while the host was choosing or the window was leaving fullscreen.
  const findAgain = ({ id }: Monitor) => destinations().find((monitor) => monitor.id === id);

  const moveTo = async (opened: QueueWindow, chosen: Monitor) => {
    const { window } = opened;
    const wasFullscreen = window.fullscreen;
    if (!(await leavesFullscreen(opened))) {
      if (isCurrent(opened)) notice('Could not exit Queue Display fullscreen. Use Escape and try again.');
      return;
    }
    if (!isCurrent(opened)) return;
    const target = findAgain(chosen);
    if (!target) throw new Refusal(MONITOR_GONE);
    await window.setBounds(queueWindowBounds(target));
    if (monitorOf(window)?.id !== target.id) await wait(MOVE_TAKES_MS);
    if (!isCurrent(opened)) return;
    rememberPlacement(opened);
    // `rememberPlacement` has just set `opened.monitor` to where the window really is. If that
    // isn't the target, the system didn't carry out the move.
    if (opened.monitor !== target.id)
      return notice('Drag the Queue Display to the selected monitor to place it there.');
    if (wasFullscreen && !isOnSingerMonitor(target)) opened.fullscreen.set(true);
  };

  return {
    get window() {
      return current?.window ?? null;
    },
    get visible() {
      return current?.window.visible ?? false;
    },
    get canMove() {
      return current?.window.visible === true && destinations().some(({ id }) => id !== current?.monitor);
    },
    serve(channels) {
      // It asks nothing. Who adds a question reads here that the answer is missing.
      channels.answer('queue display', queueDisplayBridge, {});
      running.desktop.messages.receive(queueDisplayBridge.ready.channel, ({ window }) => {
        // Ignores a report from a window that is no longer the current one.
        if (current?.window !== window) return;
        current.ready = true;
        // The arrow function keeps the `this` of `serve`, which must therefore be called as a
        // method of this object and not be passed on by itself.
        this.publish();
      });
    },
    async open() {
      const { hostWindow } = running;
      if (running.shuttingDown || !hostWindow || isOpening) return;
      // `current` is set only midway through `create`, so it couldn't keep a second call from
      // creating another window.
      isOpening = true;
      try {
        await (current ? showAgain(current, hostWindow) : create(hostWindow));
      } finally {
        isOpening = false;
      }
    },
    async move() {
      const opened = current;
      if (running.shuttingDown || !opened || isMoving) return;
      const candidates = destinations().filter(({ id }) => id !== opened.monitor);
      if (candidates.length === 0) return;
      isMoving = true;
      try {
        const chosen = await chooseMonitor(candidates);
        if (!chosen || !isCurrent(opened)) return;
        if (!findAgain(chosen)) return notice(`${MONITOR_GONE} Choose another display.`);
        await moveTo(opened, chosen);
      } finally {
        isMoving = false;
        refreshMenu();
      }
    },
    toggleFullscreen() {
      if (!current || isMoving) return;
      // Only the way into fullscreen is barred; leaving it is possible on any monitor.
      if (!current.window.fullscreen && isOnSingerMonitor(monitorOf(current.window))) return notice(SEPARATE_MONITORS);
      current.fullscreen.toggle();
    },
    turnPage(direction) {
      if (!current?.ready || !current.window.visible) return false;
      tellWindow(current.window, queueDisplayBridge.onPage, [direction]);
      return true;
    },
    publish() {
      if (running.shuttingDown || !current?.ready) return;
      const state = { queue: queueView(), ...displayLook(running, services) };
      tellWindow(current.window, queueDisplayBridge.subscribe, [state]);
    },
    monitorsChanged(removedMonitor) {
      // On null no monitor was removed, and no window matches, as `monitor` is always a number. It
      // then remains to check whether the singer display now stands where the queue is.
      if (current && current.monitor === removedMonitor) current.window.destroy().catch(running.reportFault);
      else giveWay();
      refreshMenu();
    },
    protectSingerOutput() {
      giveWay();
    },
    shutdown() {
      current?.window.destroy().catch(running.reportFault);
    },
  };
}

function monitorLabel({ id, primary, label, bounds }: Monitor, all: readonly Monitor[]): string {
  // Numbers follow the list of all monitors, not that of the candidates. The second one, labelled
  // "Hall", reads "Display 2 · Hall (1920 × 1080)"; with an empty label the middle part is
  // missing.
  const name = primary ? 'Primary display' : `Display ${all.findIndex((monitor) => monitor.id === id) + 1}`;
  return `${name}${label && ` · ${label}`} (${bounds.width} × ${bounds.height})`;
}
