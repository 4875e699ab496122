import { isRecord } from '../../../../src/shared/record.ts';
import { postJson } from '../ask-own-origin.ts';
import { withRequestTimeout } from '../request-timeout.ts';

const LONGEST_MS = 12_000;

/** The host's computer refused, and said why. */
export class ControllerRequestError extends Error {
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

/** Asks the computer that served the page. `token`: empty before the host has signed in. */
export function controllerRequest(
  operation: 'session' | 'status' | 'command' | 'logout',
  body: object,
  token: string,
): Promise<unknown> {
  return withRequestTimeout(async (signal) => {
    const reply = await postJson(`/api/host/${operation}`, {
      body: JSON.stringify(body),
      token: token || null,
      headers: {},
      signal,
    });
    const answer: unknown = await reply.json();
    if (reply.ok) return answer;
    const reason = isRecord(answer) && typeof answer.error === 'string' ? answer.error : 'Controller unavailable.';
    throw new ControllerRequestError(reply.status, reason);
  }, LONGEST_MS);
}
