/** One end of the connection between the main process and a window. Both ends run the same code. */
export interface Wire {
  ask(channel: string, values: readonly unknown[]): Promise<unknown>;
  tell(channel: string, values: readonly unknown[]): void;
  /** Takes a text from the other end. Throws when it makes no sense. */
  receive(text: string): void;
  /** Questions still waiting fail with this sentence. */
  close(reason: string): void;
}

export interface WireEnd {
  transmit(text: string): void;
  answer(channel: string, values: readonly unknown[]): unknown;
  hear(channel: string, values: readonly unknown[]): void;
}

/**
 * Windows get this function as source text, so it uses nothing but its argument and the language itself.
 *
 * A value that may be undefined travels as a list of none or one, since JSON has no undefined.
 */
export function createWire(end: WireEnd): Wire {
  const { parse, stringify } = JSON;
  const waiting = new Map<unknown, { resolve(value: unknown): void; reject(error: Error): void }>();
  let lastId = 0;
  let closed: string | null = null;
  let arrived: string[] = [];

  /** What JSON would change in silence is refused: NaN and infinity, undefined in a list, dates, functions and so on. */
  const checkPlain = (value: unknown): void => {
    if (value === null || typeof value === 'string' || typeof value === 'boolean') return;
    if (typeof value === 'number') {
      if (Number.isFinite(value)) return;
      throw new TypeError(`${value} can't be sent between a window and the main process.`);
    }
    if (Array.isArray(value)) {
      for (const row of value) checkPlain(row);
      return;
    }
    const prototype = typeof value === 'object' ? Object.getPrototypeOf(value) : undefined;
    if (prototype !== null && prototype !== Object.prototype) {
      throw new TypeError('Only plain data can be sent between a window and the main process.');
    }
    for (const member of Object.values(value as object)) if (member !== undefined) checkPlain(member);
  };
  const pack = (value: unknown): readonly unknown[] => {
    if (value === undefined) return [];
    checkPlain(value);
    return [value];
  };
  const unpack = (packed: unknown): unknown => {
    if (Array.isArray(packed) && packed.length <= 1) return packed[0];
    throw new TypeError('A message that makes no sense.');
  };
  /**
   * A browser takes seconds over one text of many megabytes, most of all with letters that aren't Latin, and its page
   * stands still meanwhile. So a long text goes in plain letters and in parts, each behind a plus; an empty part ends it.
   */
  const send = (...message: readonly unknown[]) => {
    const text = stringify(message);
    const partLength = 65_536;
    if (text.length <= partLength) return end.transmit(text);
    const plain = (letter: string) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`;
    for (let start = 0; start < text.length; start += partLength) {
      end.transmit(`+${text.slice(start, start + partLength).replace(/[^\0-~]/g, plain)}`);
    }
    end.transmit('+');
  };

  const reply = async (id: unknown, channel: string, values: readonly unknown[]) => {
    try {
      const value = pack(await end.answer(channel, values));
      if (closed === null) send('answer', id, value);
    } catch (error) {
      if (closed === null) send('failure', id, error instanceof Error ? error.message : String(error));
    }
  };

  return {
    ask: (channel, values) =>
      new Promise((resolve, reject) => {
        if (closed !== null) throw new Error(closed);
        const packed = values.map(pack);
        const id = ++lastId;
        waiting.set(id, { resolve, reject });
        send('ask', id, channel, packed);
      }),
    tell(channel, values) {
      const packed = values.map(pack);
      if (closed === null) send('tell', channel, packed);
    },
    receive(text) {
      const isPart = text.startsWith('+');
      if (isPart && text.length > 1) return void arrived.push(text.slice(1));
      const [kind, ...rest]: unknown[] = parse(isPart ? arrived.join('') : text);
      arrived = [];
      if (kind === 'answer' || kind === 'failure') {
        const [id, result] = rest;
        const question = waiting.get(id);
        waiting.delete(id);
        if (kind === 'answer') question?.resolve(unpack(result));
        else question?.reject(new Error(String(result)));
        return;
      }
      const values = rest.pop();
      const channel = rest.pop();
      if (typeof channel !== 'string' || !Array.isArray(values)) throw new TypeError('A message that makes no sense.');
      if (kind === 'ask') void reply(rest[0], channel, values.map(unpack));
      else if (kind === 'tell') end.hear(channel, values.map(unpack));
      else throw new TypeError('A message that makes no sense.');
    },
    close(reason) {
      closed = reason;
      for (const question of waiting.values()) question.reject(new Error(reason));
      waiting.clear();
    },
  };
}
