import { ControlError, type ControlErrorCode } from '../protocol.ts';

interface Consequence {
  /** What the tool ends with. Scripts branch on it. */
  readonly status: number;
  readonly hint?: string;
}

const RETRY = 75;

const OPEN_MELVANE = 'Open Melvane, enable Local API in Preferences, and run melvane-cli status.';
const CHOOSE_PROFILE = 'Choose the matching desktop profile and check its owner-only discovery file.';
const CHECK_STATE = 'Check the current desktop state before retrying any change.';

const CONSEQUENCES: Readonly<Partial<Record<ControlErrorCode, Consequence>>> = {
  'invalid-request': { status: 2 },
  'body-too-large': { status: 2 },
  'invalid-response': { status: 65, hint: 'Check that the CLI and desktop versions are compatible.' },
  'response-too-large': { status: 65 },
  'not-running': { status: 69, hint: OPEN_MELVANE },
  disabled: { status: 69, hint: OPEN_MELVANE },
  unavailable: { status: 69, hint: OPEN_MELVANE },
  'not-found': { status: 69 },
  unsupported: { status: 69 },
  busy: { status: RETRY, hint: CHECK_STATE },
  'timed-out': { status: RETRY, hint: CHECK_STATE },
  'stale-cursor': { status: RETRY },
  unauthorized: { status: 77, hint: CHOOSE_PROFILE },
  'request-denied': { status: 77 },
  'unsafe-discovery': { status: 77, hint: CHOOSE_PROFILE },
};

export function consequenceOf({ code }: ControlError): Consequence {
  return CONSEQUENCES[code] ?? { status: 1 };
}

/** The host says the same of an ID that nothing bears, such as a name typed in its place. */
const HINTS_OF_REFUSALS: Readonly<Record<string, string>> = {
  INVALID_STATE: 'Run melvane-cli queue list to see the requests and their IDs.',
  NOT_AVAILABLE: 'Run melvane-cli library search to find songs and their IDs.',
};

export function hintOfRefusal(code: unknown): string | undefined {
  return HINTS_OF_REFUSALS[String(code)];
}

/** The host answered, and refused. Some refusals only say that the show has moved on meanwhile. */
export function statusOfRefusal(code: unknown): number {
  return code === 'REVISION_CONFLICT' || code === 'STALE_SHOW' || code === 'STALE_EPOCH' ? RETRY : 1;
}

export function unexpectedData(): ControlError {
  return new ControlError('invalid-response', 'The desktop returned unexpected data. Update both the app and the CLI.');
}
