import { AccountError } from '../../../catalog/karafun/account-error.ts';
import { isReplyOk, readReply, sessionKeyOf } from '../../../catalog/karafun/reply.ts';
import type { OutsideAnswer, OutsidePage, OutsideRequest } from '../../../platform/outside-page.ts';
import type { Desktop } from '../../../platform/platform.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { KaraFunPlaces } from '../../deployment.ts';
import type { ProviderCredentials } from '../credentials.ts';

/** What KaraFun gives its own page when somebody signs in there. */
export interface KaraFunSession {
  readonly sessionKey: string;
  readonly clientId: string | null;
}

const LONGEST_MS = 3 * 60_000;
const LARGEST_REPLY_BYTES = 512 * 1024;
const LOGIN_PATH = '/my/login.html?backurl=%2Fweb%2Fdiscover%2F';
const FORM_PATH = '/my/loginv.html';
const PLAYER_PATH = '/web/discover/';
const ACCOUNT_PATHS = ['/', '/my/', '/my/index.html'];
const SESSION_PATH = '/session/open';
/** Songs, searches and remote controls have no place in a sign-in. */
const UNWANTED_CALL = /^\/(song\/request|community\/request|session\/remote)$|^\/search\//;
const UNWANTED_FILE = /\.(kit|kfn|mp3|ogg|mp4|m3u8)$/i;
const READING = ['GET', 'HEAD', 'OPTIONS'];

const CANCELLED = 'KaraFun sign-in was cancelled.';
const UNSUPPORTED = 'KaraFun sign-in returned an unsupported response.';
const INCOMPLETE = 'KaraFun sign-in could not complete. Use the official sign-in page and retry.';

/**
 * Lets the host sign in on KaraFun's own page, and takes the session that the page opens. Nothing of the page stays.
 * Refuses with its sentence.
 */
export async function signInOnPage(
  desktop: Pick<Desktop, 'openOutsidePage'>,
  places: KaraFunPlaces,
  credentials: ProviderCredentials | null,
  signal: AbortSignal,
): Promise<KaraFunSession> {
  signal.throwIfAborted();
  const login = `${places.webOrigin}${LOGIN_PATH}`;
  const { promise, resolve, reject } = Promise.withResolvers<KaraFunSession>();
  promise.catch(() => {});
  const fail = (sentence: string) => (cause: unknown) =>
    reject(cause instanceof Refusal ? cause : new Refusal(sentence, { cause }));
  const patience = setTimeout(fail(INCOMPLETE), LONGEST_MS, null);
  const cancel = () => fail(CANCELLED)(null);
  signal.addEventListener('abort', cancel);

  let isSent = false;
  let isRedirected = false;
  let page: OutsidePage | null = null;
  try {
    const opened = await desktop.openOutsidePage({
      title: 'Connect KaraFun',
      width: 1100,
      height: 800,
      muted: true,
      userAgent: 'TarnwickMelvane (account connection)',
      judge(request) {
        const isForm = isLoginForm(request, places);
        isSent ||= isForm;
        return isForm || isNeeded(request, places);
      },
    });
    page = opened;
    opened.closed.subscribe(cancel);
    let unused = credentials;
    opened.ready.subscribe((address) => {
      if (address === login && unused) {
        const script = fillScript(unused, places);
        unused = null;
        // Then the host types it himself.
        opened.run(script).catch(() => {});
      } else if (isSent && !isRedirected && ACCOUNT_PATHS.some((path) => address === places.webOrigin + path)) {
        isRedirected = true;
        opened.load(`${places.webOrigin}${PLAYER_PATH}`).catch(fail(INCOMPLETE));
      }
    });
    opened.answered.subscribe((answer) => {
      sessionIn(answer, places).then((session) => session && resolve(session), fail(UNSUPPORTED));
    });
    // A page that was left for the next one is no failure.
    opened.load(login).catch((error: unknown) => isSent || fail(INCOMPLETE)(error));
    return await promise;
  } catch (error) {
    throw error instanceof Refusal ? error : new Refusal(INCOMPLETE, { cause: error });
  } finally {
    clearTimeout(patience);
    signal.removeEventListener('abort', cancel);
    await page?.close();
  }
}

/** Whatever stands behind its address, such as a language. */
function isLoginForm({ method, address }: OutsideRequest, { webOrigin }: KaraFunPlaces): boolean {
  const url = URL.parse(address);
  return method === 'POST' && url?.origin === webOrigin && url.pathname === FORM_PATH;
}

function isNeeded({ method, address, kind, isWholePage }: OutsideRequest, places: KaraFunPlaces): boolean {
  const url = URL.parse(address);
  if (!url || kind === 'Media' || UNWANTED_FILE.test(url.pathname)) return false;
  if (isWholePage) {
    const isKaraFun = url.origin === places.webOrigin || url.hostname === places.mediaDomains[0];
    return isKaraFun && url.protocol === 'https:' && READING.includes(method);
  }
  if (url.origin !== places.apiOrigin) return READING.includes(method);
  return !UNWANTED_CALL.test(url.pathname) && (READING.includes(method) || url.pathname === SESSION_PATH);
}

/** Null: this isn't the answer to a login. */
async function sessionIn(answer: OutsideAnswer, places: KaraFunPlaces): Promise<KaraFunSession | null> {
  const { address, kind, method, status, sent } = answer;
  const url = new URL(address);
  const isOpening =
    url.origin === places.apiOrigin && url.pathname === SESSION_PATH && (method === 'GET' || method === 'POST');
  const isPage = kind === 'Document' && url.origin === places.webOrigin;
  if ((isOpening || isPage) && [401, 403, 429].includes(status)) throw new Refusal(INCOMPLETE);
  const login = url.searchParams.get('login') || new URLSearchParams(sent ?? '').get('login');
  if (!isOpening || !login?.trim()) return null;
  const body = await answer.body();
  if (body.length > LARGEST_REPLY_BYTES) throw new AccountError('invalid-response');
  const reply = readReply(body.toString());
  const sessionKey = sessionKeyOf(reply);
  if (!isReplyOk(reply) || sessionKey === null) throw new Refusal(INCOMPLETE);
  const clientId = url.searchParams.get('client') ?? '';
  return { sessionKey, clientId: /^\d{1,5}$/.test(clientId) ? clientId : null };
}

/** Writes the login into the form, unless the host has begun to. He sends it himself. */
function fillScript({ username, password }: ProviderCredentials, { webOrigin }: KaraFunPlaces): string {
  return `(() => {
    const form = document.querySelector('form#frm_login[name="signform"]');
    const { origin, pathname } = new URL(form?.action ?? 'about:blank');
    if (form?.method !== 'post' || origin + pathname !== ${JSON.stringify(webOrigin + FORM_PATH)}) return;
    const name = form.querySelector('input[name="frm_login"]');
    const password = form.querySelector('input[name="frm_password"][type="password"]');
    if (!name || !password || name.value || password.value) return;
    name.value = ${JSON.stringify(username)};
    password.value = ${JSON.stringify(password)};
  })()`;
}
