import type { BridgeDescription } from './bridge.ts';
import { pageScript, systemScript } from './page-scripts.ts';
import { CONNECTION_ADDRESS, type PageServer } from './page-server.ts';
import { createWire, type Wire, type WireEnd } from './wire.ts';

type Handlers = Pick<WireEnd, 'answer' | 'hear'>;

/** The two ways between the main process and one loaded page: the page's own bridge and the platform's layer. */
export interface PageConnection {
  readonly bridge: Wire | null;
  readonly system: Wire;
  /** Resolves when the page has called on both. */
  readonly opened: Promise<unknown>;
  /** What has to run in the page before it does: for its own world, and for the platform's. */
  readonly scripts: { readonly page: string; readonly system: string };
  close(): void;
}

export interface PageConnectionOptions {
  readonly bridge: { readonly description: BridgeDescription; readonly handlers: Handlers } | null;
  readonly system: { readonly layer: string; readonly icon: string; readonly handlers: Handlers };
  /** One of the two ways ended, though nobody called `close`. */
  lost(): void;
}

export function preparePageConnection(
  server: PageServer,
  { bridge, system, lost }: PageConnectionOptions,
): PageConnection {
  let open = true;
  const ended = () => {
    if (!open) return;
    open = false;
    lost();
  };
  const bridgeEnd = bridge && expectWire(server, bridge.handlers, ended);
  const systemEnd = expectWire(server, system.handlers, ended);
  return {
    bridge: bridgeEnd?.wire ?? null,
    system: systemEnd.wire,
    opened: Promise.all([bridgeEnd?.opened, systemEnd.opened]),
    scripts: {
      page: pageScript(bridge && bridgeEnd && { settings: bridgeEnd.settings, description: bridge.description }),
      system: systemScript(systemEnd.settings, system),
    },
    close() {
      open = false;
      bridgeEnd?.close();
      systemEnd.close();
    },
  };
}

/** What is sent before the page has called waits for it. */
function expectWire(server: PageServer, handlers: Handlers, ended: () => void) {
  const early: string[] = [];
  let transmit: ((text: string) => void) | null = null;
  const opened = Promise.withResolvers<void>();
  const wire = createWire({
    ...handlers,
    transmit(text) {
      if (transmit) transmit(text);
      else early.push(text);
    },
  });
  const { secret, close } = server.expectConnection({
    opened(send) {
      transmit = send;
      for (const text of early.splice(0)) send(text);
      opened.resolve();
    },
    receive: wire.receive,
    closed() {
      wire.close('The window has no page any more.');
      ended();
    },
  });
  return {
    wire,
    opened: opened.promise,
    settings: { address: CONNECTION_ADDRESS, secret },
    close() {
      wire.close('The window has no page any more.');
      close();
    },
  };
}
