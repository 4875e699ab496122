import type { PartyTymeStatus } from '../../../bridges/karaoke-providers.ts';
import { type PartyTymeApi, PartyTymeError } from '../../../catalog/party-tyme/consumer-api.ts';
import { type PartyTymeSession, readSession } from '../../../catalog/party-tyme/replies.ts';
import type { PartyTymeSong } from '../../../domain/library/online-songs.ts';
import { beforeAbort } from '../../../shared/before-abort.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { ProviderCredentials } from '../credentials.ts';
import { type SavedCredentials, type SavedSession, type Vault, VaultError } from '../vault.ts';

/** What holds until the host signs out or into another account, or the service no longer lets him in. */
export interface PartyTymeSignIn {
  readonly session: PartyTymeSession;
  /** Names the account, and doesn't tell it. */
  readonly accountScope: string;
  readonly isPremium: boolean;
  readonly isRemembered: boolean;
  /** Its reason is the sentence for the host. */
  readonly ended: AbortSignal;
}

export interface PartyTymeAccountPorts {
  /** Null: this build knows no address of the service. */
  readonly api: () => PartyTymeApi | null;
  readonly sessions: Vault<SavedSession>;
  readonly credentials: Vault<SavedCredentials>;
  scopeFor(username: string): Promise<string>;
  /** The status is another one. */
  changed(): void;
  reportFault(error: unknown): void;
}

type NewSignIn = Omit<PartyTymeSignIn, 'ended'>;
type Work<Result> = (api: PartyTymeApi, signIn: PartyTymeSignIn, ends: AbortSignal) => Promise<Result>;

const LONGEST_MS = 30_000;
const SIGNED_OUT: PartyTymeStatus = {
  state: 'disconnected',
  persistence: 'memory-only',
  message: null,
  retrySavedSignIn: false,
  premium: false,
};
const ACCOUNT_CHANGED = new Refusal('The Party Tyme account changed. Sign in and press Play again.');
const LOCKED = 'Saved Party Tyme sign-in could not be opened. Unlock secure storage or reconnect in Sources.';

/** The host's sign-in at Party Tyme. The session itself is only in memory and in the vaults. */
export class PartyTymeAccount {
  readonly #ports: PartyTymeAccountPorts;
  #status = SIGNED_OUT;
  #signIn: PartyTymeSignIn | null = null;
  /** Ends what the account has given leave to. A session that is renewed leaves it as it is. */
  #leave: { readonly accountScope: string; readonly end: AbortController } | null = null;
  #connecting: { readonly end: AbortController; readonly done: Promise<void> } | null = null;

  constructor(ports: PartyTymeAccountPorts) {
    this.#ports = ports;
  }

  get status(): PartyTymeStatus {
    return this.#status;
  }

  get signIn(): PartyTymeSignIn | null {
    return this.#signIn;
  }

  /** Resolves when no sign-in is under way. */
  async settled(): Promise<void> {
    while (this.#connecting) await this.#connecting.done;
  }

  /** What comes of it is the status. While another sign-in is under way, that one counts. */
  connect(login: ProviderCredentials): Promise<void> {
    const hasSaved = this.#status.retrySavedSignIn;
    return this.#begin(
      async (api, signal) => {
        const { session, isPremium } = await api.signIn(login, within(signal));
        const accountScope = await this.#ports.scopeFor(login.username);
        signal.throwIfAborted();
        const saved = await Promise.all([
          this.#save(this.#ports.credentials, { ...login, accountScope }),
          this.#save(this.#ports.sessions, savedSession(session, accountScope)),
        ]);
        return { session, accountScope, isPremium, isRemembered: saved.includes(true) };
      },
      () => hasSaved,
    );
  }

