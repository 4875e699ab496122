/*
 * Keeps one sign-in at KaraFun with its status, and runs the attempts that lead to it. `connect`
 * and `restore` pass their work to `#begin`, which runs one attempt at a time and ends in
 * `#install` or in a status made from the error. `ask` puts questions with the session key and
 * gives up the sign-in when KaraFun calls it expired. Each sign-in carries a signal that `#endAll`
 * aborts, so its questions stop with it. Status changes go through `#publish`, which stores the
 * new one before telling the owner.
 */
import { randomBytes } from 'node:crypto';
import type { ProviderAccountStatus } from '../../../bridges/karaoke-providers.ts';
import { AccountError } from '../../../catalog/karafun/account-error.ts';
import { askKaraFun, type KaraFunQuestion, type KaraFunService } from '../../../catalog/karafun/ask-karafun.ts';
import type { AskAccount } from '../../../catalog/karafun/songs.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { ProviderCredentials } from '../credentials.ts';
import { type SavedCredentials, type SavedSession, type Vault, VaultError } from '../vault.ts';
import type { KaraFunSession } from './sign-in-page.ts';

/** What holds until the host signs out, or KaraFun no longer lets him in. */
export interface KaraFunSignIn extends KaraFunSession {
  /** Names the sign-in, and doesn't tell it. */
  readonly accountScope: string;
  /**
   * False: the vault didn't take the session, so it is gone when the application ends.
   */
  readonly isRemembered: boolean;
  /** Its reason is the sentence for the host. */
  readonly ended: AbortSignal;
}

export interface KaraFunAccountPorts {
  /** Null: this build knows no address of the service. */
  readonly service: () => KaraFunService | null;
  /** Lets the host sign in. `credentials`: what the form is filled with. */
  signIn(credentials: ProviderCredentials | null, signal: AbortSignal): Promise<KaraFunSession>;
  readonly sessions: Vault<SavedSession>;
  readonly credentials: Vault<SavedCredentials>;
  /** The status is another one. */
  changed(): void;
  reportFault(error: unknown): void;
}

interface NewSignIn extends Omit<KaraFunSignIn, 'ended'> {
  /** What the host should know of it; null: nothing. */
  readonly message: string | null;
}

const SIGNED_OUT: ProviderAccountStatus = {
  state: 'disconnected',
  persistence: 'memory-only',
  message: null,
  retrySavedSignIn: false,
};
const UNCHECKED = 'Saved sign-in could not be checked. Check the connection and retry.';
const LOCKED = 'Secure storage is temporarily unavailable. Unlock it and retry your saved sign-in.';
const UNREADABLE = 'Saved sign-in could not be opened. Sign in again.';
const ACCOUNT_CHANGED = new Refusal('The KaraFun account changed. Sign in and retry.');

/** The host's sign-in at KaraFun. The session itself is only in memory and in the vault. */
export class KaraFunAccount {
  readonly #ports: KaraFunAccountPorts;
  #status = SIGNED_OUT;
  #signIn: KaraFunSignIn | null = null;
  /**
   * Belongs to the current sign-in and is replaced with each new one, since an aborted controller
   * stays aborted.
   */
  #leave = new AbortController();
  /**
   * Null: no attempt is under way. `end` cancels the attempt, `done` is what others wait for.
   */
  #connecting: { readonly end: AbortController; readonly done: Promise<void> } | null = null;

  constructor(ports: KaraFunAccountPorts) {
    this.#ports = ports;
  }

  get status(): ProviderAccountStatus {
    return this.#status;
  }

  get signIn(): KaraFunSignIn | null {
    return this.#signIn;
  }

