import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import type { Protocol } from 'puppeteer-core';
import { cachePlace } from '../machine/cache-place.ts';
import { findBrowser, isWithoutMonitor, quietSwitches } from './browser.ts';
import { connectDevtools, type Devtools, type DevtoolsSession, Gone, ignoreGone } from './devtools.ts';
import { reportFault } from './faults.ts';
import type { Signal } from './signal.ts';
import { createSignal } from './signal.ts';

/** Something that the page wants of the internet. */
export interface OutsideRequest {
  readonly method: string;
  readonly address: string;
  /** As the browser calls it: "Document", "Media", "XHR" and so on. */
  readonly kind: string;
  /** It is to take the place of the whole page. */
  readonly isWholePage: boolean;
  readonly headers: Readonly<Record<string, string>>;
}

export interface OutsideAnswer extends Pick<OutsideRequest, 'method' | 'address' | 'kind'> {
  readonly status: number;
  /** What the page had sent, when it was a text of a reasonable length. */
  readonly sent: string | null;
  /** Resolves when all of it has come; fails when that can't be any more. */
  body(): Promise<Buffer>;
}

export interface OutsidePageOptions {
  readonly title: string;
  readonly width: number;
  readonly height: number;
  readonly muted: boolean;
  /** Comes before the browser's own name. */
  readonly userAgent: string;
  /**
   * False: it isn't sent. A record: it is sent with these headers in place of its own. A text: this HTML is the answer,
   * and nothing is sent.
   */
  judge(request: OutsideRequest): boolean | string | Readonly<Record<string, string>>;
}

/**
 * A page that isn't ours, in a window of its own browser. Nothing of it stays: neither cookies nor keys reach the disk,
 * and it can neither download, nor open windows, nor ask for permissions. Whatever it sends passes the caller's judgement.
 */
export interface OutsidePage {
  /** Fails when nothing comes. */
  load(address: string): Promise<void>;
  focus(): Promise<void>;
  /** The user is in its window. The browser doesn't tell when he leaves it. */
  hasFocus(): Promise<boolean>;
  /** Out of reach of the page's own scripts. */
  run(script: string): Promise<unknown>;
  /** Resolves when the window, its process and its profile are gone. */
  close(): Promise<void>;
  /** Whoever closed it. */
  readonly closed: Signal<void>;
  /** Its whole content can be read at this address. */
  readonly ready: Signal<string>;
  readonly answered: Signal<OutsideAnswer>;
  /** It wanted another window for this address. */
  readonly linkFollowed: Signal<string>;
}

export interface OutsidePages {
  open(options: OutsidePageOptions): Promise<OutsidePage>;
  closeAll(): Promise<void>;
}

const LONGEST_START_MS = 30_000;
const LONGEST_FAREWELL_MS = 3_000;
const LONGEST_SENT = 16_384;
/** A window that is opened empty gets its address soon, or never. */
const LONGEST_EMPTY_MS = 1_000;

/** All other addresses lead to other programs. The browser would open the one for letters without a question. */
const SCHEMES = ['https', 'http', 'data', 'blob', 'about'];
const PREFERENCES = { policy: { url_blocklist: ['*'], url_allowlist: SCHEMES.map((scheme) => `${scheme}:*`) } };

/** Runs in each document: the page stays when such an address is followed, in place of showing an error. */
const STAY = `navigation.addEventListener('navigate', (event) => {
  if (!/^(${SCHEMES.join('|')}):/.test(event.destination.url)) event.preventDefault();
});`;

/** A page could talk to anybody over a web socket, and nobody would be asked. */
const POLICY = 'connect-src https: data: blob:';

/** Runs before the scripts of each document, and holds for the workers that they make from their own text, too. */
const ADD_POLICY = `(() => {
  const add = () => {
    if (!document.head) return false;
    const policy = document.createElement('meta');
    policy.httpEquiv = 'Content-Security-Policy';
    policy.content = ${JSON.stringify(POLICY)};
    document.head.prepend(policy);
    return true;
  };
  if (add()) return;
  new MutationObserver((_, observer) => add() && observer.disconnect()).observe(document, {
    childList: true,
    subtree: true,
  });
})()`;

/** The profiles of all of them lie in one folder, which goes at each start: a run that was killed leaves nothing. */
export function createOutsidePages(profileFolder: string, cacheFolder: string): OutsidePages {
  const place = cachePlace(cacheFolder, 'outside', profileFolder);
  rmSync(place, { recursive: true, force: true });
  const open = new Set<OutsidePage>();
  return {
    async open(options) {
      await mkdir(place, { recursive: true, mode: 0o700 });
      const page = await openOutsidePage(mkdtempSync(join(place, 'page-')), options);
      open.add(page);
      page.closed.subscribe(() => open.delete(page));
      return page;
    },
    async closeAll() {
      await Promise.all([...open].map((page) => page.close()));
    },
  };
}

