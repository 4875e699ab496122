/*
 * Starts and stops the HTTPS listener with the host's page, and holds what it needs: the saved
 * sign-in, the two chosen TLS files and the sessions. `open` loads the sign-in; `start` wants
 * that, both files and a valid place, then keeps a `Run` whose listener is opened by `#listen`.
 * Calls that reach the listener go to `ControllerSessions`, which is active only between a
 * finished start and the next stop. `#run` is the shared state: as long as it is set, no other
 * start and no change of files is accepted.
 */
import { join } from 'node:path';
import type { HostControllerStart, RemoteControllerStatus } from '../../../bridges/remote-host-controller.ts';
import { isHostname } from '../../../bridges/validate-open-lan.ts';
import { errorCode } from '../../../shared/failure.ts';
import { isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import { type PrivateHttps, startPrivateHttps } from '../https/private-https.ts';
import { verifyHost, verifyTrust } from '../https-proofs.ts';
import { interfaceReader } from '../lan/offered-interfaces.ts';
import { chooseTlsFile, type TlsFile, type TlsPaths, withTlsFiles } from '../tls-files.ts';
import { canBeControlled, createControlledShow } from './controlled-show.ts';
import type { ControllerCall } from './controller-requests.ts';
import { ControllerSessions } from './controller-sessions.ts';
import { RemoteHostCredentials } from './remote-host-credentials.ts';

/** In the profile. */
const VERIFIER_FILE = 'remote-host-verifier.json';

/**
 * The keys are also the accepted kinds of file, the values what the chooser is given as its title.
 */
const CHOICES = {
  certificate: 'Choose Controller TLS Certificate',
  privateKey: 'Choose Controller TLS Private Key',
} as const;

type FileKind = keyof typeof CHOICES;

/** From the start to the end of one listener. */
interface Run {
  /**
   * Aborted by `stop`, and heeded by `#listen` and `start` between their steps.
   */
  readonly ending: AbortController;
  readonly opening: Promise<PrivateHttps>;
  /** Null: it isn't ready yet, or ends. */
  url: string | null;
}

/** The page on which the host controls the show from a browser in the local network. */
export class RemoteHostController {
  readonly #running: Running;
  readonly #services: Uses<'underWay'>;
  readonly #credentials: RemoteHostCredentials;
  readonly #sessions: ControllerSessions;
  readonly #readInterfaces = interfaceReader();
  readonly #files: { [Kind in FileKind]: TlsFile | null } = { certificate: null, privateKey: null };
  /** Null: it is stopped. */
  #run: Run | null = null;

  constructor(
    running: Running,
    services: Uses<'executeHostCommand' | 'preparation' | 'transportActions' | 'underWay'>,
  ) {
    this.#running = running;
    this.#services = services;
    this.#credentials = new RemoteHostCredentials(join(running.profileFolder, VERIFIER_FILE));
    this.#sessions = new ControllerSessions(createControlledShow(running, services), (username, password) =>
      this.#credentials.authenticate(username, password),
    );
  }

  /** Reads the sign-in that was saved. */
  open(): Promise<void> {
    return this.#credentials.load();
  }

  status(): RemoteControllerStatus {
    const { certificate, privateKey } = this.#files;
    return {
      username: this.#credentials.username,
      url: this.#run?.url ?? null,
      interfaces: this.#interfaces(),
      certificate: certificate?.label ?? '',
      privateKey: privateKey?.label ?? '',
    };
  }

  /** Whoever has signed in before has to do so again. */
  async setCredentials(input: unknown): Promise<RemoteControllerStatus> {
    // Input that is no record leaves both undefined, which `save` refuses like other unfit values.
    const { username, password } = isRecord(input) ? input : {};
    await this.#credentials.save(username, password);
    // Behind the save: when that fails, the old sign-in still holds and nobody is sent away.
    this.#sessions.endAll();
    return this.status();
  }

  async chooseFile(kind: unknown): Promise<RemoteControllerStatus> {
    if (this.#run || (kind !== 'certificate' && kind !== 'privateKey')) {
      throw new Refusal('Stop the controller before changing its TLS files.');
    }
    const file = await chooseTlsFile(this.#running, CHOICES[kind], []);
    // Looked at again, since a start may have come while the chooser was open; the choice is then
    // dropped. Without a choice the earlier file stays.
    if (file && !this.#run) this.#files[kind] = file;
    return this.status();
  }

  async start(input: unknown): Promise<RemoteControllerStatus> {
    if (!canBeControlled(this.#running, this.#services)) throw new Refusal('Remote host control is unavailable.');
    if (this.#run) throw new Refusal('The controller is already starting or running.');
    if (this.#credentials.username === '') throw new Refusal('Save a controller username and password first.');
    const place = readPlace(input, this.#interfaces());
    const { certificate, privateKey } = this.#files;
    if (!place || !certificate || !privateKey) {
      throw new Refusal('Choose a private interface, HTTPS hostname, port, certificate and private key.');
    }
    const ending = new AbortController();
    const files = { certificate: certificate.path, privateKey: privateKey.path };
    const run: Run = { ending, opening: this.#listen(place, files, ending.signal), url: null };
    // There is no await between the check of `#run` and this line, so two starts can't both pass.
    // It also lets `stop` find a listener that is still opening.
    this.#run = run;
    try {
      const { origin } = await run.opening;
      // A stop may have come while the listener opened. Going on would activate the sessions that
      // it has just switched off.
      ending.signal.throwIfAborted();
      this.#sessions.setActive(true);
      run.url = `${origin}/host/`;
      return this.status();
    } catch (error) {
      // `#run` is left alone here: the stop that aborted it clears it once the listener is closed.
      // For other errors it is cleared below, so that a new start is possible.
      if (ending.signal.aborted) throw new Refusal('Controller startup was cancelled.');
      this.#run = null;
      throw this.#sentenceFor(error);
    }
  }

  /** Nobody gets an answer from here on. Where the port can't be freed, try it again. */
  async stop(): Promise<RemoteControllerStatus> {
    const run = this.#run;
    // First of all, and before anything is awaited: requests that still arrive while the listener
    // closes get 503.
    this.#sessions.setActive(false);
    if (run) {
      run.url = null;
      run.ending.abort();
      // A start that failed or was aborted leaves nothing to close, so its error is dropped here;
      // `start` reports it.
      const listener = await run.opening.catch(() => null);
      await listener?.close();
      // Not reached when closing fails, so `#run` stays and another stop can try again. The
      // comparison is for two stops at once: the later one must not clear a run that was started
      // in between.
      if (this.#run === run) this.#run = null;
    }
    return this.status();
  }

  async openPage(): Promise<void> {
    const url = this.#run?.url;
    // Also refused while the controller starts or ends, as `url` is set only once the sessions are
    // active.
    if (!url) throw new Refusal('Start the host controller first.');
    await this.#running.desktop.programs.openAddress(url);
  }

  async shutdown(): Promise<void> {
    await this.stop();
  }

  #interfaces(): readonly string[] {
    // Interfaces can share an address, so each is listed once, in a steady order.
    return [...new Set(this.#readInterfaces().map(({ address }) => address))].sort();
  }

  /** Proves first that browsers will find the page, and behind it that they will trust it. */
  async #listen(
    { address, hostname, port }: HostControllerStart,
    files: TlsPaths,
    signal: AbortSignal,
  ): Promise<PrivateHttps> {
    // Declared outside the `try`, so that a listener whose proof of trust fails is closed before
    // the error goes on.
    let listener: PrivateHttps | null = null;
    try {
      await verifyHost(hostname, address, signal);
      listener = await withTlsFiles(files, async (tls) => {
        // Time has passed since `start` checked: the run may have been stopped, and the chosen
        // interface may have gone.
        signal.throwIfAborted();
        if (!this.#interfaces().includes(address)) throw new Refusal('The selected interface is no longer available.');
        const folder = join(this.#running.application.facts.applicationFolder, 'build/remote-pages');
        return startPrivateHttps<ControllerCall>(
          {
            address,
            hostname,
            port,
            ...tls,
            limits: { requestsPerMinute: 120, connections: 64, timeoutMs: 10_000 },
            page: { folder, entry: 'remote/controller/index.html', path: '/host' },
            onError: (cause) => {
              this.#running.reportFault(cause);
              // A listener that fails later ends its run the usual way. When the signal is
              // aborted, a stop is already under way.
              if (!signal.aborted) this.stop().catch(this.#running.reportFault);
            },
          },
          {
            api: new URL('./controller-requests.ts', import.meta.url),
            answer: (call) => this.#sessions.answer(call),
          },
        );
      });
      // Comes when the listener is up, but before `start` activates the sessions: until then a
      // sign-in gets 503.
      await verifyTrust({ hostname, address, port }, 'host', signal);
      return listener;
    } catch (error) {
      await listener?.close();
      throw error;
    }
  }

  /** Whatever the files and the network can do is no fault, but the system's own words help nobody. */
  #sentenceFor(error: unknown): Refusal {
    if (error instanceof Refusal) return error;
    // Only an error without a code is reported as a fault. A taken port has the code EADDRINUSE
    // and just gets its own sentence.
    if (errorCode(error) === '') this.#running.reportFault(error);
    return new Refusal(
      errorCode(error) === 'EADDRINUSE'
        ? 'Another program uses this port. Choose a different one.'
        : 'The controller could not start. Check the TLS files, hostname, port and selected interface.',
    );
  }
}

function readPlace(input: unknown, interfaces: readonly string[]): HostControllerStart | null {
  if (!isRecord(input)) return null;
  const { address, hostname, port } = input;
  if (typeof address !== 'string' || !interfaces.includes(address)) return null;
  if (typeof hostname !== 'string' || !isHostname(hostname)) return null;
  // A port must be a whole number from 1 to 65535: 8443 passes, while 0, 65536 and the string
  // `8443` give null.
  return typeof port === 'number' && Number.isInteger(port) && port >= 1 && port <= 65_535
    ? { address, hostname, port }
    : null;
}
