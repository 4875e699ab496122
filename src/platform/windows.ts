/*
 * Keeps the app's windows in one map, from the handle that callers hold to the platform window
 * behind it, and joins them to the browser runs and the system desk. A new window enters the map
 * before it opens, since page messages and browser events find their window by looking there.
 * Facts, keys and links come in through the desk and go to the window that sent them, stray keys
 * to the window that owns the keys. Events of the browser go to the window whose page has the
 * target.
 */
import { isRecord } from '../shared/record.ts';
import { createBrowserRuns } from './browser-runs.ts';
import { type DevtoolsSession, ignoreGone } from './devtools.ts';
import { reportFault } from './faults.ts';
import type { MessageDesk } from './messages.ts';
import { preparePageConnection } from './page-connection.ts';
import type { WindowFacts } from './page-layer.ts';
import type { PageServer, StartPage } from './page-server.ts';
import type { AppWindow, KeyPress, WindowOptions } from './platform.ts';
import { createSignal, type Signal } from './signal.ts';
import { passKeyOn } from './stray-keys.ts';
import { createSystemDesk, type SystemDesk } from './system-desk.ts';
import { createPlatformWindow, type PlatformWindow, type WindowGround } from './window.ts';

export interface Windows {
  readonly layer: SystemDesk;
  create(options: WindowOptions): Promise<AppWindow>;
  all(): readonly AppWindow[];
  /**
   * Null for a window that isn't in the map, such as one that has closed.
   */
  optionsOf(window: AppWindow): WindowOptions | null;
  livingPage(): DevtoolsSession | null;
  /** A living page, for which the browser is started where needed. */
  somePage(): Promise<DevtoolsSession>;
  observe(): Promise<void>;
  /** What a window says about itself and its surroundings. */
  readonly factsChanged: Signal<WindowFacts>;
  close(): Promise<void>;
}

export interface WindowsOptions {
  readonly server: PageServer;
  readonly messages: MessageDesk;
  readonly browserFolder: string;
  readonly startPage: StartPage;
  readonly comingUp: () => void;
  /** Of every window, as a data URL. */
  readonly icon: string;
  /** The script that draws menus and dialogs, as it stands now. */
  layerScript(): string;
}

