import { join } from 'node:path';
import type { ProviderAccountStatus } from '../../bridges/karaoke-providers.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import { Retries } from './retries.ts';
import { CREDENTIALS, type SavedCredentials, type SavedSession, SESSION, Vault, VaultError } from './vault.ts';
import type { VaultKey } from './vault-key.ts';

/** What holds until the host signs out or into another account, or the service no longer lets him in. */
export interface SignIn {
  /** Names the account, and doesn't tell it. */
  readonly accountScope: string;
  /** Its subscription includes playing. */
  readonly mayPlay: boolean;
  readonly isRemembered: boolean;
  /** Its reason is the sentence for the host. */
  readonly ended: AbortSignal;
}

export const SIGNED_OUT: ProviderAccountStatus = {
  state: 'disconnected',
  persistence: 'memory-only',
  message: null,
  retrySavedSignIn: false,
};

/** A sign-in that has just succeeded, and what the host reads of it. */
export interface NewSignIn<Own extends SignIn, Status> {
  readonly signIn: Omit<Own, 'ended'>;
  readonly status: Partial<Status>;
}

/** One try to sign in. */
export interface Attempt<Own extends SignIn, Status> {
  /** Null: there is nothing to sign in with. */
  work(signal: AbortSignal): Promise<NewSignIn<Own, Status> | null>;
  /** What the host reads of a failure. */
  failed(error: unknown): Partial<Status>;
  /** The service has neither let the host in nor refused him. */
  isUnanswered(error: unknown): boolean;
}

/**
 * "new": with what the host gives. "saved": with what was saved. "quiet": the same, and he hears of it only once the service
 * has answered.
 */
export type AttemptKind = 'new' | 'saved' | 'quiet';

/** What lies in a vault after something was to be saved there. */
export type Saved = 'saved' | 'nothing' | 'an earlier one';

/**
 * The host's account at a service: his one sign-in, its status, and all that ends with it. How the service lets him in,
 * each of them knows itself. A session is only in memory and in the vaults.
 */
export class Account<Own extends SignIn = SignIn, Status extends ProviderAccountStatus = ProviderAccountStatus> {
  readonly sessions: Vault<SavedSession>;
  readonly credentials: Vault<SavedCredentials>;
  /** Called when the status is another one. */
  changed: () => void = () => {};
  readonly #signedOut: Status;
  readonly #accountChanged: Refusal;
  readonly #reportFault: (error: unknown) => void;
  #status: Status;
  #signIn: Own | null = null;
  /** Ends what the account has given leave to. A session that is renewed leaves it as it is. */
  #leave: { readonly accountScope: string; readonly end: AbortController } | null = null;
  #connecting: { readonly kind: AttemptKind; readonly end: AbortController; readonly done: Promise<void> } | null =
    null;
  readonly #retries = new Retries();

  /** `accountChanged`: what the host reads when a song falls silent because he has left the account. */
  constructor(running: Running, key: VaultKey, provider: string, signedOut: Status, accountChanged: string) {
    const inProfile = (name: string) => join(running.profileFolder, `${provider}-${name}.bin`);
    this.sessions = new Vault(inProfile('session'), key, SESSION);
    this.credentials = new Vault(inProfile('credentials'), key, CREDENTIALS);
    this.#signedOut = signedOut;
    this.#status = signedOut;
    this.#accountChanged = new Refusal(accountChanged);
    this.#reportFault = running.reportFault;
  }

  get status(): Status {
    return this.#status;
  }

  /** Null also while its session is renewed. */
  get signIn(): Own | null {
    return this.#connecting ? null : this.#signIn;
  }

  /** Names the account whose songs can be had: the same one while its session is renewed. */
  get accountScope(): string | null {
    return this.#leave?.accountScope ?? null;
  }

  /** A saved sign-in that is quietly tried again may come to nothing, and counts only when it holds. */
  get isConnecting(): boolean {
    return this.#connecting !== null && (this.#connecting.kind !== 'quiet' || this.#signIn !== null);
  }

  /** The service has given no answer, and is asked again by itself. */
  get isTriedAgain(): boolean {
    return this.#retries.areRunning;
  }

