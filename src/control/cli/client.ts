import { isRecord } from '../../shared/record.ts';
import { type ControlDiscoveryRecord, processIsRunning, readControlDiscovery } from '../discovery.ts';
import { parseControlHomeAssistantStatus } from '../home-assistant.ts';
import { parseControlLibraryQuery } from '../library.ts';
import { CONTROL_PLAYBACK_OPERATIONS, parseControlOperation } from '../operations.ts';
import {
  CONTROL_API_VERSION,
  CONTROL_LIMITS,
  ControlError,
  type ControlErrorCode,
  type ControlInstance,
  type ControlReply,
  INSTANCE_HEADERS,
} from '../protocol.ts';
import type { ControlQueueEnvelope } from '../queue.ts';
import type { ControlRoomAction } from '../room.ts';
import type { ControlSettingsAction } from '../settings.ts';
import { exchange } from './exchange.ts';

export type HostReply = Extract<ControlReply, { readonly ok: true }>;

export interface ClientOptions {
  readonly profileFolder: string;
  /** Where the host must be. Null: wherever it is. */
  readonly endpoint: string | null;
  readonly trace: (message: string) => void;
  /** For each request. */
  readonly timeoutMs?: number;
}

type Capabilities = Readonly<Record<string, unknown>>;

/** Asks the running host of a profile. Each operation looks anew for it, and what it doesn't offer isn't sent. */
export class ControlClient {
  readonly #options: ClientOptions;

  constructor(options: ClientOptions) {
    this.#options = options;
  }

  async capabilities(): Promise<HostReply> {
    return this.#capabilitiesOf(await this.#discover());
  }

  read(resource: 'state' | 'shortcuts'): Promise<HostReply> {
    return this.#ask(`/v1/${resource}`, () => true, '');
  }

  settings(withPrivatePaths: boolean): Promise<HostReply> {
    return this.#ask(`/v1/settings${withPrivatePaths ? '?includePrivatePaths=true' : ''}`, () => true, '');
  }

  queue(): Promise<HostReply> {
    return this.#ask('/v1/queue', lists('reads', 'queue'), 'This host does not publish a queue view.');
  }

  open(action: 'settings' | 'keybindings'): Promise<HostReply> {
    return this.#ask(
      '/v1/actions',
      ({ actions }) => isRecord(actions) && actions[action] === true,
      'This host does not provide that desktop navigation action.',
      { action },
    );
  }

  async changeQueue(envelope: ControlQueueEnvelope): Promise<HostReply> {
    const reply = await this.#ask(
      '/v1/queue/commands',
      lists('queueCommands', envelope.command.type),
      'Enable queue changes in Local API and CLI preferences.',
      envelope,
    );
    if (isQueueOutcome(reply.result)) return reply;
    throw invalid('The host returned an invalid queue outcome.');
  }

  async library(text: string, cursor: string | undefined, limit: string | undefined): Promise<HostReply> {
    const query = new URLSearchParams({
      q: text,
      ...(cursor !== undefined && { cursor }),
      ...(limit !== undefined && { limit }),
    });
    parseControlLibraryQuery(query);
    return this.#ask(`/v1/library?${query}`, lists('reads', 'library'), 'This host does not publish a library view.');
  }

  settingsDefinitions(key?: string): Promise<HostReply> {
    return this.#ask(
      `/v1/settings/definitions${key === undefined ? '' : `?${new URLSearchParams({ key })}`}`,
      lists('reads', 'settings-definitions'),
      'This desktop does not publish setting definitions. Update Melvane and try again.',
    );
  }

  changeSettings(change: ControlSettingsAction): Promise<HostReply> {
    return this.#ask(
      '/v1/settings',
      lists('settingsActions', change.action),
      'This desktop does not support editing preferences from the CLI. Update Melvane and try again.',
      change,
    );
  }

  async operate(command: object): Promise<HostReply> {
    const parsed = parseControlOperation(command);
    const steersPlayback = CONTROL_PLAYBACK_OPERATIONS.some((operation) => operation === parsed.operation);
    return this.#ask(
      '/v1/operations',
      lists('operations', parsed.operation),
      steersPlayback
        ? 'Enable playback control in Local API and CLI preferences, or update Melvane.'
        : 'This desktop does not provide that operation. Update Melvane and try again.',
      parsed,
    );
  }

  room(): Promise<HostReply> {
    return this.#ask('/v1/room', lists('reads', 'room'), 'This host does not publish room status.');
  }

  changeRoom(change: ControlRoomAction): Promise<HostReply> {
    return this.#ask(
      '/v1/room',
      lists('roomActions', change.action),
      'This host does not support that room action.',
      change,
    );
  }

  async homeAssistant(withToken: boolean): Promise<HostReply> {
    const reply = await this.#ask(
      `/v1/home-assistant${withToken ? '?includeToken=true' : ''}`,
      lists('reads', 'home-assistant'),
      'This host does not publish Home Assistant bridge settings.',
    );
    return { ...reply, result: parseControlHomeAssistantStatus(reply.result, withToken) };
  }

  async #ask(
    path: string,
    isOffered: (capabilities: Capabilities) => boolean,
    refusal: string,
    payload?: object,
  ): Promise<HostReply> {
    const host = await this.#discover();
    const { result } = await this.#capabilitiesOf(host);
    if (isRecord(result) && isOffered(result)) return this.#send(host, path, payload);
    throw new ControlError('unsupported', refusal);
  }

  async #discover(): Promise<ControlDiscoveryRecord> {
    const { profileFolder, endpoint } = this.#options;
    const host = await readControlDiscovery(profileFolder);
    if (!processIsRunning(host.pid)) {
      throw new ControlError('not-running', 'The discovered host process is no longer running.');
    }
    if (endpoint === null || endpoint === `http://127.0.0.1:${host.port}`) return host;
    throw new ControlError(
      'unsafe-discovery',
      'The endpoint does not match this profile. Choose the correct profile or remove the endpoint override.',
    );
  }

  async #capabilitiesOf(host: ControlDiscoveryRecord): Promise<HostReply> {
    const reply = await this.#send(host, '/v1/capabilities');
    const { apiVersion, actions, reads } = isRecord(reply.result) ? reply.result : {};
    const isKnown =
      apiVersion === CONTROL_API_VERSION &&
      isRecord(actions) &&
      typeof actions.settings === 'boolean' &&
      typeof actions.keybindings === 'boolean' &&
      Array.isArray(reads) &&
      ['capabilities', 'state', 'settings', 'shortcuts'].every((resource) => reads.includes(resource));
    if (isKnown) return reply;
    throw invalid('The running host uses an unsupported control API contract.');
  }

  async #send(host: ControlDiscoveryRecord, path: string, payload?: object): Promise<HostReply> {
    const [resource = path] = path.split('?');
    const method = payload ? 'POST' : 'GET';
    const { trace, timeoutMs = CONTROL_LIMITS.deadlineMs } = this.#options;
    const begin = performance.now();
    trace(`${method} ${resource}`);
    const { status, headers, body } = await exchange({
      port: host.port,
      method,
      path,
      token: host.token,
      payload: payload ? JSON.stringify(payload) : null,
      mostBytes: resource.startsWith('/v1/settings')
        ? CONTROL_LIMITS.settingsResponseBytes
        : CONTROL_LIMITS.responseBytes,
      timeoutMs,
      hearStatus: (code) => {
        trace(`${method} ${resource} -> ${code} (${Math.round(performance.now() - begin)} ms)`);
      },
    });
    const isTheHost =
      headers[INSTANCE_HEADERS.instance] === host.instanceId &&
      headers[INSTANCE_HEADERS.profile] === host.profileId &&
      headers[INSTANCE_HEADERS.pid] === String(host.pid);
    if (status !== 200) throw failureOf(status, body, isTheHost);
    if (isTheHost && isReplyOf(host, body)) return body;
    throw invalid('The control response does not belong to the discovered running profile.');
  }
}

