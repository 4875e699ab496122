import application from '../../package.json' with { type: 'json' };

export interface ServiceQuestion {
  readonly address: string;
  readonly method: 'GET' | 'POST' | 'PUT';
  /** In lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string | null;
  /** From the first step to the last byte of the reply. Null: as long as something comes. */
  readonly longestMs: number | null;
  /** Between two parts of the reply, and before the first. Null: only the whole time counts. */
  readonly longestSilenceMs: number | null;
  readonly signal: AbortSignal | null;
  /** Null: the service may not send us elsewhere. */
  readonly redirects: { readonly most: number; approve(address: URL, status: number): boolean } | null;
}

export type ServiceFailure =
  'cancelled' | 'too-long' | 'unreachable' | 'redirect' | 'status' | 'type' | 'length' | 'text';

export class ServiceError extends Error {
  override readonly name = 'ServiceError';
  readonly reason: ServiceFailure;

  constructor(reason: ServiceFailure, cause: unknown = null) {
    super(`The service's reply can't be used: ${reason}`, { cause });
    this.reason = reason;
  }
}

/** Some firewalls let nobody through who doesn't say what he is. */
const USER_AGENT = `${application.name}/${application.version}`;
const REDIRECTS = [301, 302, 303, 307, 308];
/** All that another origin gets of our headers: the others may hold what only this service may know. */
const HARMLESS_HEADERS = /^(accept(-.*)?|user-agent)$/i;

/** How a question gets to the service: `fetch`, or over connections of its own. */
export type SendQuestion = (
  address: URL,
  question: {
    readonly method: string;
    readonly headers: Readonly<Record<string, string>>;
    readonly body: string | null;
    readonly redirect: 'manual';
    readonly signal: AbortSignal;
  },
) => Promise<Response>;

/**
 * Asks an outside service, without cookies. Any status is a reply: the caller judges it, reads the body within the bounds
 * that it names, and disposes of the reply (`await using`), which ends what is still arriving.
 */
export async function askService(
  { signal, redirects, ...question }: ServiceQuestion,
  send: SendQuestion = fetch,
): Promise<ServiceReply> {
  const silence = new Silence(question.longestSilenceMs);
  const deadlines = question.longestMs === null ? [] : [AbortSignal.timeout(question.longestMs)];
  const tooLong = AbortSignal.any([silence.signal, ...deadlines]);
  const ends = signal ? AbortSignal.any([tooLong, signal]) : tooLong;
  const failureOf = (error: unknown): ServiceError => {
    if (signal?.aborted) return new ServiceError('cancelled', error);
    if (tooLong.aborted) return new ServiceError('too-long', error);
    return error instanceof ServiceError ? error : new ServiceError('unreachable', error);
  };
  try {
    let address = new URL(question.address);
    let headers: ServiceQuestion['headers'] = { 'user-agent': USER_AGENT, ...question.headers };
    for (let followed = 0; ; followed += 1) {
      const { method, body } = question;
      const response = await silence.during(send(address, { method, headers, body, redirect: 'manual', signal: ends }));
      if (!REDIRECTS.includes(response.status)) return new ServiceReply(response, silence, failureOf);
      await response.body?.cancel();
      const next = URL.parse(response.headers.get('location') ?? '', address);
      if (!next || !redirects || method !== 'GET' || followed >= redirects.most) throw new ServiceError('redirect');
      const isBare = next.username === '' && next.password === '';
      if (!isBare || !redirects.approve(next, response.status)) throw new ServiceError('redirect');
      if (next.origin !== address.origin) {
        headers = Object.fromEntries(Object.entries(headers).filter(([name]) => HARMLESS_HEADERS.test(name)));
      }
      address = next;
    }
  } catch (error) {
    throw failureOf(error);
  }
}

/** Nobody says anything for so long that nothing will come any more. What we do with a part doesn't count. */
class Silence {
  readonly #longestMs: number | null;
  readonly #ended = new AbortController();

  constructor(longestMs: number | null) {
    this.#longestMs = longestMs;
  }

  get signal(): AbortSignal {
    return this.#ended.signal;
  }

  async during<Result>(waiting: Promise<Result>): Promise<Result> {
    if (this.#longestMs === null) return waiting;
    const timer = setTimeout(() => this.#ended.abort(), this.#longestMs);
    try {
      return await waiting;
    } finally {
      clearTimeout(timer);
    }
  }
}

export interface ReplyBounds {
  /** Such as "application/json"; null: any, for what proves itself in another way. */
  readonly types: readonly string[] | null;
  /** In bytes. */
  readonly largest: number;
}

export class ServiceReply implements AsyncDisposable {
  readonly status: number;
  readonly headers: Headers;
  readonly #body: ReadableStream<Uint8Array> | null;
  readonly #silence: Silence;
  readonly #failureOf: (error: unknown) => ServiceError;

  constructor({ status, headers, body }: Response, silence: Silence, failureOf: (error: unknown) => ServiceError) {
    this.status = status;
    this.headers = headers;
    this.#body = body;
    this.#silence = silence;
    this.#failureOf = failureOf;
  }

  /** Hands on the body as it arrives, and waits until `take` is done with each part. */
  async read({ types, largest }: ReplyBounds, take: (part: Uint8Array) => void | Promise<void>): Promise<void> {
    const type = this.headers.get('content-type')?.split(';')[0]?.trim().toLowerCase() ?? '';
    if (types && !types.includes(type)) throw new ServiceError('type');
    if (Number(this.headers.get('content-length') ?? 0) > largest) throw new ServiceError('length');
    let length = 0;
    for await (const part of this.#arriving()) {
      length += part.length;
      if (length > largest) throw new ServiceError('length');
      await take(part);
    }
  }

  async text(bounds: ReplyBounds): Promise<string> {
    const decoder = new TextDecoder('utf-8', { fatal: true });
    let text = '';
    try {
      await this.read(bounds, (part) => {
        text += decoder.decode(part, { stream: true });
      });
      return text + decoder.decode();
    } catch (error) {
      throw error instanceof TypeError ? new ServiceError('text', error) : error;
    }
  }

  async json(bounds: ReplyBounds): Promise<unknown> {
    const text = await this.text(bounds);
    try {
      return JSON.parse(text);
    } catch (error) {
      throw new ServiceError('text', error);
    }
  }

  async [Symbol.asyncDispose](): Promise<void> {
    // What has been read, or has failed, has nothing more to end.
    if (this.#body && !this.#body.locked) await this.#body.cancel().catch(() => {});
  }

  /** Only a failure on the way is the service's; what the taker throws stays as it is. */
  async *#arriving(): AsyncGenerator<Uint8Array> {
    const parts = this.#body?.getReader();
    if (!parts) return;
    try {
      for (;;) {
        const { value } = await this.#silence.during(parts.read()).catch((error: unknown) => {
          throw this.#failureOf(error);
        });
        if (value === undefined) return;
        yield value;
      }
    } finally {
      await parts.cancel().catch(() => {});
    }
  }
}
