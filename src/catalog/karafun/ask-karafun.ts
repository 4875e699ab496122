import { createHash } from 'node:crypto';
import { askService, ServiceError } from '../../machine/ask-service.ts';
import { AccountError } from './account-error.ts';
import { elementsNamed, isReplyOk, isSessionKey, LARGEST_REPLY_BYTES, type ReplyElement, readReply } from './reply.ts';

const LONGEST_MS = 15_000;

export interface KaraFunService {
  readonly apiOrigin: string;
  /** With it every signed text begins. */
  readonly signingConstant: string;
}

/** All that is asked of an account. */
export type KaraFunQuestion =
  | { readonly path: 'session/info'; readonly query: { readonly client?: string } }
  | { readonly path: 'search/top'; readonly query: { readonly query: string; readonly offset: '0' } }
  | { readonly path: 'song/info'; readonly query: { readonly song: string } }
  | { readonly path: 'song/request'; readonly query: { readonly song: string; readonly offline: 'play' } };

/** Asks once, in the name of the account that the session key belongs to. Fails with an `AccountError`. */
export async function askKaraFun(
  service: KaraFunService,
  question: KaraFunQuestion,
  sessionKey: string,
  signal: AbortSignal | null,
): Promise<ReplyElement> {
  const isSongRequest = question.path === 'song/request';
  try {
    await using reply = await askService({
      ...signedQuestion(service, question, sessionKey, Math.floor(Date.now() / 1000)),
      method: 'GET',
      body: null,
      longestMs: LONGEST_MS,
      longestSilenceMs: null,
      signal,
      redirects: null,
    });
    if (reply.status === 401) throw new AccountError('expired', { isUnconfirmed: question.path !== 'session/info' });
    if (isSongRequest && (reply.status === 402 || reply.status === 403)) throw new AccountError('not-entitled');
    if (reply.status < 200 || reply.status > 299) throw new AccountError('unavailable');
    const parts: Uint8Array[] = [];
    await reply.read({ types: null, largest: LARGEST_REPLY_BYTES }, (part) => void parts.push(part));
    const root = readReply(new TextDecoder().decode(Buffer.concat(parts)));
    if (isReplyOk(root)) return root;
    const [error] = elementsNamed(root, 'error');
    const isOver =
      error?.text.trim() === 'INVALID_SESSION' || error?.attributes.get('action')?.toLowerCase() === 'restart';
    throw new AccountError(isOver ? 'expired' : isSongRequest ? 'not-entitled' : 'unavailable');
  } catch (cause) {
    throw cause instanceof AccountError ? cause : new AccountError(troubleOf(cause), { cause });
  }
}

function troubleOf(error: unknown) {
  if (!(error instanceof ServiceError) || error.reason === 'length') return 'invalid-response';
  return error.reason === 'cancelled' ? 'cancelled' : 'unavailable';
}

/** KaraFun believes a question whose address, time and session key are signed as they are sent. */
export function signedQuestion(
  { apiOrigin, signingConstant }: KaraFunService,
  { path, query }: KaraFunQuestion,
  sessionKey: string,
  unixSeconds: number,
) {
  if (!isSessionKey(sessionKey)) throw new Error('This is no session key.');
  const pairs = Object.entries({ ...query, sk: sessionKey })
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([name, value]) => `${name}=${encoded(value)}`);
  const address = `${apiOrigin}/${path}?${pairs.join('&')}`;
  const signed = [signingConstant, address, unixSeconds, sessionKey].join('|');
  return {
    address,
    headers: {
      'x-request-timestamp': String(unixSeconds),
      'x-request-signature': createHash('sha256').update(signed).digest('hex'),
      'user-agent': 'TarnwickMelvane (authenticated account integration)',
      accept: 'application/xml,text/xml',
      'session-language': 'en-US',
    },
  };
}

/** Also what `encodeURIComponent` leaves as it is. */
function encoded(value: string): string {
  return encodeURIComponent(value).replace(
    /[!'()*]/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`,
  );
}