  /** Signs in again with what was saved. */
  async restore(): Promise<void> {
    if (!this.#signIn) await this.#renew();
  }

  /** Also forgets what was saved. */
  async disconnect(): Promise<void> {
    this.#endAll();
    this.#publish(SIGNED_OUT);
    const told = this.#status;
    const { credentials, sessions } = this.#ports;
    const cleared = await Promise.allSettled([credentials.clear(null), sessions.clear(null)]);
    if (cleared.every(({ status }) => status === 'fulfilled') || this.#status !== told) return;
    const message = 'Signed out for this launch. Saved sign-in could not be removed.';
    this.#publish({ ...SIGNED_OUT, message, retrySavedSignIn: true });
  }

  /** For the end of the application: what was saved stays. */
  close(): void {
    this.#endAll();
  }

  search(query: string, signal: AbortSignal): Promise<readonly PartyTymeSong[]> {
    return this.#ask(signal, (api, { session }, ends) => api.search(session, query, ends));
  }

  /** Where a video can be had for a while. Refuses when this account may not play it. */
  videoAddress(videoId: string, signal: AbortSignal): Promise<URL> {
    return this.#ask(signal, async (api, signIn, ends) => {
      if (!(await api.isPremium(signIn.session, ends))) {
        const lost = new PartyTymeError('not-entitled');
        if (signIn.isPremium && this.#signIn === signIn) {
          this.#endLeave(lost);
          this.#install({ ...signIn, isPremium: false });
        }
        throw lost;
      }
      return api.videoAddress(signIn.session, videoId, ends);
    });
  }

