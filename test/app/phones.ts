// Phones of guests, as a program of its own: so many join with a link, work for a while, and print how it went.
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import { Agent, request } from 'node:https';
import { json } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import type { GuestAdmission, GuestOutcome, GuestSessionGrant, GuestSnapshot } from '../../src/remote/guest-records.ts';

export interface PhonesAtWork {
  readonly link: string;
  /** Each phone has an address of its own, counted from this one. */
  readonly firstAddress: number;
  readonly phones: number;
  /** How often each looks at the show, and searches; null: never. */
  readonly refreshMs: number | null;
  /** What one of them does now and then: it asks for a song, or goes away for a minute. */
  readonly command: 'request' | 'availability';
  readonly commandMs: number;
  readonly seconds: number;
}

export interface PhonesReport {
  /** Commands that the room never took. */
  readonly refused: number;
  /** In milliseconds. */
  readonly answers: readonly number[];
}

const secret = () => randomBytes(32).toString('base64url');
const SEARCHES = ['golden letters', 'summer', 'paper moon', 'midnight rain', 'ida'];

const given: PhonesAtWork = JSON.parse(process.argv[2] ?? '');
const { origin, hash } = new URL(given.link);
const invitation = hash.slice('#invite='.length);
const answers: number[] = [];
let refused = 0;

class Phone {
  readonly #agent: Agent;
  #session = '';
  #show: Pick<GuestSnapshot, 'showId' | 'hostEpoch' | 'revision'> = { showId: '', hostEpoch: '', revision: 0 };
  #songs: readonly string[] = [];

  constructor(address: number) {
    this.#agent = new Agent({
      keepAlive: true,
      localAddress: `192.168.77.${address}`,
      rejectUnauthorized: false,
      // Otherwise the certificate's name is looked for.
      checkServerIdentity: () => undefined,
    });
  }

  async join(name: string): Promise<void> {
    const [joinId, resumeSecret] = [secret(), secret()];
    // The show may change between the two.
    while (!this.#session) {
      const admission = await this.#ask<GuestAdmission>('admission', { invitation });
      if (!admission) throw new Error('The room admits nobody.');
      const seen = { invitation, joinId, resumeSecret, name, expectedRevision: admission.revision };
      this.#session = (await this.#ask<GuestSessionGrant>('join', seen))?.session ?? '';
    }
    await this.refresh('');
  }

  async refresh(query: string): Promise<void> {
    const snapshot = await this.#timed(() => this.#ask<GuestSnapshot>('snapshot', {}));
    if (!snapshot) return;
    this.#show = snapshot;
    this.#songs = snapshot.catalog.map(({ id }) => id);
    if (query) await this.#timed(() => this.#ask('catalog', { offset: 0, limit: 50, query }));
  }

  /** Again until the show hasn't changed meanwhile, as the page does. */
  async command(): Promise<void> {
    for (let attempt = 0; attempt < 10; attempt += 1) {
      const { showId, hostEpoch, revision: expectedRevision } = this.#show;
      const seen = { commandId: secret(), showId, hostEpoch, expectedRevision };
      const versionId = this.#songs[Math.floor(Math.random() * this.#songs.length)];
      const command = given.command === 'request' ? { ...seen, versionId } : { ...seen, minutes: 1 };
      const outcome = await this.#timed(() => this.#ask<GuestOutcome>(given.command, { command }));
      if (outcome?.ok) {
        this.#show = { ...this.#show, revision: outcome.revision };
        return;
      }
      await this.refresh('');
    }
    refused += 1;
  }

  async #timed<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
    const start = performance.now();
    const answer = await ask();
    answers.push(performance.now() - start);
    return answer;
  }

  /** Null: refused. */
  async #ask<Answer>(operation: string, body: object): Promise<Answer | null> {
    const sent = request(`${origin}/api/v1/${operation}`, {
      method: 'POST',
      agent: this.#agent,
      headers: {
        origin,
        'content-type': 'application/json',
        ...(this.#session && { authorization: `Bearer ${this.#session}` }),
      },
    });
    sent.end(JSON.stringify(body));
    const [response]: IncomingMessage[] = await once(sent, 'response');
    const answer = response ? await json(response) : null;
    return response?.statusCode === 200 ? (answer as Answer) : null;
  }
}

const phones = Array.from({ length: given.phones }, (_, index) => new Phone(given.firstAddress + index));
for (const [index, phone] of phones.entries()) await phone.join(`Guest ${given.firstAddress + index}`);
console.log('joined');
answers.length = 0;
const end = performance.now() + given.seconds * 1000;

async function everySoOften(ms: number, work: (turn: number) => Promise<void>): Promise<void> {
  for (let turn = 0, next = performance.now() + ms * Math.random(); next < end; turn += 1, next += ms) {
    await wait(Math.max(0, next - performance.now()));
    await work(turn);
  }
}

await Promise.all([
  everySoOften(given.commandMs, async (turn) => phones[turn % phones.length]?.command()),
  ...phones.map(
    async (phone, index) =>
      given.refreshMs !== null &&
      everySoOften(given.refreshMs, () => phone.refresh(SEARCHES[index % SEARCHES.length] ?? '')),
  ),
]);
const report: PhonesReport = { refused, answers };
console.log(JSON.stringify(report));
process.exit();