function lists(name: string, word: string): (capabilities: Capabilities) => boolean {
  return ({ [name]: offered }) => Array.isArray(offered) && offered.includes(word);
}

function isReplyOf({ pid, instanceId, profileId }: ControlInstance, body: unknown): body is HostReply {
  if (!isRecord(body) || body.ok !== true || !isRecord(body.instance) || !Object.hasOwn(body, 'result')) return false;
  const { instance } = body;
  return instance.pid === pid && instance.instanceId === instanceId && instance.profileId === profileId;
}

function isQueueOutcome(result: unknown): boolean {
  if (!isRecord(result) || !Number.isSafeInteger(result.revision) || Number(result.revision) < 0) return false;
  const { ok, code, message } = result;
  return ok === true || (ok === false && typeof code === 'string' && typeof message === 'string');
}

/** What a host may report, with the sentence for it when nothing proves that the sentence in the reply is the host's. */
const REPORTED: Readonly<Partial<Record<ControlErrorCode, string>>> = {
  unauthorized: 'The running host rejected local control authorization.',
  'request-denied': 'The running host rejected this control client.',
  'invalid-request': 'The control request was rejected.',
  'not-found': 'The control API resource is unavailable.',
  unsupported: 'This host does not support the requested control action.',
  busy: 'The local control API is busy.',
  'timed-out': 'The local control API did not respond in time.',
  'adapter-failed': 'The host could not complete the control operation.',
  'body-too-large': 'The control request exceeds the host limit.',
  'response-too-large': 'The host snapshot exceeds the control API response limit.',
  'stale-cursor': 'The library changed. Repeat the search without its previous cursor.',
  'unsafe-discovery': 'The private profile resource could not be verified.',
};

const BY_STATUS: Readonly<Record<number, ControlErrorCode>> = {
  401: 'unauthorized',
  403: 'request-denied',
  429: 'busy',
  501: 'unsupported',
  504: 'timed-out',
};

function failureOf(status: number, body: unknown, isTheHost: boolean): ControlError {
  const { code: reported, message } = isRecord(body) && isRecord(body.error) ? body.error : {};
  const isKnown = (code: unknown): code is ControlErrorCode =>
    typeof code === 'string' && Object.hasOwn(REPORTED, code);
  const code = isKnown(reported) ? reported : (BY_STATUS[status] ?? 'unavailable');
  const isReadable = isTheHost && typeof message === 'string' && message.length <= 500;
  return new ControlError(code, isReadable ? message : (REPORTED[code] ?? 'The local control API is unavailable.'));
}

function invalid(sentence: string): ControlError {
  return new ControlError('invalid-response', sentence);
}
