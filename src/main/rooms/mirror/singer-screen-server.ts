/*
 * Runs one HTTP server per local address, all on the same port, and feeds the hub's pictures to
 * the viewers of all of them. Starting, stopping, the regular network check and the handling of a
 * broken server wait for one another in a single queue, since they change the same map, port and
 * failure flag. A start looks up the addresses and leaves everything alone if nothing has changed;
 * otherwise it stops, listens anew and takes a new stream id. Requests are answered elsewhere,
 * through callbacks that read this state.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { inTurn } from '../../../shared/in-turn.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { OpenConnections } from '../https/open-connections.ts';
import type { SingerScreenFrameHub } from './frame-hub.ts';
import { answerMirrorRequest } from './mirror-requests.ts';
import { STREAM_TYPE, StreamViewers } from './stream-viewers.ts';

const LOOPBACK = '127.0.0.1';
const LONGEST_REQUEST_MS = 5_000;

export interface SingerScreenServerOptions {
  readonly maxViewers: number;
  readonly slowClientMs: number;
  readonly networkCheckMs: number;
  /** The addresses besides the loopback's. */
  discoverAddresses(): Promise<readonly string[]>;
}

export interface SingerScreenServerStatus {
  readonly state: 'listening' | 'failed' | 'stopped';
  readonly port: number | null;
  /** Those that others can reach come first. */
  readonly urls: readonly string[];
  readonly viewers: number;
  readonly maxViewers: number;
}

/** Shows the picture of the singer display to browsers on the local network. */
export class SingerScreenServer {
  readonly #hub: SingerScreenFrameHub;
  readonly #options: SingerScreenServerOptions;
  readonly #viewers: StreamViewers;
  readonly #listeners = new Map<string, Server>();
  #port: number | null = null;
  #hasFailed = false;
  #streamId = '';
  /**
   * Does nothing at first, so that a stop can run before any start has subscribed.
   */
  #unsubscribe = () => {};
  #networkCheck: ReturnType<typeof setTimeout> | undefined;
  /**
   * The private start and stop call each other directly: queued from inside a turn, they would
   * wait for themselves.
   */
  readonly #inTurn = inTurn();

  constructor(hub: SingerScreenFrameHub, options: SingerScreenServerOptions) {
    this.#hub = hub;
    this.#options = options;
    this.#viewers = new StreamViewers(hub, options.maxViewers, options.slowClientMs);
  }

  get viewers(): number {
    return this.#viewers.count;
  }

  status(): SingerScreenServerStatus {
    const addresses = this.#addresses().toSorted((one, other) => Number(one === LOOPBACK) - Number(other === LOOPBACK));
    return {
      state: addresses.length > 0 ? 'listening' : this.#hasFailed ? 'failed' : 'stopped',
      port: this.#port,
      urls: this.#port === null ? [] : addresses.map((address) => `http://${address}:${this.#port}`),
      viewers: this.#viewers.count,
      maxViewers: this.#options.maxViewers,
    };
  }

  /** Port 0: any that is free. Fails with its sentence. */
  start(port: number): Promise<void> {
    return this.#inTurn(() => this.#start(port));
  }

  stop(): Promise<void> {
    return this.#inTurn(() => this.#stop());
  }

  /**
   * A server is in the map before it listens, and may stay there after it has ceased to, so the
   * map's keys alone don't tell.
   */
  #addresses(): readonly string[] {
    return [...this.#listeners].filter(([, { listening }]) => listening).map(([address]) => address);
  }

