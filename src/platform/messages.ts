/*
 * Keeps at most one handler and one listener for a channel and passes on what pages send. A
 * request goes through answer, which gives the handler's result or throws a Refusal that the page
 * may read; a one-way message goes through hear, which returns at once and gives no result. Faults
 * of either kind are reported here and don't reach the page in their own words.
 */
import { sentenceOf } from '../shared/failure.ts';
import { Refusal } from '../shared/refusal.ts';
import { reportFault } from './faults.ts';
import type { Messages, Sender } from './platform.ts';

export interface MessageDesk extends Messages {
  answer(sender: Sender, channel: string, values: readonly unknown[]): Promise<unknown>;
  hear(sender: Sender, channel: string, values: readonly unknown[]): void;
}

export function createMessageDesk(): MessageDesk {
  const handlers = new Map<string, Parameters<Messages['handle']>[1]>();
  const listeners = new Map<string, Parameters<Messages['receive']>[1]>();
  return {
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`"${channel}" has a handler already.`);
      handlers.set(channel, handler);
    },
    receive(channel, listener) {
      if (listeners.has(channel)) throw new Error(`"${channel}" has a listener already.`);
      listeners.set(channel, listener);
    },
    async answer(sender, channel, values) {
      const handler = handlers.get(channel);
      // Stands outside the try, so an unknown channel rejects with this error and not with a
      // Refusal.
      if (!handler) throw new Error(`No service answers "${channel}".`);
      try {
        return await handler(sender, ...values);
      } catch (error) {
        if (!(error instanceof Refusal)) reportFault(error);
        // Without a sentence the page has its own for what it asked.
        throw new Refusal(sentenceOf(error));
      }
    },
    hear(sender, channel, values) {
      // Promise.try catches what a listener throws at once as well as what it rejects with later.
      // A channel without a listener is passed over in silence.
      Promise.try(() => listeners.get(channel)?.(sender, ...values)).catch(reportFault);
    },
  };
}
