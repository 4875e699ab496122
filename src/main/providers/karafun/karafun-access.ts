/*
 * Signs the host in to KaraFun, on its page or from a saved session, and puts catalog questions
 * with the session key that comes of it. `connect` and `restore` each describe an attempt to the
 * shared account: `work` finds a session and proves it with `session/info`, `failed` turns an
 * error into what the status should say. `ask` takes the sign-in from that account, ties its
 * questions to the `ended` signal, and gives up the sign-in and its saved session once KaraFun
 * calls it expired.
 */
import { randomBytes } from 'node:crypto';
import type { ProviderAccountStatus } from '../../../bridges/karaoke-providers.ts';
import { AccountError } from '../../../catalog/karafun/account-error.ts';
import { askKaraFun, type KaraFunQuestion } from '../../../catalog/karafun/ask-karafun.ts';
import type { AskAccount } from '../../../catalog/karafun/songs.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import { Account, type Attempt, type NewSignIn, type Saved, SIGNED_OUT, type SignIn } from '../account.ts';
import type { ProviderCredentials } from '../credentials.ts';
import type { Access } from '../provider-subscription.ts';
import { type SavedSession, VaultError } from '../vault.ts';
import type { VaultKey } from '../vault-key.ts';
import { type KaraFunSession, signInOnPage } from './sign-in-page.ts';

export interface KaraFunSignIn extends SignIn, KaraFunSession {}

const UNCHECKED = 'Saved sign-in could not be checked. Check the connection and retry.';
const LOCKED = 'Secure storage is temporarily unavailable. Unlock it and retry your saved sign-in.';
const UNREADABLE = 'Saved sign-in could not be opened. Sign in again.';

/** How KaraFun lets the host in, and answers in his name. */
export class KaraFunAccess implements Access<ProviderAccountStatus, null> {
  readonly account: Account<KaraFunSignIn>;
  readonly #running: Running;

  constructor(running: Running, key: VaultKey) {
    this.#running = running;
    this.account = new Account(running, key, 'karafun', SIGNED_OUT, 'The KaraFun account changed. Sign in and retry.');
  }