async function openOutsidePage(profile: string, options: OutsidePageOptions): Promise<OutsidePage> {
  await mkdir(join(profile, 'Default'), { mode: 0o700 });
  await writeFile(join(profile, 'Default/Preferences'), JSON.stringify(PREFERENCES));
  const child = spawn(findBrowser(), switchesOf(profile, options), {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    detached: process.platform !== 'win32',
    // Else they would lie among those of the user's own browser.
    env: { ...process.env, BREAKPAD_DUMP_LOCATION: join(profile, 'crashes') },
  });
  const ended = new Promise<void>((resolve) => {
    child.once('exit', () => resolve());
    child.once('error', () => resolve());
  });
  const gone = ended.then(() => rm(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));
  gone.catch(reportFault);
  const impatience = setTimeout(() => child.kill('SIGKILL'), LONGEST_START_MS);
  try {
    const [, , , output, input] = child.stdio;
    const devtools = connectDevtools(input as Readable, output as Writable, reportFault);
    const targetId = await Promise.race([
      firstPageOf(devtools),
      ended.then(() => Promise.reject(new Gone('It ended.'))),
    ]);
    const session = await devtools.attach(targetId);
    const signals = {
      closed: createSignal<void>(reportFault),
      ready: createSignal<string>(reportFault),
      answered: createSignal<OutsideAnswer>(reportFault),
      linkFollowed: createSignal<string>(reportFault),
    };
    const close = async () => {
      devtools.send('Browser.close').catch(() => {});
      if ((await Promise.race([ended, wait(LONGEST_FAREWELL_MS, 'late', { ref: false })])) === 'late') {
        child.kill('SIGKILL');
      }
      await gone;
    };
    ended.then(() => signals.closed.emit()).catch(reportFault);
    devtools.on('Target.targetDestroyed', (target) => target.targetId === targetId && void close());
    devtools.on('Target.targetCrashed', (target) => target.targetId === targetId && void close());

    await judgeRequests(devtools, targetId, options, signals.linkFollowed.emit);
    await cutSockets(devtools, session);
    await devtools.send('Browser.setDownloadBehavior', { behavior: 'deny' });
    await followAnswers(session, ended, signals.answered.emit);
    await session.send('Page.enable');
    session.on('Page.domContentEventFired', () => {
      addressOf(session).then(signals.ready.emit).catch(ignoreGone).catch(reportFault);
    });
    const { userAgent } = await devtools.send('Browser.getVersion');
    if (options.userAgent) {
      await session.send('Network.setUserAgentOverride', { userAgent: `${options.userAgent} ${userAgent}` });
    }

    const run = async (expression: string): Promise<unknown> => {
      const { executionContextId } = await session.send('Page.createIsolatedWorld', { frameId: targetId });
      const { result } = await session.send('Runtime.evaluate', {
        expression,
        contextId: executionContextId,
        returnByValue: true,
        awaitPromise: true,
      });
      return result.value;
    };
    return {
      async load(url) {
        const { errorText } = await session.send('Page.navigate', { url });
        if (errorText) throw new Error(`The page could not be loaded: ${errorText}`);
      },
      focus: () => session.send('Page.bringToFront'),
      hasFocus: async () => (await run('document.hasFocus()')) === true,
      run,
      close,
      ...signals,
    };
  } catch (error) {
    child.kill('SIGKILL');
    await gone;
    throw error;
  } finally {
    clearTimeout(impatience);
  }
}

function switchesOf(profile: string, { title, width, height, muted }: OutsidePageOptions): readonly string[] {
  const start = `<title>${title.replace(/[^\p{L}\p{N} ]/gu, '')}</title>`;
  return [
    ...quietSwitches(),
    `--user-data-dir=${profile}`,
    // In memory only.
    '--incognito',
    `--app=data:text/html;charset=utf-8,${encodeURIComponent(start)}`,
    `--window-size=${width},${height}`,
    '--deny-permission-prompts',
    '--disable-features=Translate,MediaRouter',
    ...(muted ? ['--mute-audio'] : []),
    ...(isWithoutMonitor() || process.env.MELVANE_TEST_SCREENS ? ['--headless=new'] : []),
  ];
}

async function firstPageOf(devtools: Devtools): Promise<string> {
  const { promise, resolve } = Promise.withResolvers<string>();
  devtools.on('Target.targetCreated', ({ targetInfo }) => {
    if (targetInfo.type === 'page') resolve(targetInfo.targetId);
  });
  await devtools.send('Target.setDiscoverTargets', { discover: true });
  return promise;
}

