const RESERVED_CODES: ReadonlySet<string> = new Set([
  'api',
  'v1',
  'assets',
  'singer',
  'healthz',
  'admin',
  'host',
  'login',
  'logout',
  'account',
  'settings',
  'status',
  'help',
  'support',
  'robots',
  'favicon',
  'app',
  'mobile',
]);

const BAD_FORM = 'Use 3–48 lowercase letters, numbers or hyphens, with a letter or number at each end.';

/** The sentence that refuses a room code, or null for a good one. */
export function validateSessionSlug(code: unknown): string | null {
  if (typeof code !== 'string') return BAD_FORM;
  // "v1" is shorter than any code may be, and yet its user should read that it is reserved.
  if (RESERVED_CODES.has(code)) return 'That session name is reserved. Choose another name.';
  if (code.length < 3 || code.length > 48 || !/^[a-z0-9](?:[a-z0-9-]*[a-z0-9])?$/.test(code)) return BAD_FORM;
  return null;
}

/** True when a link is the join link that the relay at this origin gives to this room code. */
export function validSessionLink(link: unknown, code: unknown, relayOrigin: string): boolean {
  return typeof code === 'string' && validateSessionSlug(code) === null && link === `${relayOrigin}/${code}`;
}
