import { digestOf, newSecret } from '../../../machine/secrets.ts';
import {
  type ControllerCommand,
  type ControllerResult,
  type ControllerShowView,
  IN_PROGRESS,
  SHOW_CHANGED,
} from '../../../remote/host-controller.ts';
import { inTurn } from '../../../shared/in-turn.ts';
import type { HostReply } from '../https/private-https.ts';
import { RequestRates } from '../https/request-rates.ts';
import { type ControllerCall, NOT_SIGNED_IN } from './controller-requests.ts';

/** What a controller that has signed in can see and do. */
export interface ControllerAuthority {
  snapshot(): ControllerShowView;
  /** `isAuthorized`: the controller may lose its right while this waits. */
  apply(command: ControllerCommand, isAuthorized: () => boolean): Promise<ControllerResult>;
}

interface Session {
  readonly endsAt: number;
  /** Ends then when nothing is asked before. */
  idleAt: number;
}

const MOST_SESSIONS = 8;
const LONGEST_SESSION_MS = 8 * 60 * 60 * 1000;
const LONGEST_IDLE_MS = 15 * 60 * 1000;
const ATTEMPTS_PER_MINUTE = 10;

type SignIn = Extract<ControllerCall, { readonly operation: 'session' }>;

/** Who has signed in, and what becomes of what they ask. */
export class ControllerSessions {
  readonly #authority: ControllerAuthority;
  readonly #authenticate: (username: unknown, password: unknown) => Promise<boolean>;
  #isActive = false;
  /** By the hash of their tokens, which are kept nowhere; the oldest comes first. */
  #sessions = new Map<string, Session>();
  #attempts = new RequestRates(ATTEMPTS_PER_MINUTE);
  /** The addresses whose password is being checked, or waits for it. */
  readonly #signingIn = new Set<string>();
  readonly #checkInTurn = inTurn();
  #isApplying = false;

  constructor(
    authority: ControllerAuthority,
    authenticate: (username: unknown, password: unknown) => Promise<boolean>,
  ) {
    this.#authority = authority;
    this.#authenticate = authenticate;
  }

  setActive(isActive: boolean): void {
    this.#isActive = isActive;
    this.endAll();
  }

  /** Everybody has to sign in again, also who is just doing so. */
  endAll(): void {
    this.#sessions = new Map();
    this.#attempts = new RequestRates(ATTEMPTS_PER_MINUTE);
  }

  async answer(call: ControllerCall): Promise<HostReply> {
    if (!this.#isActive) return refuse(503, 'Remote control is off.');
    if (call.operation === 'session') return this.#signIn(call);
    const key = digestOf(call.token);
    const session = this.#find(key);
    if (!session) return refuse(401, NOT_SIGNED_IN);
    if (call.operation === 'malformed') return refuse(400, call.error);
    session.idleAt = Date.now() + LONGEST_IDLE_MS;
    switch (call.operation) {
      case 'status':
        return { status: 200, body: this.#authority.snapshot() };
      case 'logout':
        this.#sessions.delete(key);
        return { status: 200, body: { ok: true } };
      case 'command':
        return this.#apply(call.command, () => this.#find(key) === session);
    }
  }

  /**
   * Attempts are counted for each address, and passwords are checked one after the other: whoever guesses takes his turn
   * like everybody else, and can't lock the host out.
   */
  async #signIn({ address, username, password }: SignIn): Promise<HostReply> {
    if (this.#signingIn.has(address) || !this.#attempts.allows(address, performance.now())) {
      return refuse(429, 'Too many attempts. Try again in a minute.');
    }
    const sessions = this.#sessions;
    this.#signingIn.add(address);
    const check = this.#checkInTurn(() => this.#authenticate(username, password));
    const isHost = await check.finally(() => this.#signingIn.delete(address));
    if (!isHost || sessions !== this.#sessions) return refuse(401, 'Username or password did not match.');

    for (const key of sessions.keys()) if (!this.#find(key)) sessions.delete(key);
    for (const key of sessions.keys()) if (sessions.size >= MOST_SESSIONS) sessions.delete(key);
    const token = newSecret();
    const now = Date.now();
    sessions.set(digestOf(token), { endsAt: now + LONGEST_SESSION_MS, idleAt: now + LONGEST_IDLE_MS });
    return { status: 200, body: { token } };
  }

  async #apply(command: ControllerCommand, isAuthorized: () => boolean): Promise<HostReply> {
    const { showId, epoch, revision } = this.#authority.snapshot();
    if (command.showId !== showId || command.epoch !== epoch || command.revision !== revision) {
      return refuse(409, SHOW_CHANGED);
    }
    if (this.#isApplying) return refuse(409, IN_PROGRESS);
    this.#isApplying = true;
    try {
      const result = await this.#authority.apply(command, isAuthorized);
      return isAuthorized() ? { status: 200, body: { result } } : refuse(401, NOT_SIGNED_IN);
    } finally {
      this.#isApplying = false;
    }
  }

  #find(key: string): Session | null {
    const session = this.#sessions.get(key);
    const now = Date.now();
    return session && now < session.endsAt && now < session.idleAt ? session : null;
  }
}

const refuse = (status: number, error: string): HostReply => ({ status, body: { error } });
