import type { Socket } from 'node:net';

interface Connection {
  readonly address: string;
  readonly socket: Socket;
  /** Requests that wait for their answer. */
  requests: number;
}

/** Holds so many connections and no more, and takes the room for a new one from whoever holds most of them. */
export class OpenConnections {
  readonly #most: number;
  /** The oldest comes first. */
  readonly #connections = new Map<string, Connection>();

  constructor(most: number) {
    this.#most = most;
  }

  add(socket: Socket): void {
    if (this.#connections.size >= this.#most) this.#makeRoom();
    const place = placeOf(socket);
    const connection = { address: socket.remoteAddress ?? '', socket, requests: 0 };
    this.#connections.set(place, connection);
    socket.once('close', () => {
      if (this.#connections.get(place) === connection) this.#connections.delete(place);
    });
  }

  /** `socket`: the connection or what encrypts it. Gives what to call when the answer is through. */
  expectAnswer(socket: Socket): () => void {
    const connection = this.#connections.get(placeOf(socket));
    if (!connection) return () => {};
    connection.requests += 1;
    return () => {
      connection.requests -= 1;
    };
  }

  /** Who lets all of his connections wait, or reads his answers a byte at a time, can't keep the others out. */
  #makeRoom(): void {
    const most = mostOfOneAddress(this.#connections, ([, { address }]) => address);
    const found = most.find(([, { requests }]) => requests === 0) ?? most[0];
    if (!found) return;
    const [place, { socket }] = found;
    this.#connections.delete(place);
    socket.destroy();
  }
}

/** What is held by the address that holds most. */
export function mostOfOneAddress<Held>(all: Iterable<Held>, addressOf: (one: Held) => string): readonly Held[] {
  const held = [...Map.groupBy(all, addressOf).values()];
  return held.reduce((one, other) => (other.length > one.length ? other : one), []);
}

const placeOf = ({ remoteAddress, remotePort }: Socket) => `${remoteAddress} ${remotePort}`;