  /** Resolves when no sign-in is under way. */
  async settled(): Promise<void> {
    while (this.#connecting) await this.#connecting.done;
  }

  /**
   * One sign-in at a time: who wants another one meanwhile gets this one, unless it is a quiet one. Where the service gives no
   * answer, a sign-in that holds stays as it is, and what was saved is tried again by itself.
   */
  begin(attempt: Attempt<Own, Status>, kind: AttemptKind): Promise<void> {
    const other = this.#connecting;
    if (other && (other.kind !== 'quiet' || kind === 'quiet')) return other.done;
    other?.end.abort();
    const end = new AbortController();
    const told = this.#status;
    const run = async () => {
      try {
        const found = await attempt.work(end.signal);
        if (end.signal.aborted) return;
        this.#connecting = null;
        this.#retries.stop();
        if (found) this.install(found);
        else this.lose({});
      } catch (error) {
        if (end.signal.aborted) return;
        this.#connecting = null;
        this.#reportUnlessTold(error);
        this.#fail(attempt, kind, error, told);
      }
    };
    const done = Promise.resolve().then(run);
    this.#connecting = { kind, end, done };
    const { retrySavedSignIn } = told;
    if (kind !== 'quiet') this.#publish({ state: 'connecting', retrySavedSignIn } as Partial<Status>);
    return done;
  }

  /** `reason`: why songs of the account before fall silent. */
  install({ signIn, status }: NewSignIn<Own, Status>, reason = this.#accountChanged): void {
    const { accountScope, mayPlay, isRemembered } = signIn;
    if (this.#leave?.accountScope !== accountScope || !mayPlay) this.#endLeave(reason);
    this.#leave ??= { accountScope, end: new AbortController() };
    this.#signIn = { ...signIn, ended: this.#leave.end.signal } as Own;
    const persistence = isRemembered ? 'os-protected' : 'memory-only';
    this.#publish({ state: 'connected', persistence, ...status });
  }

  /** The service no longer lets the host in. What he reads is also why a song falls silent. */
  lose(status: Partial<Status>): void {
    this.#signIn = null;
    this.#endLeave(status.message ? new Refusal(status.message) : this.#accountChanged);
    this.#publish(status);
  }

  /** Also forgets what was saved. */
  async disconnect(): Promise<void> {
    this.close();
    this.#publish({});
    const told = this.#status;
    const forgotten = await Promise.all([this.forget(this.credentials, null), this.forget(this.sessions, null)]);
    if (!forgotten.includes(false) || this.#status !== told) return;
    const message = 'Signed out for this launch. Saved sign-in could not be removed.';
    this.#publish({ message, retrySavedSignIn: true } as Partial<Status>);
  }

  /** For the end of the application: what was saved stays. */
  close(): void {
    this.#connecting?.end.abort();
    this.#connecting = null;
    this.#retries.stop();
    this.#signIn = null;
    this.#endLeave(this.#accountChanged);
  }

  /** What can't be replaced is of an earlier sign-in, and must not come back. */
  async save<Content extends SavedSession | SavedCredentials>(vault: Vault<Content>, content: Content): Promise<Saved> {
    if (await vault.save(content).catch(this.#reportUnlessTold)) return 'saved';
    return (await this.forget(vault, null)) ? 'nothing' : 'an earlier one';
  }

  /** `scope`: only what belongs to this account; null: whatever is there. */
  async forget(vault: Pick<Vault<SavedSession>, 'clear'>, scope: string | null): Promise<boolean> {
    return vault.clear(scope).then(() => true, this.#reportUnlessTold);
  }

  /** `told`: what the host has read before this attempt. */
  #fail(attempt: Attempt<Own, Status>, kind: AttemptKind, error: unknown, told: Status): void {
    const isOpen = attempt.isUnanswered(error);
    if (kind !== 'new') {
      if (isOpen) this.#retries.start(() => void this.begin(attempt, 'quiet'));
      else this.#retries.stop();
    }
    const status = attempt.failed(error);
    if (!isOpen) this.lose(status);
    else if (kind !== 'quiet') this.#publish(this.#signIn ? { ...told, message: status.message } : status);
  }

  readonly #reportUnlessTold = (error: unknown): false => {
    if (!(error instanceof Refusal || error instanceof VaultError)) this.#reportFault(error);
    return false;
  };

  #endLeave(reason: Refusal): void {
    const leave = this.#leave;
    this.#leave = null;
    leave?.end.abort(reason);
  }

  #publish(news: Partial<Status>): void {
    this.#status = { ...this.#signedOut, ...news };
    this.changed();
  }
}
