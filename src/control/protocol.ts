import { Refusal } from '../shared/refusal.ts';

/** What the running host and its clients on this computer agree on. Clients refuse a host with another version. */
export const CONTROL_API_VERSION = 1;

export const CONTROL_LIMITS = {
  requestBytes: 2048,
  responseBytes: 2 * 1024 * 1024,
  settingsRequestBytes: 8 * 1024 * 1024,
  settingsResponseBytes: 8 * 1024 * 1024,
  /** Requests that may be at work at the same time. */
  concurrent: 4,
  /** For a request from end to end. */
  deadlineMs: 5000,
} as const;

export type ControlLimits = { readonly [Name in keyof typeof CONTROL_LIMITS]: number };

/** With the HTTP status of each. */
export const CONTROL_ERRORS = {
  unauthorized: 401,
  'request-denied': 403,
  'invalid-request': 400,
  'stale-cursor': 409,
  'not-found': 404,
  'method-not-allowed': 405,
  'body-too-large': 413,
  busy: 429,
  'timed-out': 504,
  unsupported: 501,
  'adapter-failed': 500,
  'response-too-large': 503,
  unavailable: 503,
  'unsafe-discovery': 503,
  'not-running': 503,
  'already-running': 503,
  disabled: 503,
  'invalid-response': 503,
} as const;

export type ControlErrorCode = keyof typeof CONTROL_ERRORS;

/** A refusal with a word that scripts can branch on. */
export class ControlError extends Refusal {
  readonly code: ControlErrorCode;

  constructor(code: ControlErrorCode, message: string, options?: ErrorOptions) {
    super(message, options);
    this.code = code;
  }
}

/** One run of the interface: a client sees by it that the host it found is the one that answers. */
export interface ControlInstance {
  readonly pid: number;
  /** New at each start of the interface. */
  readonly instanceId: string;
  /** Of the profile folder. */
  readonly profileId: string;
}

/** On every reply to a client that has shown the token. */
export const INSTANCE_HEADERS = {
  instance: 'x-qmr-control-instance',
  profile: 'x-qmr-control-profile',
  pid: 'x-qmr-control-pid',
} as const;

export type ControlReply =
  | { readonly ok: true; readonly instance: ControlInstance; readonly result: unknown }
  | { readonly ok: false; readonly error: { readonly code: ControlErrorCode; readonly message: string } };

export interface ControlCapabilities {
  readonly apiVersion: number;
  readonly applicationVersion: string;
  readonly reads: readonly string[];
  readonly actions: { readonly settings: boolean; readonly keybindings: boolean };
  readonly settingsActions: readonly string[];
  readonly roomActions: readonly string[];
  /** Without those that the host doesn't allow now. */
  readonly operations: readonly string[];
  /** Empty while the host doesn't allow them. */
  readonly queueCommands: readonly string[];
  readonly limits: ControlLimits;
  readonly completeApplicationControl: false;
}

/** An id that a client names. */
export function isControlId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9_.:-]{1,128}$/.test(value);
}

/** A version-4 UUID in lower case, so that the same one is never written in two ways. */
export function isControlUuid(value: unknown): value is string {
  return typeof value === 'string' && /^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/.test(value);
}