  /** On KaraFun's own page. `selected`: from a file of the host's; null: what was saved fills the form. */
  async connect(selected: ProviderCredentials | null): Promise<void> {
    const { account } = this;
    const { karaFun } = this.#running.deployment;
    if (account.signIn || !karaFun) return;
    // Taken before the attempt begins, so that a failed sign-in still offers the retry that was
    // offered before it.
    const { retrySavedSignIn } = account.status;
    const attempt: Attempt<KaraFunSignIn, ProviderAccountStatus> = {
      work: async (signal) => {
        // A vault that can't be read costs no more than the filled form: the error becomes null
        // and the page opens all the same.
        const known = selected ?? (await account.credentials.load().catch(() => null));
        const session = await signInOnPage(this.#running.desktop, karaFun, known, signal);
        // The key has to work outside the page as well. If this question fails, nothing has been
        // saved yet.
        await askKaraFun(karaFun, sessionInfo(session), session.sessionKey, signal);
        signal.throwIfAborted();
        // Nothing is waited for before it is saved: a sign-out from here on comes later, and removes it.
        return this.#remember(session, selected);
      },
      failed: (error) => ({
        message: error instanceof Refusal ? error.message : new AccountError('unavailable').message,
        retrySavedSignIn,
      }),
      isUnanswered,
    };
    await account.begin(attempt, 'new');
  }

  /** Signs in again with what was saved, without a window. */
  async restore(): Promise<void> {
    const { account } = this;
    const { karaFun } = this.#running.deployment;
    if (account.signIn || !karaFun) return;
    // Lies outside `work` because `failed` reads it: still null, the loading failed; set, the
    // question to KaraFun did.
    let saved: SavedSession | null = null;
    const attempt: Attempt<KaraFunSignIn, ProviderAccountStatus> = {
      work: async (signal) => {
        saved = await account.sessions.load();
        signal.throwIfAborted();
        if (!saved) return null;
        // A session without a client is saved without that field, so a missing one becomes null
        // again here.
        const { sessionKey, clientId = null, accountScope } = saved;
        await askKaraFun(karaFun, sessionInfo({ sessionKey, clientId }), sessionKey, signal);
        return { signIn: { sessionKey, clientId, accountScope, mayPlay: true, isRemembered: true }, status: {} };
      },
      failed: (error) => {
        // Expiry is the one failure that removes the saved session. After the others it stays in
        // the vault.
        if (hasExpired(error)) {
          void account.forget(account.sessions, saved?.accountScope ?? null);
          return { state: 'expired', message: error.message };
        }
        if (saved) return { message: UNCHECKED, retrySavedSignIn: true };
        // A locked vault may open later, so a retry is offered. With other loading errors the host
        // has to sign in anew.
        const isLocked = error instanceof VaultError && error.reason === 'unavailable';
        return { message: isLocked ? LOCKED : UNREADABLE, retrySavedSignIn: isLocked };
      },
      isUnanswered,
    };
    await account.begin(attempt, 'saved');
  }

  /** All that `work` asks is asked in the name of one sign-in, which still holds at its end. */
  async ask<Result>(signal: AbortSignal, work: (ask: AskAccount) => Promise<Result>): Promise<Result> {
    const { account } = this;
    const { karaFun } = this.#running.deployment;
    const { signIn } = account;
    if (!karaFun || !signIn) throw new AccountError(account.status.state === 'expired' ? 'expired' : 'disconnected');
    const { sessionKey, ended } = signIn;
    // Either the caller's cancelling or the end of the sign-in stops a question under way.
    const ends = AbortSignal.any([signal, ended]);
    try {
      const result = await work((question) => askKaraFun(karaFun, question, sessionKey, ends));
      // `work` may finish although the sign-in ended meanwhile; its result is then not handed out.
      ends.throwIfAborted();
      return result;
    } catch (error) {
      // The order decides what the caller learns: his own cancelling first, then the end of the
      // sign-in, and only then what KaraFun answered.
      signal.throwIfAborted();
      if (ended.aborted) throw new AccountError('expired', { cause: error });
      if (!hasExpired(error)) {
        throw error instanceof AccountError ? error : new AccountError('invalid-response', { cause: error });
      }
      if (error.isUnconfirmed) {
        // One unconfirmed expiry isn't enough to sign the host out, so the session itself is asked
        // about. This listens to `ended` alone, as the answer matters beyond the one caller. A
        // failure comes back as a value: if `proof` is an answer or, say, a lost connection, the
        // sign-in stays and the caller gets "unavailable"; only a second expiry goes on below.
        const proof = await askKaraFun(karaFun, sessionInfo(signIn), sessionKey, ended).catch(
          (failure: unknown) => failure,
        );
        if (!ended.aborted && !hasExpired(proof)) throw new AccountError('unavailable', { cause: error });
      }
      // Several questions may fail with the same expired key, or a newer sign-in may have taken
      // its place. Only the one that still holds is given up.
      if (account.signIn === signIn) {
        account.lose({ state: 'expired', message: error.message });
        void account.forget(account.sessions, signIn.accountScope);
      }
      throw error;
    }
  }

  async #remember(
    session: KaraFunSession,
    selected: ProviderCredentials | null,
  ): Promise<NewSignIn<KaraFunSignIn, ProviderAccountStatus>> {
    const { account } = this;
    // 32 random bytes make 64 hex digits. The session and the login saved with it share this name,
    // which isn't derived from the key.
    const accountScope = randomBytes(32).toString('hex');
    const { sessionKey, clientId } = session;
    // Both savings start at once, before anything is waited for. Without a selected file the
    // second is null, and a login saved earlier isn't written over here.
    const [savedSession, savedLogin] = await Promise.all([
      account.save(account.sessions, { sessionKey, ...(clientId !== null && { clientId }), accountScope }),
      selected && account.save(account.credentials, { ...selected, accountScope }),
    ]);
    return {
      signIn: { ...session, accountScope, mayPlay: true, isRemembered: savedSession === 'saved' },
      status: { message: remarkOn(savedSession, savedLogin) },
    };
  }
}

/** What the host should know of his new sign-in; null: nothing. */
function remarkOn(session: Saved, login: Saved | null): string | null {
  // A login that wasn't saved is told first, even if the session wasn't saved either. Null: no
  // file was selected, so there is nothing to tell.
  if (login !== null && login !== 'saved')
    return 'Signed in. The selected credentials could not be remembered securely.';
  if (session === 'saved') return null;
  return session === 'nothing'
    ? 'Signed in for this launch. Secure storage is unavailable.'
    : 'Signed in for this launch. A previous saved sign-in could not be replaced.';
}

const hasExpired = (error: unknown): error is AccountError =>
  error instanceof AccountError && error.trouble === 'expired';

/**
 * Expiry is a clear answer from KaraFun, so it is left out; the other troubles of an AccountError
 * count as unanswered.
 */
const isUnanswered = (error: unknown): boolean => error instanceof AccountError && !hasExpired(error);

const sessionInfo = ({ clientId }: KaraFunSession): KaraFunQuestion => ({
  path: 'session/info',
  query: clientId === null ? {} : { client: clientId },
});
