import { randomUUID } from 'node:crypto';
import type { Browser } from './browser.ts';
import type { DevtoolsSession } from './devtools.ts';
import { reportFault } from './faults.ts';

const LONGEST_OPENING_MS = 5_000;

/** A living page that can open another window. */
export interface Lender {
  readonly targetId: string;
  readonly page: { readonly session: DevtoolsSession };
}

/** The pages of one run of the browser, each in a window of its own. */
export interface Targets {
  /** The page with which the browser began, as long as no window has taken it. */
  takeFirst(): string | null;
  /**
   * Opens another window. Only a page can open one without the furniture of a browser, so a living one has to lend
   * itself; from its side it is closed off, as if it had never opened anything.
   */
  open(lenders: readonly Lender[], address: string): Promise<string>;
}

export function watchTargets({ devtools, firstTarget }: Browser): Targets {
  const ours = new Set([firstTarget]);
  let first: string | null = firstTarget;
  let opening: { readonly mark: string; found(targetId: string): void } | null = null;
  let last: Promise<unknown> = Promise.resolve();

  const look = ({ targetInfo }: { targetInfo: { targetId: string; type: string; url: string } }) => {
    const { targetId, type, url } = targetInfo;
    if (type !== 'page' || ours.has(targetId)) return;
    if (opening && url.includes(opening.mark)) {
      ours.add(targetId);
      opening.found(targetId);
    } else if (!opening || !['', 'about:blank', ':'].includes(url)) {
      // No page may open windows, and nor may the user.
      devtools.send('Target.closeTarget', { targetId }).catch(() => {});
    }
  };
  devtools.on('Target.targetCreated', look);
  devtools.on('Target.targetInfoChanged', look);
  devtools.on('Target.targetDestroyed', ({ targetId }) => {
    ours.delete(targetId);
    if (targetId === first) first = null;
  });

  const openFrom = async ({ targetId, page }: Lender, address: string) => {
    const mark = randomUUID();
    const { promise, resolve, reject } = Promise.withResolvers<string>();
    const late = setTimeout(() => reject(new Error('The browser opened no window.')), LONGEST_OPENING_MS);
    opening = { mark, found: resolve };
    try {
      const ask = async () => {
        // A world of its own: the page's scripts have no part in this.
        const world = await page.session.send('Page.createIsolatedWorld', { frameId: targetId });
        await page.session.send('Runtime.evaluate', {
          expression: `void open(${JSON.stringify(`${address}&mark=${mark}`)}, '', 'popup,noopener')`,
          contextId: world.executionContextId,
          userGesture: true,
        });
      };
      ask().catch(reject);
      return await promise;
    } finally {
      clearTimeout(late);
      opening = null;
      const { targetInfos } = await devtools.send('Target.getTargets');
      for (const targetInfo of targetInfos) look({ targetInfo });
    }
  };

  return {
    takeFirst() {
      const taken = first;
      first = null;
      return taken;
    },
    open(lenders, address) {
      const result = last.then(async () => {
        for (const lender of lenders) {
          try {
            return await openFrom(lender, address);
          } catch (error) {
            reportFault(error);
          }
        }
        throw new Error('No window could be opened.');
      });
      last = result.catch(() => {});
      return result;
    },
  };
}
