import type { PartyTymeStatus } from '../../../bridges/karaoke-providers.ts';
import { PartyTymeApi, PartyTymeError } from '../../../catalog/party-tyme/consumer-api.ts';
import { type PartyTymeSession, readSession } from '../../../catalog/party-tyme/replies.ts';
import type { PartyTymeSong } from '../../../domain/library/online-songs.ts';
import { ServiceError } from '../../../machine/ask-service.ts';
import { beforeAbort } from '../../../shared/before-abort.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { remembered } from '../../../shared/remembered.ts';
import type { PartyTymePlaces } from '../../deployment.ts';
import type { Running } from '../../running.ts';
import { Account, type AttemptKind, type NewSignIn, SIGNED_OUT, type SignIn } from '../account.ts';
import type { ProviderCredentials } from '../credentials.ts';
import type { Access } from '../provider-subscription.ts';
import { type SavedSession, VaultError } from '../vault.ts';
import type { VaultKey } from '../vault-key.ts';

export interface PartyTymeSignIn extends SignIn {
  readonly session: PartyTymeSession;
}

type Work<Result> = (api: PartyTymeApi, signIn: PartyTymeSignIn, ends: AbortSignal) => Promise<Result>;

const LONGEST_MS = 30_000;
/** More often in a minute a session isn't renewed: then somebody else uses the account, and each ends the other's. */
const MOST_RENEWALS = 3;
const ACCOUNT_CHANGED = 'The Party Tyme account changed. Sign in and press Play again.';
const LOCKED = 'Saved Party Tyme sign-in could not be opened. Unlock secure storage or reconnect in Sources.';

/** How Party Tyme lets the host in, and answers in his name. */
export class PartyTymeAccess implements Access<PartyTymeStatus> {
  readonly account: Account<PartyTymeSignIn, PartyTymeStatus>;
  readonly #running: Running;
  readonly #key: VaultKey;
  #renewals: readonly number[] = [];
  readonly #apiAt = remembered((places: PartyTymePlaces) => new PartyTymeApi(places));

  constructor(running: Running, key: VaultKey) {
    this.#running = running;
    this.#key = key;
    this.account = new Account(running, key, 'partytyme', { ...SIGNED_OUT, premium: false }, ACCOUNT_CHANGED);
  }

