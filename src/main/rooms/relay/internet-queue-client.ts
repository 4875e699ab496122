import type { InternetRoomStatus } from '../../../bridges/internet-room.ts';
import { reportFault } from '../../../platform/faults.ts';
import { isUuid } from '../../../remote/credentials.ts';
import { hasExactKeys, isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { validateSessionSlug } from '../../../shared/session-link.ts';
import { openRelayGuestRoom } from '../guests/guest-room.ts';
import type { RemoteAuthority } from '../guests/remote-authority.ts';
import { ConnectionFileError, installConnection, readChosenConnection } from './connection-file.ts';
import { RelayAccess } from './relay-access.ts';
import { RelayFailure, RelayRequests } from './relay-requests.ts';
import { RelaySession, ShowRecoveryError } from './relay-session.ts';
import { RelayedGuests } from './relayed-guests.ts';
import { ScreenSharing } from './screen-sharing.ts';
import { sentenceOfStart } from './start-failure.ts';

export interface InternetQueueOptions {
  readonly relayOrigin: string;
  /** Null: shared screens are shown at the relay only. */
  readonly screenViewerOrigin: string | null;
  readonly authority: RemoteAuthority;
  /** The path of the file that gives this computer access. */
  readonly connectionFile: string;
  /** The secret of this installation, which gives access without such a file. */
  readonly deviceProof: (() => Promise<string>) | null;
  suggestedSlug(): string;
  /** Phones at the same internet connection may be told of the room. */
  isDiscoverable(): boolean;
  publish(status: InternetRoomStatus): void;
  writeClipboard(text: string): Promise<void>;
  /** What the singers see, as a JPEG. */
  screenFrame(): Promise<Uint8Array | null>;
}

type State = InternetRoomStatus['state'];

const LOOK_EVERY_MS = 2_000;

const ONLINE = 'Session online. Share the singer link to invite your guests.';
const ONLINE_AGAIN = 'Session online. Singers can reconnect and check their saved requests.';
const RECONNECTING = 'Connection lost. Reconnecting… Your requests remain saved.';
const SCREEN_LOST = 'Internet screen stopped because its connection or capture was lost. Try sharing again.';
const UNCONFIRMED =
  'Singer access is blocked locally, but the server could not confirm the session ended. Try End Session again.';

/**
 * The host's side of the internet room. This computer listens nowhere: it asks the relay for the calls of the phones, and
 * brings it the answers.
 */
export class InternetQueueClient {
  readonly #options: InternetQueueOptions;
  readonly #relay: RelayRequests;
  readonly #access: RelayAccess;
  readonly #screen: ScreenSharing;
  #state: State = 'stopped';
  #message = 'Start a session to invite singers.';
  #slug: string | null = null;
  /** Those that were published last, as JSON. */
  #toldGuests = '';
  #session: RelaySession | null = null;
  /** The singer screen. Until the host shares it again, that is told, and not that the room is online. */
  #isScreenLost = false;
  #opening: Promise<void> | null = null;
  #serving: Promise<void> | null = null;
  #stopping: Promise<void> | null = null;
  #isInstalling = false;
  #isQuitting = false;

  constructor(options: InternetQueueOptions) {
    const { relayOrigin, screenViewerOrigin: viewerOrigin } = options;
    this.#options = options;
    this.#relay = new RelayRequests(relayOrigin, options.isDiscoverable);
    this.#access = new RelayAccess(this.#relay, options);
    this.#screen = new ScreenSharing({
      relayOrigin,
      viewerOrigin,
      roomOnline: () => (this.#state === 'online' ? (this.#session?.room ?? null) : null),
      frame: options.screenFrame,
      changed: () => this.#publish(),
      lost: () => {
        this.#isScreenLost = true;
        // Of a room that has failed, the host has to read that, and what helps.
        if (this.#state !== 'failed') this.#become(this.#state, SCREEN_LOST);
      },
    });
    options.authority.onFailure(() => {
      this.#session?.cutOff();
      this.#become('failed', 'The show needs recovery. Restart the app before opening another session.');
    });
  }

  status(): InternetRoomStatus {
    const isOnline = this.#state === 'online';
    return {
      available: !this.#isQuitting,
      state: this.#state,
      suggestedSlug: this.#options.suggestedSlug(),
      slug: this.#slug,
      joinUrl: (isOnline && this.#session?.room.opened?.publicUrl) || null,
      guests: isOnline ? this.#guests() : [],
      message: this.#message,
      canImportConnection: !this.#isQuitting && process.platform !== 'win32' && this.#state === 'stopped',
      screenActive: this.#screen.isActive,
      screenUrl: this.#screen.link,
    };
  }

  /** The singer screen has to be captured. */
  get screenSharing(): boolean {
    return this.#screen.isActive;
  }

  /** `input`: unparsed. Resolves when phones can join, or when the host has ended it meanwhile. */
  async start(input: unknown): Promise<void> {
    const isFree = !this.#isBusy && (this.#state === 'stopped' || this.#state === 'failed');
    if (!isFree || this.#isQuitting || this.#isInstalling || this.#session?.holdsAnything) {
      throw new Refusal('End the previous session before starting another.');
    }
    const code = isRecord(input) && hasExactKeys(input, ['slug']) ? input.slug : null;
    if (typeof code !== 'string' || validateSessionSlug(code) !== null) {
      throw new Refusal('Choose a valid session name.');
    }
    const session = new RelaySession(this.#relay, this.#access, code, {
      connected: () => {
        if (this.#state === 'reconnecting') this.#become('online', this.#isScreenLost ? SCREEN_LOST : ONLINE_AGAIN);
      },
      reconnecting: () => {
        if (this.#state === 'online') this.#become('reconnecting', RECONNECTING);
      },
      failed: (failure) => this.#fail(failure),
    });
    this.#session = session;
    this.#isScreenLost = false;
    this.#slug = code;
    this.#become('starting', 'Starting your internet session…');
    this.#opening = this.#open(session).finally(() => {
      this.#opening = null;
    });
    await this.#opening;
  }

  /**
   * Ends the session, also one that has failed and holds nothing any more. Whoever asks meanwhile waits for the same end.
   * Fails when something is left: then the host can try again.
   */
  stop(): Promise<void> {
    this.#stopping ??= this.#end().finally(() => {
      this.#stopping = null;
    });
    return this.#stopping;
  }

  /** There is something to end before the application may. */
  needsShutdownWait(): boolean {
    return this.#isBusy || (this.#session?.holdsAnything ?? false);
  }

  /** True: the session has ended in time. */
  async shutdown(longestMs = 5_000): Promise<boolean> {
    this.#isQuitting = true;
    const { promise: tooLate, resolve } = Promise.withResolvers<boolean>();
    const timer = setTimeout(resolve, longestMs, false);
    const ended = this.stop().then(
      () => true,
      () => false,
    );
    const isInOrder = await Promise.race([ended.finally(() => this.#relay.close()), tooLate]);
    clearTimeout(timer);
    return isInOrder;
  }

  async copyLink(): Promise<void> {
    const { joinUrl } = this.status();
    if (joinUrl === null) throw new Refusal('The singer link is unavailable.');
    await this.#options.writeClipboard(joinUrl);
  }

  /** `singerId`: unparsed. */
  revokeGuest(singerId: unknown): void {
    const guests = this.#state === 'online' ? this.#session?.guests : null;
    if (!guests || !isUuid(singerId)) throw new Refusal('Singer access is unavailable.');
    guests.revoke(singerId);
  }

  async startScreen(): Promise<void> {
    await this.#screen.start();
    if (this.#isScreenLost && this.#state === 'online') this.#become('online', ONLINE);
    this.#isScreenLost = false;
  }

  stopScreen(): Promise<void> {
    return this.#screen.stop();
  }

  async copyScreenLink(): Promise<void> {
    const { link } = this.#screen;
    if (link === null) throw new Refusal('The singer-screen link is unavailable.');
    await this.#options.writeClipboard(link);
  }

  /** Makes the file that the host has chosen the one that gives this computer access. */
  async importConnection(file: string): Promise<void> {
    if (!this.status().canImportConnection || this.#isInstalling || this.#isBusy) {
      throw new Refusal('End the internet session before choosing a connection file.');
    }
    this.#isInstalling = true;
    try {
      const connection = await readChosenConnection(file, this.#relay.origin);
      if (!this.status().canImportConnection) throw new Error('The application is quitting.');
      await installConnection(connection, this.#options.connectionFile);
      this.#become(this.#state, 'Connection file installed. Start a session to invite singers.');
    } catch (cause) {
      if (cause instanceof ConnectionFileError) throw cause;
      const sentence =
        'Could not install the connection file. Check that your app data folder is private and writable.';
      throw new Refusal(sentence, { cause });
    } finally {
      this.#isInstalling = false;
    }
  }

  get #isBusy(): boolean {
    return this.#opening !== null || this.#serving !== null || this.#stopping !== null;
  }

  async #open(session: RelaySession): Promise<void> {
    try {
      await session.open(
        () => new RelayedGuests(openRelayGuestRoom(this.#options.authority.getAuthority(), () => this.#publish())),
      );
    } catch (cause) {
      if (session.isOver) return;
      session.cutOff();
      const sentence = sentenceOfStart(cause, session.room.isUncertain, this.#access.isAutomatic);
      this.#become(cause instanceof ShowRecoveryError || session.holdsAnything ? 'failed' : 'stopped', sentence);
      throw new Refusal(sentence, { cause });
    }
    if (session.isOver) return;
    this.#become('online', ONLINE);
    const watch = setInterval(() => this.#lookAtGuests(), LOOK_EVERY_MS);
    this.#serving = session.serve().finally(() => {
      clearInterval(watch);
      this.#serving = null;
    });
  }

  #fail(failure: unknown): void {
    if (!(failure instanceof RelayFailure)) reportFault(failure);
    const hasEnded = failure instanceof RelayFailure && failure.code === 410;
    this.#become(
      'failed',
      hasEnded
        ? 'This session has ended. Choose End Session before starting again.'
        : 'The session needs to be ended before it can reconnect.',
    );
  }

  async #end(): Promise<void> {
    const session = this.#session;
    session?.cutOff();
    this.#become('stopping', 'Ending your internet session…');
    // The end of the room is its end too, and doesn't wait for it.
    this.#screen.stop().catch(() => {});
    await Promise.allSettled([this.#opening, this.#serving]);
    const areGuestsOut = session?.cutOff() ?? true;
    const failure = await session?.room.close().then(
      () => null,
      (error: unknown) => error,
    );
    if (failure || !areGuestsOut) {
      this.#become('failed', UNCONFIRMED);
      throw new Refusal('Session cleanup is incomplete.', { cause: failure });
    }
    this.#session = null;
    this.#become('stopped', 'Session ended. Internet singers no longer have access.');
  }

  #guests(): InternetRoomStatus['guests'] {
    try {
      return this.#session?.guests?.list() ?? [];
    } catch (error) {
      reportFault(error);
      return [];
    }
  }

  /** The host may have removed one of them from the show. */
  #lookAtGuests(): void {
    if (this.#state === 'online' && JSON.stringify(this.#guests()) !== this.#toldGuests) this.#publish();
  }

  #become(state: State, message: string): void {
    this.#state = state;
    this.#message = message;
    this.#publish();
  }

  /** What its listeners make of it doesn't touch the room. */
  #publish(): void {
    try {
      const status = this.status();
      this.#toldGuests = JSON.stringify(status.guests);
      this.#options.publish(status);
    } catch (error) {
      reportFault(error);
    }
  }
}