  #renew(): Promise<void> {
    return this.#begin(
      (api, signal) => this.#restore(api, signal),
      (error) => !(error instanceof PartyTymeError && error.reason === 'credentials'),
    );
  }

  async #restore(api: PartyTymeApi, signal: AbortSignal): Promise<NewSignIn | null> {
    const { sessions, credentials } = this.#ports;
    const saved = await sessions.load().catch((error: unknown) => {
      if (error instanceof VaultError && error.reason === 'unreadable') return null;
      throw error;
    });
    signal.throwIfAborted();
    const session = saved && sessionIn(saved);
    if (session) {
      try {
        const isPremium = await api.isPremium(session, within(signal));
        return { session, accountScope: saved.accountScope, isPremium, isRemembered: true };
      } catch (error) {
        if (!hasExpired(error)) throw error;
      }
    }
    const login = await credentials.load();
    signal.throwIfAborted();
    if (!login) {
      if (saved) throw new PartyTymeError('expired');
      return null;
    }
    const { accountScope } = login;
    // They are of two accounts: nobody can say which the host wants.
    if (saved && saved.accountScope !== accountScope) throw new PartyTymeError('expired');
    try {
      const { session, isPremium } = await api.signIn(login, within(signal));
      signal.throwIfAborted();
      await this.#save(sessions, savedSession(session, accountScope));
      return { session, accountScope, isPremium, isRemembered: true };
    } catch (error) {
      const isRefused = error instanceof PartyTymeError && error.reason === 'credentials';
      if (isRefused) await Promise.all([credentials.clear(accountScope), sessions.clear(accountScope)]);
      throw error;
    }
  }

  /** One sign-in at a time. `keepsSaved`: after this failure there is still one that can be tried again. */
  #begin(
    work: (api: PartyTymeApi, signal: AbortSignal) => Promise<NewSignIn | null>,
    keepsSaved: (error: unknown) => boolean,
  ): Promise<void> {
    if (this.#connecting) return this.#connecting.done;
    const api = this.#ports.api();
    if (!api) return Promise.resolve();
    const end = new AbortController();
    const run = async () => {
      try {
        const signIn = await work(api, end.signal);
        if (end.signal.aborted) return;
        this.#connecting = null;
        if (signIn) this.#install(signIn);
        else this.#lose(SIGNED_OUT);
      } catch (error) {
        if (end.signal.aborted) return;
        this.#connecting = null;
        this.#lose({
          ...SIGNED_OUT,
          state: hasExpired(error) ? 'expired' : 'disconnected',
          message: this.#sentenceOf(error),
          retrySavedSignIn: keepsSaved(error),
        });
      }
    };
    const { state, retrySavedSignIn } = this.#status;
    const isRenewal = this.#signIn === null && state === 'connected';
    this.#signIn = null;
    const done = Promise.resolve().then(run);
    this.#connecting = { end, done };
    if (!isRenewal) this.#publish({ ...SIGNED_OUT, state: 'connecting', retrySavedSignIn });
    return done;
  }

  #sentenceOf(error: unknown): string {
    if (error instanceof VaultError) return LOCKED;
    const refusal = reached(error);
    if (refusal instanceof Refusal) return refusal.message;
    this.#ports.reportFault(error);
    return LOCKED;
  }

  #install(signIn: NewSignIn): void {
    const { accountScope, isPremium, isRemembered } = signIn;
    if (this.#leave?.accountScope !== accountScope || !isPremium) this.#endLeave(ACCOUNT_CHANGED);
    this.#leave ??= { accountScope, end: new AbortController() };
    this.#signIn = { ...signIn, ended: this.#leave.end.signal };
    this.#publish({
      state: 'connected',
      persistence: isRemembered ? 'os-protected' : 'memory-only',
      message: null,
      retrySavedSignIn: isRemembered,
      premium: isPremium,
    });
  }

  /** A session that has ended is renewed, where the login was saved, and nobody notices. */
  async #ask<Result>(signal: AbortSignal, work: Work<Result>): Promise<Result> {
    try {
      return await this.#askOnce(signal, work);
    } catch (error) {
      if (!hasExpired(error) || !this.#connecting) throw error;
      await beforeAbort(this.settled(), signal);
      return this.#askOnce(signal, work);
    }
  }

  async #askOnce<Result>(signal: AbortSignal, work: Work<Result>): Promise<Result> {
    const api = this.#ports.api();
    const { signIn } = this;
    if (!api || !signIn) throw new PartyTymeError('expired');
    const ends = AbortSignal.any([signal, signIn.ended, AbortSignal.timeout(LONGEST_MS)]);
    try {
      const result = await work(api, signIn, ends);
      ends.throwIfAborted();
      return result;
    } catch (error) {
      signal.throwIfAborted();
      if (!hasExpired(error)) throw reached(error);
      // The service says the same of a recording that it has trouble with.
      const proof = await api.isPremium(signIn.session, ends).catch((failure: unknown) => failure);
      signal.throwIfAborted();
      if (!hasExpired(proof)) throw new PartyTymeError('unavailable', error);
      if (this.#signIn === signIn) this.#expire(signIn);
      throw error;
    }
  }

  #expire({ isRemembered }: PartyTymeSignIn): void {
    this.#signIn = null;
    if (isRemembered) void this.#renew();
    else this.#lose({ ...SIGNED_OUT, state: 'expired', message: new PartyTymeError('expired').message });
  }

  /** What it says is also why a song falls silent. */
  #lose(status: PartyTymeStatus): void {
    this.#endLeave(status.message === null ? ACCOUNT_CHANGED : new Refusal(status.message));
    this.#publish(status);
  }

  async #save<Content extends SavedSession | SavedCredentials>(
    vault: Vault<Content>,
    content: Content,
  ): Promise<boolean> {
    try {
      if (await vault.save(content)) return true;
      // It is of an earlier sign-in, and must not come back.
      await vault.clear(null);
    } catch (error) {
      if (!(error instanceof VaultError)) this.#ports.reportFault(error);
    }
    return false;
  }

  #endAll(): void {
    this.#connecting?.end.abort();
    this.#connecting = null;
    this.#signIn = null;
    this.#endLeave(ACCOUNT_CHANGED);
  }

  /** `reason`: the sentence for the host whose song falls silent. */
  #endLeave(reason: Refusal): void {
    const leave = this.#leave;
    this.#leave = null;
    leave?.end.abort(reason);
  }

  #publish(status: PartyTymeStatus): void {
    this.#status = status;
    this.#ports.changed();
  }
}

const hasExpired = (error: unknown): boolean => error instanceof PartyTymeError && error.reason === 'expired';

const within = (signal: AbortSignal) => AbortSignal.any([signal, AbortSignal.timeout(LONGEST_MS)]);

/** A service that takes too long can't be reached. */
const reached = (error: unknown): unknown =>
  error instanceof DOMException && error.name === 'TimeoutError' ? new PartyTymeError('unavailable', error) : error;

const savedSession = (session: PartyTymeSession, accountScope: string): SavedSession => ({
  sessionKey: Buffer.from(JSON.stringify(session)).toString('base64url'),
  accountScope,
});

function sessionIn({ sessionKey }: SavedSession): PartyTymeSession | null {
  try {
    return readSession(JSON.parse(Buffer.from(sessionKey, 'base64url').toString()));
  } catch {
    return null;
  }
}