  /** While another sign-in is under way, that one counts. */
  async connect(login: ProviderCredentials): Promise<void> {
    const { account } = this;
    const { retrySavedSignIn } = account.status;
    await this.#begin(
      async (api, signal) => {
        const { session, isPremium } = await inTime(signal, (ends) => api.signIn(login, ends));
        const accountScope = await this.#key.scopeFor(login.username);
        signal.throwIfAborted();
        // Nothing is waited for before it is saved: a sign-out from here on comes later, and removes it.
        const saved = await Promise.all([
          account.save(account.credentials, { ...login, accountScope }),
          account.save(account.sessions, savedSession(session, accountScope)),
        ]);
        return newSignIn(session, accountScope, isPremium, saved.includes('saved'));
      },
      () => retrySavedSignIn,
      'new',
    );
  }

  /** Signs in again with what was saved. */
  async restore(): Promise<void> {
    if (!this.account.signIn) await this.#signInAgain('saved');
  }

  search(query: string, signal: AbortSignal): Promise<readonly PartyTymeSong[]> {
    return this.#ask(signal, (api, { session }, ends) => api.search(session, query, ends));
  }

  /** Where a video can be had for a while. Refuses when this account may not play it. */
  videoAddress(videoId: string, signal: AbortSignal): Promise<URL> {
    return this.#ask(signal, async (api, signIn, ends) => {
      // Asked at the same time: a singer waits. Without Premium nobody reads the address.
      const address = api.videoAddress(signIn.session, videoId, ends);
      address.catch(() => {});
      if (await api.isPremium(signIn.session, ends)) return address;
      const lost = new PartyTymeError('not-entitled');
      if (signIn.mayPlay && this.account.signIn === signIn) {
        const { session, accountScope, isRemembered } = signIn;
        this.account.install(newSignIn(session, accountScope, false, isRemembered), lost);
      }
      throw lost;
    });
  }

  #signInAgain(kind: AttemptKind): Promise<void> {
    return this.#begin(
      (api, signal) => this.#restore(api, signal),
      (error) => !isRefused(error),
      kind,
    );
  }

  async #restore(api: PartyTymeApi, signal: AbortSignal): Promise<PartyTymeNewSignIn | null> {
    const { account } = this;
    const saved = await account.sessions.load().catch((error: unknown) => {
      if (error instanceof VaultError && error.reason === 'unreadable') return null;
      throw error;
    });
    signal.throwIfAborted();
    const session = saved && sessionIn(saved);
    if (session) {
      try {
        const isPremium = await inTime(signal, (ends) => api.isPremium(session, ends));
        return newSignIn(session, saved.accountScope, isPremium, true);
      } catch (error) {
        if (!hasExpired(error)) throw error;
      }
    }
    const login = await account.credentials.load();
    signal.throwIfAborted();
    if (!login) {
      if (saved) throw new PartyTymeError('expired');
      return null;
    }
    const { accountScope } = login;
    // They are of two accounts: nobody can say which the host wants.
    if (saved && saved.accountScope !== accountScope) throw new PartyTymeError('expired');
    try {
      const renewed = await inTime(signal, (ends) => api.signIn(login, ends));
      signal.throwIfAborted();
      await account.save(account.sessions, savedSession(renewed.session, accountScope));
      return newSignIn(renewed.session, accountScope, renewed.isPremium, true);
    } catch (error) {
      signal.throwIfAborted();
      if (isRefused(error)) {
        await Promise.all([
          account.forget(account.credentials, accountScope),
          account.forget(account.sessions, accountScope),
        ]);
      }
      throw error;
    }
  }

  /** `keepsSaved`: after this failure there is still a saved sign-in that can be tried again. */
  async #begin(
    work: (api: PartyTymeApi, signal: AbortSignal) => Promise<PartyTymeNewSignIn | null>,
    keepsSaved: (error: unknown) => boolean,
    kind: AttemptKind,
  ): Promise<void> {
    const api = this.#api;
    if (!api) return;
    const failed = (error: unknown): Partial<PartyTymeStatus> => ({
      state: hasExpired(error) ? 'expired' : 'disconnected',
      message: error instanceof Refusal ? error.message : LOCKED,
      retrySavedSignIn: keepsSaved(error),
    });
    await this.account.begin({ work: (signal) => work(api, signal), failed, isUnanswered }, kind);
  }

  get #api(): PartyTymeApi | null {
    const { partyTyme } = this.#running.deployment;
    return partyTyme && this.#apiAt(partyTyme);
  }

  /** A session that has ended is renewed, where the login was saved, and nobody notices. */
  async #ask<Result>(signal: AbortSignal, work: Work<Result>): Promise<Result> {
    try {
      return await this.#askOnce(signal, work);
    } catch (error) {
      if (!hasExpired(error) || !this.account.isConnecting) throw error;
      await beforeAbort(this.account.settled(), signal);
      return await this.#askOnce(signal, work).catch((again: unknown) => {
        // The account holds, only its session can't be renewed now.
        throw hasExpired(again) && this.account.accountScope !== null
          ? new PartyTymeError('unavailable', again)
          : again;
      });
    }
  }

  async #askOnce<Result>(signal: AbortSignal, work: Work<Result>): Promise<Result> {
    const api = this.#api;
    const { signIn } = this.account;
    if (!api || !signIn) throw new PartyTymeError('expired');
    const holds = AbortSignal.any([signal, signIn.ended]);
    try {
      return await inTime(holds, (ends) => work(api, signIn, ends));
    } catch (error) {
      signal.throwIfAborted();
      if (!hasExpired(error)) throw error;
      // The service says the same of a recording that it has trouble with.
      const proof = await inTime(holds, (ends) => api.isPremium(signIn.session, ends)).catch(
        (failure: unknown) => failure,
      );
      signal.throwIfAborted();
      if (!hasExpired(proof)) throw new PartyTymeError('unavailable', error);
      if (this.account.signIn === signIn) this.#expire(signIn, error);
      throw error;
    }
  }

  #expire({ isRemembered }: PartyTymeSignIn, cause: unknown): void {
    if (!isRemembered) {
      this.account.lose({ state: 'expired', message: new PartyTymeError('expired').message });
      return;
    }
    const now = performance.now();
    this.#renewals = this.#renewals.filter((at) => now - at < 60_000);
    if (this.#renewals.length >= MOST_RENEWALS) throw new PartyTymeError('unavailable', cause);
    this.#renewals = [...this.#renewals, now];
    void this.#signInAgain('quiet');
  }
}

type PartyTymeNewSignIn = NewSignIn<PartyTymeSignIn, PartyTymeStatus>;

const newSignIn = (
  session: PartyTymeSession,
  accountScope: string,
  isPremium: boolean,
  isRemembered: boolean,
): PartyTymeNewSignIn => ({
  signIn: { session, accountScope, mayPlay: isPremium, isRemembered },
  status: { retrySavedSignIn: isRemembered, premium: isPremium },
});

const hasExpired = (error: unknown): boolean => error instanceof PartyTymeError && error.reason === 'expired';

const isRefused = (error: unknown): boolean => error instanceof PartyTymeError && error.reason === 'credentials';
const isUnanswered = (error: unknown): boolean =>
  error instanceof PartyTymeError && !hasExpired(error) && !isRefused(error);

/** A service that takes too long can't be reached. */
async function inTime<Result>(signal: AbortSignal, ask: (ends: AbortSignal) => Promise<Result>): Promise<Result> {
  const late = AbortSignal.timeout(LONGEST_MS);
  const ends = AbortSignal.any([signal, late]);
  try {
    const result = await ask(ends);
    ends.throwIfAborted();
    return result;
  } catch (error) {
    throw error === late.reason ? new PartyTymeError('unavailable', new ServiceError('too-long', error)) : error;
  }
}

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
