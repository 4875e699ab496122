import { createSocket } from 'node:dgram';
import { type Answer, AUTHORITATIVE_ANSWER, encode } from 'dns-packet';
import { askedNames } from './asked-names.ts';

const GROUP = '224.0.0.251';
const PORT = 5353;
const FARTHEST = 255;

export interface ResponderEvents {
  ready(): void;
  /** Somebody asks for these names. */
  asked(names: readonly string[]): void;
  failed(): void;
}

export interface Responder {
  send(answers: readonly Answer[]): void;
  close(): void;
}

/** Answers in the name service of the local network, on the network of one of this computer's addresses. */
export function openResponder(address: string, events: ResponderEvents): Responder {
  const socket = createSocket({ type: 'udp4', reuseAddr: true });
  socket.on('error', events.failed);
  socket.on('message', (message) => events.asked(askedNames(message)));
  // Bound to the address itself it would send, but hear no question, for those go to the group.
  socket.bind(PORT, () => {
    try {
      socket.addMembership(GROUP, address);
      socket.setMulticastInterface(address);
      socket.setMulticastTTL(FARTHEST);
      socket.unref();
    } catch {
      return events.failed();
    }
    events.ready();
  });
  return {
    send(answers) {
      const message = encode({ type: 'response', flags: AUTHORITATIVE_ANSWER, answers: [...answers] });
      socket.send(message, PORT, GROUP, (error) => {
        if (error) events.failed();
      });
    },
    close: () => socket.close(),
  };
}
