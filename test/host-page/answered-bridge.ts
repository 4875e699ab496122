/*
 * Builds a bridge from its table of members, nested groups included, without any other process.
 * Requests look up a reply set with `answer`, listeners are called by `push`, and one-way members
 * do nothing. Both sides meet by channel, not by member name.
 */
import type { ListenerMember, RequestMember } from '../../src/bridges/members.ts';
import type { BridgeGroup, BridgeMember } from '../../src/platform/bridge.ts';

export interface AnsweredBridge {
  /** What stands in the page. */
  readonly members: object;
  answer<Member extends AnyRequest>(
    member: Member,
    reply: (...values: TypesOf<Member>['arguments']) => TypesOf<Member>['reply'] | Promise<TypesOf<Member>['reply']>,
  ): void;
  /**
   * `NoInfer` makes the member alone decide the types, so wrong values are compile errors.
   */
  push<Values extends readonly unknown[]>(member: ListenerMember<Values>, ...values: NoInfer<Values>): void;
}

type AnyRequest = RequestMember<readonly unknown[], unknown>;
type TypesOf<Member extends AnyRequest> = NonNullable<Member['types']>;
type Call = (...values: readonly unknown[]) => unknown;

/** A bridge as the page gets it, whose other end lies in the same page. */
export function createAnsweredBridge(table: BridgeGroup): AnsweredBridge {
  const replies = new Map<string, Call>();
  const callbacks = new Map<string, Set<Call>>();

  const memberOf = ({ kind, channel, ...rest }: BridgeMember): Call => {
    if (kind === 'one-way') return () => {};
    if (kind === 'listener') {
      return (callback) => {
        // A set: the same callback subscribed twice is called once, and one unsubscribing removes
        // it.
        const others = callbacks.get(channel) ?? new Set();
        callbacks.set(channel, others.add(callback as Call));
        return () => void others.delete(callback as Call);
      };
    }
    const append = 'append' in rest ? (rest.append ?? []) : [];
    return async (...values) => {
      // Looked up at each call, so an answer may be set or replaced after the page has the bridge.
      // Without one the promise rejects.
      const reply = replies.get(channel);
      if (!reply) throw new Error(`Nobody answers ${channel} here.`);
      // With the values `[1]` and an `append` of `['x']`, the reply gets `(1, 'x')`.
      return reply(...values, ...append);
    };
  };
  // A group may have an entry named `kind`, but that is an object, not a string.
  const isMember = (entry: BridgeMember | BridgeGroup): entry is BridgeMember => typeof entry.kind === 'string';
  const groupOf = (group: BridgeGroup): object =>
    Object.fromEntries(
      Object.entries(group).map(([name, entry]) => [name, isMember(entry) ? memberOf(entry) : groupOf(entry)]),
    );

  return {
    members: groupOf(table),
    answer: (member, reply) => void replies.set(member.channel, reply as Call),
    push(member, ...values) {
      for (const callback of callbacks.get(member.channel) ?? []) callback(...values);
    },
  };
}
