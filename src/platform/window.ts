import { beforeAbort } from '../shared/before-abort.ts';
import { reasonOf } from '../shared/failure.ts';
import { inTurn } from '../shared/in-turn.ts';
import { findChange } from '../shared/record-change.ts';
import type { OpenedTarget } from './browser-runs.ts';
import { Gone, ignoreGone } from './devtools.ts';
import { findNativeWindow, keepKeyboard, type WindowState } from './native-window.ts';
import { RECORD_CHANNEL } from './page-bridge.ts';
import type { PageConnection } from './page-connection.ts';
import type { WindowFacts } from './page-layer.ts';
import { PAGE_ORIGIN } from './page-server.ts';
import type { AppWindow, PageLoss, Rectangle, WindowOptions } from './platform.ts';
import { isRefused } from './signal.ts';
import { createWindowEvents, type WindowEvents } from './window-events.ts';
import { attachPage, LoadUnfinished, type WindowPage } from './window-page.ts';
import { createWindowPlacement } from './window-placement.ts';
import type { Wire } from './wire.ts';

const LATEST_STRAY_KEY_MS = 300;
/** A window whose page hangs comes up all the same. */
const LONGEST_WARNING_MS = 1_500;
const SMALLEST_WINDOW = { width: 100, height: 100 };
const KEEP_LOADING_MS = 60_000;

/** What a window needs of the desktop that it stands on. */
export interface WindowGround {
  /** An empty window of the browser, which may have to be started anew for it. */
  openTarget(options: WindowOptions, place: Partial<Rectangle>): Promise<OpenedTarget>;
  connect(window: AppWindow, options: WindowOptions, lost: () => void): PageConnection;
  focusedWindow(): AppWindow | null;
  focusGiven(window: AppWindow): void;
}

/** The side of a window that only the platform sees. */
export interface PlatformWindow {
  readonly window: AppWindow;
  readonly options: WindowOptions;
  readonly events: WindowEvents;
  /** Null when the browser died and the window wasn't loaded since. */
  page(): { readonly targetId: string; readonly page: WindowPage } | null;
  layer(): Wire | null;
  open(): Promise<void>;
  /** Looks what the user and the window manager did to the window. */
  observe(): Promise<void>;
  takeFacts(facts: WindowFacts): void;
  /** For whom the keys are that strayed into this window. */
  keyOwner(): AppWindow | null;
  pageGone(loss: PageLoss): void;
  gone(): void;
}

