import type { Change } from '../shared/record-change.ts';
import type { BridgeDescription, BridgeGroup, BridgeMember } from './bridge.ts';
import type { Wire, WireEnd } from './wire.ts';

/** The push that carries only what changed of a record: the channel and the change. */
export const RECORD_CHANNEL = 'platform:record';

export interface ConnectionSettings {
  readonly address: string;
  readonly secret: string;
}

/**
 * Opens the connection to the main process. Windows get this function as source text. Whatever it needs later is taken
 * before a script of the page runs, and the secret and the socket stay inside: a page can't get at them, not even by
 * replacing what the language and the browser offer.
 */
export function openConnection(
  createWire: (end: WireEnd) => Wire,
  { address, secret }: ConnectionSettings,
  handlers: Pick<WireEnd, 'answer' | 'hear'>,
): Wire {
  const socket = new WebSocket(address);
  const sendNow = socket.send.bind(socket);
  const readData = Object.getOwnPropertyDescriptor(MessageEvent.prototype, 'data')?.get;
  const { apply } = Reflect;
  const early: string[] = [];
  let open = false;
  const wire = createWire({
    ...handlers,
    transmit(text) {
      if (open) sendNow(text);
      else early[early.length] = text;
    },
  });
  socket.onopen = () => {
    sendNow(secret);
    open = true;
    for (let index = 0; index < early.length; index++) sendNow(early[index] ?? '');
    early.length = 0;
  };
  socket.onmessage = (event) => wire.receive(readData ? apply(readData, event, []) : '');
  socket.onclose = () => wire.close('The application is closing.');
  return wire;
}

/** Puts the bridge objects into the page. Windows get this function as source text. */
export function buildBridge(
  open: (handlers: Pick<WireEnd, 'answer' | 'hear'>) => Wire,
  applyChange: (before: unknown, change: Change) => unknown,
  recordChannel: string,
  description: BridgeDescription,
): void {
  const registrations = new Map<string, Set<{ readonly callback: (...values: readonly unknown[]) => void }>>();
  const records = new Map<string, unknown>();
  const { reportError } = window;

  const deliver = (channel: string, values: readonly unknown[]) => {
    for (const registration of [...(registrations.get(channel) ?? [])]) {
      if (!registrations.get(channel)?.has(registration)) continue;
      try {
        registration.callback(...values);
      } catch (error) {
        reportError(error);
      }
    }
  };
  const wire = open({
    answer() {
      throw new Error('A page answers no questions.');
    },
    hear(channel, values) {
      if (channel !== recordChannel) return deliver(channel, values);
      const [name, change] = values as [string, Change];
      const record = applyChange(records.get(name), change);
      records.set(name, record);
      deliver(name, [record]);
    },
  });

  const buildMember = (member: BridgeMember) => {
    const { kind, channel } = member;
    if (kind === 'request') {
      const { append = [], record } = member;
      return async (...values: readonly unknown[]) => {
        const reply = await wire.ask(channel, [...values, ...append]);
        return reply === undefined && record !== undefined ? records.get(record) : reply;
      };
    }
    if (kind === 'one-way') return (...values: readonly unknown[]) => wire.tell(channel, values);
    return (callback: (...values: readonly unknown[]) => void) => {
      const registration = { callback };
      const others = registrations.get(channel) ?? new Set();
      registrations.set(channel, others.add(registration));
      return () => void others.delete(registration);
    };
  };
  const isMember = (entry: BridgeMember | BridgeGroup): entry is BridgeMember => typeof entry.kind === 'string';
  const buildGroup = (group: BridgeGroup): object =>
    Object.freeze(
      Object.fromEntries(
        Object.entries(group).map(([name, entry]) => [name, isMember(entry) ? buildMember(entry) : buildGroup(entry)]),
      ),
    );
  for (const [name, group] of Object.entries(description)) {
    Object.defineProperty(window, name, { value: buildGroup(group), enumerable: true });
  }
}