export function createWindows({
  server,
  messages,
  browserFolder,
  startPage,
  comingUp,
  icon,
  layerScript,
}: WindowsOptions): Windows {
  const windows = new Map<AppWindow, PlatformWindow>();
  const factsChanged = createSignal<WindowFacts>(reportFault);
  /** The last one that was given the keyboard. What the pages report of it comes a moment late. */
  let given: AppWindow | null = null;
  let lastWindow = 0;
  // Counted over all windows and raised with each connection, so two pages of one window never
  // share a number.
  let lastPage = 0;
  // Never goes back to false: from then on, each end of the browser counts as wanted.
  let closing = false;

  // A fresh array, so a window that leaves the map during a loop doesn't change the list being
  // walked.
  const each = () => [...windows.values()];
  // Undefined for a target that no window shows; the callers then do nothing.
  const withTarget = (targetId: string) => each().find((window) => window.page()?.targetId === targetId);

  // Windows are tried in the order of their creation, and the first one with a layer decides.
  const livingPage = () =>
    each()
      .find((window) => window.layer() !== null)
      ?.page()?.page.session ?? null;

  const runs = createBrowserRuns(
    { server, browserFolder, startPage, comingUp },
    {
      started({ devtools }) {
        devtools.on('Target.targetDestroyed', ({ targetId }) => withTarget(targetId)?.gone());
        devtools.on('Target.targetCrashed', ({ targetId }) => withTarget(targetId)?.pageGone('page'));
      },
      // Windows without a page are passed over. For the others, an orderly end means they are
      // gone, while an unexpected one is reported as the loss of the browser.
      ended(inOrder) {
        for (const window of each().filter((window) => window.page() !== null)) {
          if (inOrder || closing) window.gone();
          else window.pageGone('browser');
        }
      },
    },
  );

  const layer = createSystemDesk((window) => windows.get(window)?.layer() ?? null);
  // The window takes the facts before the listeners of `factsChanged` hear them. They hear them
  // even if the window has left the map meanwhile.
  layer.handle('window:facts', (window, value) => {
    const facts = parseFacts(value);
    windows.get(window)?.takeFacts(facts);
    factsChanged.emit(facts);
  });
  layer.handle('window:key', (window, value) => windows.get(window)?.events.keyPressed.emit(parseKey(value)));
  // The key goes to the page of the window that `keyOwner` names, which needn't be the one that
  // reported it. Without an owner, or a page there, it is dropped.
  layer.handle('window:stray-key', async (window, value) => {
    const owner = windows.get(window)?.keyOwner();
    const session = owner && windows.get(owner)?.page()?.page.session;
    if (session) await passKeyOn(session, value).catch(ignoreGone);
  });
  layer.handle('window:link', (window, value) => windows.get(window)?.events.linkFollowed.emit(String(value)));

  const ground: WindowGround = {
    openTarget: runs.openTarget,
    // All app messages of one connection carry the same sender object. The layer script is asked
    // for anew each time, so a later page gets the script as it stands then.
    connect(window, { bridge }, lost) {
      const sender = { window, page: ++lastPage };
      return preparePageConnection(server, {
        bridge: bridge && {
          description: bridge,
          handlers: {
            answer: (channel, values) => messages.answer(sender, channel, values),
            hear: (channel, values) => messages.hear(sender, channel, values),
          },
        },
        system: {
          layer: layerScript(),
          icon,
          handlers: {
            answer: (kind, values) => layer.answer(window, kind, values),
            hear: (kind, values) => layer.hear(window, kind, values),
          },
        },
        lost,
      });
    },
    // The window last given the keyboard wins if it is visible and says it has focus. Otherwise
    // any window that says so wins, and if none does, the visible one last given it: after
    // `focusGiven(A)`, A is the answer even before its page reports focus, unless another window
    // still claims it.
    focusedWindow() {
      const last = given?.visible ? given : null;
      return last?.focused ? last : (each().find(({ window }) => window.focused)?.window ?? last);
    },
    focusGiven(window) {
      given = window;
    },
  };

  return {
    layer,
    async create(options) {
      const created = createPlatformWindow(++lastWindow, ground, options);
      const { window, events } = created;
      // Has to come before `open`, or the handlers above would find no window for what its page
      // reports while opening.
      windows.set(window, created);
      events.closed.subscribe(() => windows.delete(window));
      try {
        await created.open();
      } catch (error) {
        // A window that failed to open must not stay in `all()`; the caller gets the error itself.
        windows.delete(window);
        throw error;
      }
      return window;
    },
    all: () => [...windows.keys()],
    optionsOf: (window) => windows.get(window)?.options ?? null,
    livingPage,
    somePage: async () => livingPage() ?? (await runs.current()).firstPage,
    async observe() {
      // Each window has its own catch, so a page that is gone doesn't keep the others from being
      // observed.
      await Promise.all(each().map((window) => window.observe().catch(ignoreGone)));
    },
    factsChanged,
    async close() {
      // Set before the runs are closed, so that an `ended` during the closing isn't taken for a
      // crash.
      closing = true;
      await runs.close();
    },
  };
}

/**
 * Never throws on a value that is no record: flags become false and missing sizes NaN.
 */
function parseFacts(value: unknown): WindowFacts {
  const { focused, width, height, prefersDark } = isRecord(value) ? value : {};
  return {
    focused: focused === true,
    width: Number(width),
    height: Number(height),
    prefersDark: prefersDark === true,
  };
}

/**
 * Anything but 'down' counts as 'up', and modifiers count only when exactly true.
 */
function parseKey(value: unknown): KeyPress {
  const { type, code, key, control, alt, shift, meta } = isRecord(value) ? value : {};
  return {
    type: type === 'down' ? 'down' : 'up',
    code: String(code),
    key: String(key),
    control: control === true,
    alt: alt === true,
    shift: shift === true,
    meta: meta === true,
  };
}
