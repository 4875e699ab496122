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
    if (this.#connections.size >= this.#most && !this.#makeRoom()) return void socket.destroy();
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

  #makeRoom(): boolean {
    const held = new Map<string, number>();
    for (const { address } of this.#connections.values()) held.set(address, (held.get(address) ?? 0) + 1);
    let found: [place: string, connection: Connection, held: number] | null = null;
    for (const [place, connection] of this.#connections) {
      const count = held.get(connection.address) ?? 0;
      if (connection.requests === 0 && count > (found?.[2] ?? 0)) found = [place, connection, count];
    }
    if (!found) return false;
    this.#connections.delete(found[0]);
    found[1].socket.destroy();
    return true;
  }
}

const placeOf = ({ remoteAddress, remotePort }: Socket) => `${remoteAddress} ${remotePort}`;
