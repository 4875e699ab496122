import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { inTurn } from '../shared/in-turn.ts';
import type { Browser } from './browser.ts';
import { BrowserGone, type DevtoolsSession, Gone } from './devtools.ts';
import { reportFault } from './faults.ts';
import type { Rectangle } from './platform.ts';

const LONGEST_OPENING_MS = 20_000;

/** The pages of one run of the browser, each in a window of its own. */
export interface Targets {
  /**
   * An empty window. The first that the browser has ready is still elsewhere, and has its own address. Null: no page is
   * left to open one.
   * Fails with `BrowserGone` when the last one closed in the same moment.
   */
  open(address: string, place: Partial<Rectangle>): Promise<Target | null>;
}

export interface Target {
  readonly targetId: string;
  /** The window takes no input while it is empty: Escape would stop what comes into it. */
  readonly session: DevtoolsSession;
}

/** A window on its way: `lender` is the page that opens it, `mark` stands in its address. */
interface Opening {
  readonly lender: string;
  readonly mark: string;
  found(targetId: string): void;
  lenderClosed(): void;
}

export function watchTargets({ devtools, firstTarget }: Browser): Targets {
  const ours = new Set([firstTarget]);
  const met = new Map<string, Promise<DevtoolsSession>>();
  const crashed = new Set<string>();
  let unused: string | null = firstTarget;
  let opening: Opening | null = null;
  const openInTurn = inTurn();

  const meet = (targetId: string): Promise<DevtoolsSession> => {
    const known = met.get(targetId);
    if (known) return known;
    const meeting = devtools.attach(targetId).then(async (session) => {
      await session.send('Input.setIgnoreInputEvents', { ignore: true });
      return session;
    });
    // `open` waits for it too, and hears of a failure.
    meeting.catch(() => {});
    met.set(targetId, meeting);
    return meeting;
  };

  const look = ({ targetInfo }: { readonly targetInfo: { targetId: string; type: string; url: string } }) => {
    const { targetId, type, url } = targetInfo;
    if (type !== 'page' || ours.has(targetId)) return;
    if (opening) void meet(targetId);
    if (opening && url.includes(opening.mark)) {
      ours.add(targetId);
      opening.found(targetId);
      opening = null;
    } else if (!opening || !['', ':', 'about:blank'].includes(url)) {
      // No page may open windows, and nor may the user.
      devtools.send('Target.closeTarget', { targetId }).catch(() => {});
    }
  };
  devtools.on('Target.targetCreated', look);
  devtools.on('Target.targetInfoChanged', look);
  devtools.on('Target.targetCrashed', ({ targetId }) => crashed.add(targetId));
  devtools.on('Target.targetDestroyed', ({ targetId }) => {
    ours.delete(targetId);
    met.delete(targetId);
    if (targetId === unused) unused = null;
    if (targetId === opening?.lender) opening.lenderClosed();
  });

  /**
   * Only a page can open a window without the furniture of a browser. From the page's side it is closed off, as if it
   * had never opened anything: each window has a process of its own.
   */
  const askPage = async (targetId: string, address: string, features: string) => {
    const session = await devtools.attach(targetId);
    try {
      // In a world of its own: the page's scripts have no part in this.
      const { executionContextId } = await session.send('Page.createIsolatedWorld', { frameId: targetId });
      await session.send('Runtime.evaluate', {
        expression: `void open(${JSON.stringify(address)}, '', '${features}')`,
        contextId: executionContextId,
        userGesture: true,
      });
    } finally {
      devtools.send('Target.detachFromTarget', { sessionId: session.id }).catch(() => {});
    }
  };

  /** A page that is just loading may lose the world in which it was asked. */
  const keepAsking = async (targetId: string, address: string, features: string, wanted: () => boolean) => {
    while (wanted()) {
      try {
        return await askPage(targetId, address, features);
      } catch (error) {
        if (error instanceof Gone) throw error;
        await wait(20);
      }
    }
  };

  const openFrom = async (lender: string, address: string, features: string): Promise<string> => {
    const mark = randomUUID();
    const { promise, resolve, reject } = Promise.withResolvers<string>();
    const late = setTimeout(() => reject(new Error('The browser opened no window.')), LONGEST_OPENING_MS);
    const lenderClosed = () => reject(new Gone('The window that was to open another one has closed.'));
    opening = { lender, mark, found: resolve, lenderClosed };
    try {
      keepAsking(lender, `${address}&mark=${mark}`, features, () => opening?.mark === mark).catch(reject);
      return await promise;
    } finally {
      clearTimeout(late);
      opening = null;
      const { targetInfos } = await devtools.send('Target.getTargets');
      for (const targetInfo of targetInfos) look({ targetInfo });
    }
  };

  const openTarget = async (address: string, { x, y, width, height }: Partial<Rectangle>): Promise<string | null> => {
    const ready = unused;
    unused = null;
    if (ready !== null) return ready;
    // A window that has to grow at once is white for a moment.
    const place = Object.entries({ left: x, top: y, width, height }).filter(([, length]) => length !== undefined);
    const features = ['popup', 'noopener', ...place.map((entry) => entry.join('='))].join();
    const lenders = [...ours].sort((one, other) => Number(crashed.has(one)) - Number(crashed.has(other)));
    for (const lender of lenders) {
      try {
        return await openFrom(lender, address, features);
      } catch (error) {
        if (error instanceof BrowserGone) throw error;
        if (ours.has(lender)) reportFault(error);
      }
    }
    if (ours.size === 0) return null;
    throw new Error('No window could be opened.');
  };
  const open = async (address: string, place: Partial<Rectangle>): Promise<Target | null> => {
    const targetId = await openTarget(address, place);
    return targetId === null ? null : { targetId, session: await meet(targetId) };
  };

  return {
    open: (address, place) => openInTurn(() => open(address, place)),
  };
}
