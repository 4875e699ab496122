/*
 * One table for each capability names its channels once. What the page calls, what the main process serves and what it
 * pushes are derived from it, so that a wrong name, argument or reply doesn't compile.
 *
 * To add a message: a line in the table of its capability, such as `playback.ts`; a new table also goes into
 * `host-bridge.ts`. The displays have tables of their own, such as `queue-display-bridge.ts`. Then, in the folder of that
 * capability in `src/main`:
 * - `request`, which a page calls as `bridge.NAME(…)`: `NAME` in what answers the table, in the `…-channels.ts`. It gets
 *   what came unparsed, checks it, and leaves the work to a service. `start-show.ts` lists who answers each table.
 * - `listener`, which a page hears with `bridge.NAME(callback)`: `running.tellHost(TABLE.NAME, …)`. Take `recordListener`
 *   for a large value of which little changes.
 */

/** The page asks and gets one reply, or a failure with its sentence. */
export interface RequestMember<Arguments extends readonly unknown[], Reply> {
  readonly kind: 'request';
  readonly channel: string;
  /** Sent after the page's own arguments. */
  readonly append?: readonly unknown[];
  /**
   * The channel on which a reply that is a record or a list travels: what the page holds of it already isn't sent again.
   */
  readonly record?: string;
  /** Never there: it carries the types. */
  readonly types?: { readonly arguments: Arguments; readonly reply: Reply };
}

/** The page listens to what the main process pushes. */
export interface ListenerMember<Values extends readonly unknown[]> {
  readonly kind: 'listener';
  readonly channel: string;
  /** Its one value is an immutable record or list: what the page holds of it already isn't sent again. */
  readonly isRecord?: true;
  readonly types?: { readonly values: Values };
}

/** The page tells, and expects no answer. */
export interface OneWayMember<Values extends readonly unknown[]> {
  readonly kind: 'one-way';
  readonly channel: string;
  readonly types?: { readonly values: Values };
}

export type ChannelMember =
  RequestMember<readonly unknown[], unknown> | ListenerMember<readonly unknown[]> | OneWayMember<readonly unknown[]>;

export interface ChannelTable {
  readonly [name: string]: ChannelMember | ChannelTable;
}

export function request<Arguments extends readonly unknown[], Reply>(channel: string): RequestMember<Arguments, Reply> {
  return { kind: 'request', channel };
}

export function listener<Values extends readonly unknown[]>(channel: string): ListenerMember<Values> {
  return { kind: 'listener', channel };
}

export function recordListener<Value extends object>(channel: string): ListenerMember<readonly [value: Value]> {
  return { kind: 'listener', channel, isRecord: true };
}

export function oneWay<Values extends readonly unknown[]>(channel: string): OneWayMember<Values> {
  return { kind: 'one-way', channel };
}

type Joined<Tables> = {
  readonly [Name in keyof Tables]: (table: Tables[Name]) => void;
}[keyof Tables] extends (table: infer All) => void
  ? All
  : never;

/** All members of several tables in one. */
export function joined<Tables extends Readonly<Record<string, ChannelTable>>>(tables: Tables): Joined<Tables> {
  return Object.assign({}, ...Object.values(tables));
}

/** The object that the page sees, made from a table. */
export type Bridge<Table> = {
  readonly [Name in keyof Table]: Table[Name] extends RequestMember<infer Arguments, infer Reply>
    ? (...values: Arguments) => Promise<Reply>
    : Table[Name] extends ListenerMember<infer Values>
      ? (callback: (...values: Values) => void) => () => void
      : Table[Name] extends OneWayMember<infer Values>
        ? (...values: Values) => void
        : Bridge<Table[Name]>;
};

/** What answers all questions of a table. */
export type Answers<Table> = {
  readonly [Name in keyof Table as Asks<Table[Name]> extends true ? Name : never]: Table[Name] extends RequestMember<
    infer Arguments,
    infer Reply
  >
    ? (...values: Unparsed<Arguments>) => Reply | Promise<Reply>
    : Answers<Table[Name]>;
};

/** A question, or a group with one in it. One that only appends something has the answer of another. */
type Asks<Entry> = Entry extends { readonly append: readonly unknown[] }
  ? false
  : Entry extends { readonly kind: string }
    ? Entry extends { readonly kind: 'request' }
      ? true
      : false
    : true extends { readonly [Name in keyof Entry]: Asks<Entry[Name]> }[keyof Entry]
      ? true
      : false;

/** What a page sends is outside data: a handler gets it unparsed, in its place. */
export type Unparsed<Values extends readonly unknown[]> = { readonly [Place in keyof Values]: unknown };
