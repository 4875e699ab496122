import { isSecret } from '../remote/credentials.ts';
import { hasExactKeys, isRecord } from '../shared/record.ts';
import { CONTROL_LIMITS, ControlError, type ControlInstance, isControlUuid } from './protocol.ts';

/** How to reach the host's Home Assistant companion, which registers itself in the profile folder. */
export type ControlHomeAssistantStatus =
  | { readonly configured: false }
  | {
      readonly configured: true;
      readonly deviceId: string;
      readonly endpoint: string;
      /** Only for a client that asked for it. */
      readonly token?: string;
    };

/** `withToken`: it was asked for, and has to be there; otherwise it must not be. */
export function parseControlHomeAssistantStatus(value: unknown, withToken: boolean): ControlHomeAssistantStatus {
  if (isRecord(value)) {
    const { configured, deviceId, endpoint, token } = value;
    if (configured === false && hasExactKeys(value, ['configured'])) return { configured };
    const keys = ['configured', 'deviceId', 'endpoint', ...(withToken ? ['token'] : [])];
    if (configured === true && hasExactKeys(value, keys) && isControlUuid(deviceId) && isEndpoint(endpoint)) {
      if (!withToken) return { configured, deviceId, endpoint };
      if (isSecret(token)) return { configured, deviceId, endpoint, token };
    }
  }
  throw new ControlError('invalid-response', 'The host returned invalid Home Assistant bridge settings.');
}

/** The one reply in which a secret stands in clear. */
export function controlHomeAssistantTokenJson(
  { pid, instanceId, profileId }: ControlInstance,
  result: unknown,
  mostBytes: number = CONTROL_LIMITS.responseBytes,
): string {
  const status = parseControlHomeAssistantStatus(result, true);
  const text = JSON.stringify({ ok: true, instance: { pid, instanceId, profileId }, result: status });
  if (new TextEncoder().encode(text).length <= mostBytes) return text;
  throw new ControlError('response-too-large', 'The authorized snapshot exceeds the control API limit.');
}

const ORIGIN = /^https?:\/\/[^/?#@]+\/?$/;
const THIS_COMPUTER = /^http:\/\/127\.0\.0\.1(:\d{1,5})?\/?$/;

/** An origin, encrypted unless it is on this computer. */
export function isEndpoint(value: unknown): value is string {
  if (typeof value !== 'string' || value.length > 256 || /[^!-~\u0080-\uffff]|[\\%]/.test(value)) return false;
  if (!ORIGIN.test(value) || (value.startsWith('http:') && !THIS_COMPUTER.test(value))) return false;
  return URL.canParse(value) && new URL(value).port !== '0';
}