export function createPlatformWindow(id: number, ground: WindowGround, options: WindowOptions): PlatformWindow {
  const { width, height, position, shown } = options;
  const events = createWindowEvents();
  let current: { readonly targetId: string; readonly page: WindowPage } | null = null;
  let connection: PageConnection | null = null;
  let records = new Map<string, object>();
  let alive = true;
  let destroying = false;
  let hiddenByUs = shown === 'hidden';
  let facts: WindowFacts = { focused: false, width, height, prefersDark: false };
  let zoom = options.zoom;
  let claimedKeys: readonly string[] = [];
  let keyOwner: AppWindow | null = null;
  let endOfStrayKeys: ReturnType<typeof setTimeout> | undefined;
  let fragment = '';
  /** Two loads at a time would open two windows of the browser. */
  const loadInTurn = inTurn();
  /** The next page is to have the keyboard, which the window alone doesn't give it. */
  let pageWantsFocus = shown === 'focused';

  const placement = createWindowPlacement(
    { bounds: { x: 0, y: 0, width, height }, state: shown === 'hidden' ? 'minimized' : 'normal' },
    events,
    async (hidden) => current?.page.setHidden(hidden).catch(ignoreGone),
  );
  const page = () => {
    if (current) return current.page;
    throw new Gone(alive ? 'The window has to be loaded again.' : 'The window is closed.');
  };
  const disconnect = () => {
    connection?.close();
    connection = null;
    records = new Map();
  };
  const open = async (bounds: Partial<Rectangle>, focused: AppWindow | null) => {
    // Every window is in sight until it is minimised: so one that is to be hidden opens small, and not on the projector.
    const isHidden = placement.now().state === 'minimized';
    const target = await ground.openTarget(options, isHidden ? SMALLEST_WINDOW : bounds);
    // Of a window that is minimised with the keyboard the browser drops the next keys, and no page hears of them.
    if (isHidden) await giveKeyboardTo(focused);
    const place = async () => {
      const native = await findNativeWindow(target.devtools, target.targetId);
      await placement.adopt(native, bounds);
      return native;
    };
    const listeners = { painted: events.painted.emit, mayClose: () => !isRefused(events.closeRequested, {}) };
    const [native, opened] = await Promise.all([place(), attachPage(target, listeners)]);
    if (isHidden) {
      const { width, height } = placement.now().bounds;
      await opened.setHidden(true);
      await opened.setHiddenSize({ width: width - native.frame.width, height: height - native.frame.height });
    }
    if (zoom !== 1) await opened.setZoom(zoom);
    if (!alive) {
      await opened.close();
      throw new Gone('The window was closed while it was opening.');
    }
    current = { targetId: target.targetId, page: opened };
  };
  /** The window that had the keyboard may close meanwhile: then there is no window to give it back to. */
  const giveKeyboardTo = async (other: AppWindow | null) => {
    if (other?.alive) await other.focus().catch(ignoreGone);
  };
  /** Every window that opens takes the focus, also one that is hidden at once. */
  const openQuietly = async (bounds: Partial<Rectangle>) => {
    const focused = pageWantsFocus ? window : ground.focusedWindow();
    await open(bounds, focused);
    await giveKeyboardTo(focused);
  };
  const pageGone = (loss: PageLoss) => {
    const browserLost = loss === 'browser';
    if (browserLost && destroying) return gone();
    if (!alive) return;
    pageWantsFocus ||= window.focused;
    current?.page.lose();
    if (browserLost) {
      current = null;
      placement.lose();
    }
    disconnect();
    events.pageLost.emit(loss);
  };
  /** A page that closes or has died loses its connection, too, but answers no more: that is told elsewhere. */
  const connectionLost = async (lost: PageConnection) => {
    const question = current?.page.session.send('Runtime.evaluate', { expression: '0' });
    const answer = await question?.catch(() => null);
    if (answer && connection === lost) pageGone('connection');
  };
  const loadOnce = async () => {
    if (!alive) throw new Error('The window is closed.');
    if (!current) await openQuietly(placement.now().bounds);
    disconnect();
    const connected = ground.connect(window, options, () => void connectionLost(connected));
    connection = connected;
    window.setClaimedKeys(claimedKeys);
    await page().load(`${PAGE_ORIGIN}/${options.page}${fragment}`, connected, facts);
    if (pageWantsFocus) await window.focus();
    pageWantsFocus = false;
  };
  const load = async () => {
    const deadline = performance.now() + KEEP_LOADING_MS;
    for (;;) {
      try {
        return await loadOnce();
      } catch (error) {
        if (!(error instanceof LoadUnfinished) || performance.now() > deadline) throw error;
      }
    }
  };
  /**
   * What is typed while this window comes up is still meant for the other. A busy page would take keys before it reads
   * that, so the window waits until it has. A key that the page passes on later strayed before, and keeps its owner.
   */
  const expectStrayKeys = async (owner: AppWindow | null) => {
    clearTimeout(endOfStrayKeys);
    if (!owner) return connection?.system.tell('window:stray-keys', [false]);
    keyOwner = owner;
    const heard = connection?.system.ask('window:stray-keys', [true]);
    // A page that is lost or hangs is told elsewhere.
    if (heard) await beforeAbort(heard, AbortSignal.timeout(LONGEST_WARNING_MS)).catch(() => {});
  };
  /** A window that comes up takes the keyboard, wanted or not. */
  const appear = async (state: WindowState, focus: boolean) => {
    const focused = focus ? window : ground.focusedWindow();
    const giveBack = () => giveKeyboardTo(focused);
    const warned = expectStrayKeys(focused === window ? null : focused);
    try {
      await placement.setState(state, giveBack, warned);
      // Some window managers give it only to a window that stands.
      await giveBack();
    } finally {
      endOfStrayKeys = setTimeout(expectStrayKeys, LATEST_STRAY_KEY_MS, null);
    }
  };
  const gone = () => {
    if (!alive) return;
    alive = false;
    current?.page.lose();
    current = null;
    placement.lose();
    disconnect();
    events.closed.emit();
  };

  events.shownChanged.subscribe((isShown) => {
    if (isShown) hiddenByUs = false;
  });

  const window: AppWindow = {
    ...events,
    id,
    get alive() {
      return alive;
    },
    get visible() {
      return alive && placement.now().state !== 'minimized';
    },
    get minimised() {
      return alive && placement.now().state === 'minimized' && !hiddenByUs;
    },
    get focused() {
      return window.visible && facts.focused && !destroying;
    },
    get fullscreen() {
      return alive && placement.now().state === 'fullscreen';
    },
    bounds: () => placement.now().bounds,
    contentSize: () => ({ width: facts.width, height: facts.height }),
    async load() {
      try {
        await loadInTurn(load);
      } catch (error) {
        events.loadFailed.emit(reasonOf(error));
        throw error;
      }
      events.loaded.emit();
    },
    loadAt(heading) {
      fragment = `#${heading}`;
      return window.load();
    },
    show: (focus) => appear(window.visible ? placement.now().state : 'normal', focus),
    showFullscreen: (focus) => appear('fullscreen', focus),
    async hide() {
      hiddenByUs = true;
      await placement.setState('minimized', keepKeyboard);
    },
    async focus() {
      await page().session.send('Page.bringToFront');
      ground.focusGiven(window);
    },
    async minimise() {
      hiddenByUs = false;
      await placement.setState('minimized', keepKeyboard);
    },
    async restore() {
      if (!window.visible) await placement.setState('normal', keepKeyboard);
    },
    setBounds: placement.setBounds,
    setFullscreen: (on) => appear(on ? 'fullscreen' : 'normal', window.focused),
    async setZoom(factor) {
      zoom = factor;
      await page().setZoom(factor);
    },
    silence: () => page().silence(),
    watch: (size) => page().watch(size),
    async close() {
      if (alive && !isRefused(events.closeRequested, {})) await window.destroy();
    },
    async destroy() {
      if (!current) return gone();
      destroying = true;
      const closed = new Promise<void>((resolve) => events.closed.subscribe(resolve));
      await current.page.close().catch(gone);
      await closed;
    },
    setClaimedKeys(codes) {
      claimedKeys = codes;
      connection?.system.tell('window:claim-keys', [codes]);
    },
    send(channel, ...values) {
      connection?.bridge?.tell(channel, values);
    },
    sendRecord(channel, record) {
      if (!connection?.bridge) return;
      connection.bridge.tell(RECORD_CHANNEL, [channel, findChange(records.get(channel), record)]);
      records.set(channel, record);
    },
    holdsRecord: (channel) => records.has(channel),
  };

  return {
    window,
    options,
    events,
    page: () => current,
    layer: () => connection?.system ?? null,
    open: () => openQuietly({ width, height, ...position }),
    observe: placement.observe,
    keyOwner: () => keyOwner,
    takeFacts(next) {
      facts = next;
    },
    pageGone,
    gone,
  };
}