  async #start(port: number): Promise<void> {
    // If discovery fails, the mirror still runs, on the loopback alone.
    const approved = await this.#options.discoverAddresses().catch(() => []);
    const wanted = new Set([LOOPBACK, ...approved]);
    const now = this.#addresses();
    // With the same port and the same set of addresses the viewers keep their streams. Port 0
    // never matches the real port, so asking for it always starts anew.
    const isThere = port === this.#port && now.length === wanted.size && now.every((address) => wanted.has(address));
    if (!isThere) {
      await this.#stop();
      try {
        // With port 0 the first server gets a free one, say 50123, and stores it; the others then
        // use 50123 as well.
        for (const address of wanted) await this.#listen(address, this.#port ?? port);
      } catch (error) {
        // Closes the servers that did start. The flag comes after it, because a stop resets it.
        await this.#stop();
        this.#hasFailed = true;
        throw new Refusal(
          (error as NodeJS.ErrnoException).code === 'EADDRINUSE'
            ? 'Singer screen port is already in use. Choose another port.'
            : 'Singer screen could not start. Check the local network address and port.',
        );
      }
      // The page compares this id with the one it knew, and reconnects its image when it differs.
      this.#streamId = randomUUID();
      this.#unsubscribe = this.#hub.subscribe(this.#viewers.show);
    }
    clearTimeout(this.#networkCheck);
    this.#networkCheck = setTimeout(() => {
      // What came before it may have stopped the server, or moved it to another port.
      this.#inTurn(async () => {
        if (this.#port !== null) await this.#start(this.#port);
      }).catch(() => {});
    }, this.#options.networkCheckMs).unref();
  }

  async #listen(address: string, port: number): Promise<void> {
    // Up to 5 viewers the limit is 32; for 10 it is 3 × 10 + 16 = 46. Each address has its own
    // count.
    const connections = new OpenConnections(Math.max(32, 3 * this.#options.maxViewers + 16));
    const server = createServer(
      {
        maxHeaderSize: 8192,
        requestTimeout: LONGEST_REQUEST_MS,
        headersTimeout: LONGEST_REQUEST_MS,
        keepAliveTimeout: LONGEST_REQUEST_MS,
      },
      (request, response) => {
        const { remoteAddress = '' } = request.socket;
        response.once('close', connections.expectAnswer(request.socket));
        answerMirrorRequest(request, response, {
          // Functions rather than values, since port, addresses and viewers may have changed by
          // the time a request comes.
          place: () => ({ port: this.#port, addresses: [...this.#listeners.keys()] }),
          status: () => ({
            frameAvailable: this.#hub.current !== null,
            viewers: this.#viewers.count,
            streamId: this.#streamId,
          }),
          // The place is made first, but the viewer is added once the response headers are out.
          openStream: () =>
            this.#viewers.makeRoomFor(remoteAddress) ? (stream) => this.#viewers.add(stream, remoteAddress) : null,
          streamType: STREAM_TYPE,
        });
      },
    );
    server.on('connection', (socket) => connections.add(socket));
    server.maxRequestsPerSocket = 100;
    server.on('clientError', (_, socket) => {
      if (socket.writable) socket.end('HTTP/1.1 400 Bad Request\r\nConnection: close\r\n\r\n');
      else socket.destroy();
    });
    this.#listeners.set(address, server);
    server.listen(port, address);
    // Also rejects when the server reports an error, which is how a taken port reaches the start.
    // The lasting error handler is therefore added afterwards.
    await once(server, 'listening');
    this.#port = (server.address() as AddressInfo).port;
    server.on('error', () => {
      // A server that a stop has already removed must not take down its successor.
      if (this.#listeners.get(address) !== server) return;
      void this.#inTurn(async () => {
        await this.#stop();
        this.#hasFailed = true;
      });
    });
  }

  async #stop(): Promise<void> {
    clearTimeout(this.#networkCheck);
    // Collected before the map is emptied. From then on the status shows no address, even while
    // the connections are still closing.
    const listening = [...this.#listeners.values()].filter((server) => server.listening);
    this.#listeners.clear();
    this.#port = null;
    this.#hasFailed = false;
    this.#unsubscribe();
    this.#viewers.dropAll();
    await Promise.all(
      listening.map((server) => {
        // Closing refuses new connections but waits for the open ones, and a stream would never
        // end by itself, so those are cut. Waiting for the callback lets the next start take the
        // same port.
        const closed = new Promise((resolve) => server.close(resolve));
        server.closeAllConnections();
        return closed;
      }),
    );
  }
}
