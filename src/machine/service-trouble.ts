import type { ServiceTrouble } from '../shared/service-trouble.ts';
import { ServiceError, type ServiceFailure } from './ask-service.ts';

const TROUBLES: Readonly<Record<Exclude<ServiceFailure, 'status'>, ServiceTrouble>> = {
  cancelled: 'unavailable',
  'too-long': 'timed-out',
  unreachable: 'unavailable',
  redirect: 'unavailable',
  type: 'invalid-response',
  length: 'invalid-response',
  text: 'invalid-response',
};

/** Of any status that isn't the one that was asked for. */
function troubleOfStatus(status: number): ServiceTrouble {
  if (status === 401 || status === 403) return 'unauthorized';
  return status === 429 ? 'rate-limited' : 'unavailable';
}

/** What is no failure of the service on its way was wrong in its reply. */
export function troubleOf(error: unknown): ServiceTrouble {
  if (!(error instanceof ServiceError)) return 'invalid-response';
  return error.reason === 'status' ? troubleOfStatus(Number(error.cause)) : TROUBLES[error.reason];
}