/** On the browser itself: there also the requests of workers and of frames in other processes pass. */
async function judgeRequests(
  devtools: Devtools,
  page: string,
  { judge }: OutsidePageOptions,
  linkFollowed: (address: string) => void,
): Promise<void> {
  /** Windows that the page has opened. Each is asked for its first address, and goes. */
  const furtherPages = new Set<string>();
  const closeFurther = async (targetId: string): Promise<void> => {
    if (furtherPages.delete(targetId)) await devtools.send('Target.closeTarget', { targetId });
  };
  devtools.on('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
    if (type !== 'page' || targetId === page) return;
    furtherPages.add(targetId);
    setTimeout(() => closeFurther(targetId).catch(() => {}), LONGEST_EMPTY_MS).unref();
  });

  const answer = async (event: Protocol.Fetch.RequestPausedEvent): Promise<void> => {
    const { requestId, request, resourceType: kind, frameId } = event;
    if (event.responseStatusCode !== undefined) return letIn(devtools, event);
    const isFurther = furtherPages.has(frameId);
    const verdict =
      !isFurther &&
      judge({
        method: request.method,
        address: request.url,
        kind,
        isWholePage: kind === 'Document' && frameId === page,
        headers: request.headers,
      });
    if (isFurther) {
      linkFollowed(request.url);
      await closeFurther(frameId);
    } else if (verdict === false) {
      // A page that wants to leave stays, in place of showing an error.
      await devtools.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    } else if (typeof verdict === 'string') {
      await devtools.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: 200,
        responseHeaders: [{ name: 'Content-Type', value: 'text/html; charset=utf-8' }],
        body: Buffer.from(verdict).toString('base64'),
      });
    } else {
      const headers = verdict === true ? null : Object.entries(verdict).map(([name, value]) => ({ name, value }));
      await devtools.send('Fetch.continueRequest', { requestId, ...(headers && { headers }) });
    }
  };
  // What was given up meanwhile has no answer any more.
  devtools.on('Fetch.requestPaused', (event) => void answer(event).catch(() => {}));
  await devtools.send('Fetch.enable', {
    patterns: [{ urlPattern: '*' }, { urlPattern: '*', requestStage: 'Response', resourceType: 'Other' }],
  });
}

/** Scripts of workers bring their own policy along. */
async function letIn(
  devtools: Devtools,
  { requestId, responseStatusCode, responseHeaders = [] }: Protocol.Fetch.RequestPausedEvent,
): Promise<void> {
  await devtools.send('Fetch.continueResponse', {
    requestId,
    responseCode: responseStatusCode ?? 200,
    responseHeaders: [...responseHeaders, { name: 'Content-Security-Policy', value: POLICY }],
  });
}

/** In each document, also in those of frames that have a process of their own. */
async function cutSockets(devtools: Devtools, session: DevtoolsSession): Promise<void> {
  await session.send('Page.enable');
  await session.send('Page.addScriptToEvaluateOnNewDocument', { source: STAY + ADD_POLICY });
  session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const inner = devtools.attached(sessionId);
    const prepared = targetInfo.type === 'iframe' ? cutSockets(devtools, inner) : Promise.resolve();
    // One that is gone already needs nothing more.
    prepared.then(() => inner.send('Runtime.runIfWaitingForDebugger')).catch(() => {});
  });
  await session.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
}

async function followAnswers(
  session: DevtoolsSession,
  browserEnded: Promise<void>,
  answered: (answer: OutsideAnswer) => void,
): Promise<void> {
  const asked = new Map<
    string,
    Pick<OutsideAnswer, 'method' | 'sent'> & { readonly ended: PromiseWithResolvers<void> }
  >();
  session.on('Network.requestWillBeSent', ({ requestId, request }) => {
    const ended = Promise.withResolvers<void>();
    ended.promise.catch(() => {});
    asked.set(requestId, { method: request.method, sent: request.postData ?? null, ended });
  });
  session.on('Network.responseReceived', ({ requestId, response, type }) => {
    const question = asked.get(requestId);
    if (!question) return;
    const { method, sent, ended } = question;
    answered({
      method,
      address: response.url,
      kind: type,
      status: response.status,
      sent,
      async body() {
        // Then the next question fails.
        await Promise.race([ended.promise, browserEnded]);
        const { body, base64Encoded } = await session.send('Network.getResponseBody', { requestId });
        return Buffer.from(body, base64Encoded ? 'base64' : 'utf8');
      },
    });
  });
  session.on('Network.loadingFinished', ({ requestId }) => {
    asked.get(requestId)?.ended.resolve();
    asked.delete(requestId);
  });
  session.on('Network.loadingFailed', ({ requestId, errorText }) => {
    asked.get(requestId)?.ended.reject(new Error(errorText));
    asked.delete(requestId);
  });
  await session.send('Network.enable', {
    maxPostDataSize: LONGEST_SENT,
    maxTotalBufferSize: 2 * 1024 * 1024,
    maxResourceBufferSize: 512 * 1024,
  });
}

async function addressOf(session: DevtoolsSession): Promise<string> {
  const { frameTree } = await session.send('Page.getFrameTree');
  return frameTree.frame.url;
}
