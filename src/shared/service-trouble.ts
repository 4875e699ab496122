/** What the host is told of a service that gave no answer to use. */
export type ServiceTrouble = 'unauthorized' | 'rate-limited' | 'unavailable' | 'timed-out' | 'invalid-response';