  /** Resolves when no sign-in is under way. */
  async settled(): Promise<void> {
    // A loop, because another attempt may have begun by the time the awaited one is done.
    while (this.#connecting) await this.#connecting.done;
  }

  /** `selected`: from a file of the host's; null: what was saved fills the form. What comes of it is the status. */
  connect(selected: ProviderCredentials | null): Promise<void> {
    // Read before `#begin`, which publishes "connecting" with this flag false. Read later, a
    // failed sign-in would lose the offer to retry.
    const hasSaved = this.#status.retrySavedSignIn;
    return this.#begin(
      async (service, signal) => {
        const { sessions, credentials } = this.#ports;
        // An unreadable vault leaves the form empty and doesn't stop the sign-in.
        const known = selected ?? (await credentials.load().catch(() => null));
        const session = await this.#ports.signIn(known, signal);
        await askKaraFun(service, sessionInfo(session), session.sessionKey, signal);
        // The last check before anything is written: an attempt ended up to here leaves the vault
        // as it was.
        signal.throwIfAborted();
        const accountScope = randomBytes(32).toString('hex');
        const isRemembered = await this.#save(sessions, savedSession(session, accountScope));
        // If the new session can't be saved, an older one must not stay, or the next `restore`
        // would bring that one back. After a successful save `||` skips the clearing.
        const isForgotten = isRemembered || (await this.#forget(sessions, null));
        // Without a selected file there is nothing to save, which counts as saved and so causes no
        // remark.
        const isSaved = selected === null || (await this.#save(credentials, { ...selected, accountScope }));
        if (signal.aborted) {
          // The host has signed out meanwhile: nothing of it may come back.
          await Promise.all([this.#forget(sessions, accountScope), this.#forget(credentials, accountScope)]);
        }
        // After a sign-out this value goes nowhere: `#begin` sees the aborted signal and doesn't
        // install it.
        return { ...session, accountScope, isRemembered, message: remarkOn({ isRemembered, isForgotten, isSaved }) };
      },
      (error) => ({
        ...SIGNED_OUT,
        message: error instanceof Refusal ? error.message : new AccountError('unavailable').message,
        retrySavedSignIn: hasSaved,
      }),
    );
  }

  /** Signs in again with what was saved, without a window. */
  async restore(): Promise<void> {
    if (this.#signIn) return;
    // Shared with the error handler below, which tells by it whether the loading failed or the
    // question to KaraFun.
    let saved: SavedSession | null = null;
    await this.#begin(
      async (service, signal) => {
        saved = await this.#ports.sessions.load();
        signal.throwIfAborted();
        if (!saved) return null;
        const { sessionKey, clientId = null, accountScope } = saved;
        await askKaraFun(service, sessionInfo({ sessionKey, clientId }), sessionKey, signal);
        return { sessionKey, clientId, accountScope, isRemembered: true, message: null };
      },
      (error) => {
        if (hasExpired(error)) {
          // Not waited for, so the status changes at once. The scope names the session that was
          // asked about; null goes along if none was loaded.
          void this.#forget(this.#ports.sessions, saved?.accountScope ?? null);
          return { ...SIGNED_OUT, state: 'expired', message: error.message };
        }
        if (saved) return { ...SIGNED_OUT, message: UNCHECKED, retrySavedSignIn: true };
        // Only a vault that is unavailable for now offers a retry; one that can't be read asks for
        // a new sign-in.
        const isLocked = error instanceof VaultError && error.reason === 'unavailable';
        return { ...SIGNED_OUT, message: isLocked ? LOCKED : UNREADABLE, retrySavedSignIn: isLocked };
      },
    );
  }

  /** Also forgets what was saved. */
  async disconnect(): Promise<void> {
    // Memory comes first, so the sign-out holds before the vault is waited for, even if the vault
    // fails.
    this.#endAll(ACCOUNT_CHANGED);
    this.#publish(SIGNED_OUT);
    // Compared by identity after the clearing. If the host has begun to sign in again meanwhile,
    // the status is another object, and the late remark about the vault doesn't overwrite
    // "connecting".
    const told = this.#status;
    const { credentials, sessions } = this.#ports;
    const cleared = await Promise.all([this.#forget(credentials, null), this.#forget(sessions, null)]);
    if (cleared.includes(false) && this.#status === told) {
      this.#publish({ ...SIGNED_OUT, message: 'Signed out for this launch. Saved sign-in could not be removed.' });
    }
  }

  /** For the end of the application: what was saved stays. */
  close(): void {
    // Publishes nothing, so `status` keeps its last value although the sign-in is gone.
    this.#endAll(ACCOUNT_CHANGED);
  }

  /** All that `work` asks is asked in the name of one sign-in, which still holds at its end. */
  async ask<Result>(signal: AbortSignal, work: (ask: AskAccount) => Promise<Result>): Promise<Result> {
    const service = this.#ports.service();
    const { signIn } = this;
    if (!service || !signIn) throw new AccountError(this.#status.state === 'expired' ? 'expired' : 'disconnected');
    // The questions stop when the caller cancels or when the sign-in ends, whichever comes first.
    const ends = AbortSignal.any([signal, signIn.ended]);
    const { sessionKey } = signIn;
    try {
      const result = await work((question) => askKaraFun(service, question, sessionKey, ends));
      // Work that finishes after either end is refused, though it has a result.
      ends.throwIfAborted();
      return result;
    } catch (error) {
      // The caller's own cancelling goes before the rest, so it isn't mistaken for trouble with
      // the account.
      signal.throwIfAborted();
      if (signIn.ended.aborted) throw new AccountError('expired', { cause: error });
      if (!hasExpired(error)) {
        throw error instanceof AccountError ? error : new AccountError('invalid-response', { cause: error });
      }
      if (error.isUnconfirmed) {
        // Asks about the session itself before believing an unconfirmed expiry. The caller's
        // signal is left out, as the answer concerns the whole sign-in. Errors become values here:
        // a timeout, for example, is no expiry, so the sign-in is kept and the caller gets
        // "unavailable".
        const proof = await askKaraFun(service, sessionInfo(signIn), sessionKey, signIn.ended).catch(
          (failure: unknown) => failure,
        );
        if (!signIn.ended.aborted && !hasExpired(proof)) throw new AccountError('unavailable', { cause: error });
      }
      // Of several questions that fail with the same key, the first to get here ends the sign-in.
      // A newer sign-in isn't touched by the failure of an old one.
      if (this.#signIn === signIn) {
        // Goes before the publishing, so that whoever reads `signIn` in `changed` finds null. The
        // error becomes the reason of `ended`.
        this.#endAll(error);
        this.#publish({ ...SIGNED_OUT, state: 'expired', message: error.message });
        void this.#forget(this.#ports.sessions, signIn.accountScope);
      }
      throw error;
    }
  }

  /** One sign-in at a time: who wants another one meanwhile gets this one. */
  #begin(
    work: (service: KaraFunService, signal: AbortSignal) => Promise<NewSignIn | null>,
    failed: (error: unknown) => ProviderAccountStatus,
  ): Promise<void> {
    // The second caller's work isn't run: a `connect` during a `restore` waits for the restoring
    // and opens no window.
    if (this.#connecting) return this.#connecting.done;
    const service = this.#ports.service();
    if (!service || this.#signIn) return Promise.resolve();
    const end = new AbortController();
    const run = async () => {
      try {
        const found = await work(service, end.signal);
        // An ended attempt touches nothing more. `#endAll` has cleared `#connecting` already, and
        // a newer attempt may stand there by now.
        if (end.signal.aborted) return;
        // Cleared before the status goes out, so an attempt begun from within `changed` isn't
        // handed this finished one.
        this.#connecting = null;
        if (found) this.#install(found);
        else this.#publish(SIGNED_OUT);
      } catch (error) {
        if (end.signal.aborted) return;
        this.#connecting = null;
        // Refusals and vault errors are expected and only shown to the host; others are reported
        // as faults too.
        if (!(error instanceof Refusal || error instanceof VaultError)) this.#ports.reportFault(error);
        this.#publish(failed(error));
      }
    };
    // Puts the start off until this method has returned, so `#connecting` and the status
    // "connecting" are in place before `work` calls a port.
    const done = Promise.resolve().then(run);
    this.#connecting = { end, done };
    this.#publish({ ...SIGNED_OUT, state: 'connecting' });
    return done;
  }

  /**
   * The message belongs to the status, so it is split off and not kept in the sign-in.
   */
  #install({ message, ...signIn }: NewSignIn): void {
    this.#leave = new AbortController();
    this.#signIn = { ...signIn, ended: this.#leave.signal };
    const persistence = signIn.isRemembered ? 'os-protected' : 'memory-only';
    this.#publish({ state: 'connected', persistence, message, retrySavedSignIn: false });
  }

  /** False: the system has no place for it now. */
  async #save<Content extends SavedSession | SavedCredentials>(
    vault: Vault<Content>,
    content: Content,
  ): Promise<boolean> {
    // Errors don't leave this method, so a failed save can't undo a sign-in that KaraFun has
    // accepted.
    try {
      return await vault.save(content);
    } catch (error) {
      if (!(error instanceof VaultError)) this.#ports.reportFault(error);
      return false;
    }
  }

  /**
   * True once the vault has cleared without an error. As it catches what the vault throws, callers
   * may leave it unawaited.
   */
  async #forget(vault: Vault<SavedSession> | Vault<SavedCredentials>, scope: string | null): Promise<boolean> {
    try {
      await vault.clear(scope);
      return true;
    } catch (error) {
      if (!(error instanceof VaultError)) this.#ports.reportFault(error);
      return false;
    }
  }

  /** `reason`: the sentence for the host whose song falls silent. */
  #endAll(reason: Refusal): void {
    // The attempt is cancelled and the fields are cleared before `ended` aborts, because its
    // listeners run at once and should find no sign-in. With none installed, the last step reaches
    // no questions.
    this.#connecting?.end.abort();
    this.#connecting = null;
    this.#signIn = null;
    this.#leave.abort(reason);
  }

  #publish(status: ProviderAccountStatus): void {
    this.#status = status;
    this.#ports.changed();
  }
}

/**
 * The first matching case wins, so an unsaved login hides what became of the session.
 */
function remarkOn(kept: { readonly isRemembered: boolean; readonly isForgotten: boolean; readonly isSaved: boolean }) {
  if (!kept.isSaved) return 'Signed in. The selected credentials could not be remembered securely.';
  if (kept.isRemembered) return null;
  return kept.isForgotten
    ? 'Signed in for this launch. Secure storage is unavailable.'
    : 'Signed in for this launch. A previous saved sign-in could not be replaced.';
}

const hasExpired = (error: unknown): error is AccountError =>
  error instanceof AccountError && error.trouble === 'expired';

const sessionInfo = ({ clientId }: KaraFunSession): KaraFunQuestion => ({
  path: 'session/info',
  query: clientId === null ? {} : { client: clientId },
});

/**
 * Leaves out a null client; `restore` puts null back when the field is missing.
 */
const savedSession = ({ sessionKey, clientId }: KaraFunSession, accountScope: string): SavedSession => ({
  sessionKey,
  ...(clientId !== null && { clientId }),
  accountScope,
});
