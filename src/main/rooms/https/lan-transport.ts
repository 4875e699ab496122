import { answerGuestCall, type GuestCall } from '../guests/answer-guest-call.ts';
import type { GuestAuthority } from '../guests/guest-authority.ts';
import { type PrivateHttps, type PrivateHttpsOptions, startPrivateHttps } from './private-https.ts';

export interface LanTransportOptions extends Omit<PrivateHttpsOptions, 'limits' | 'page'> {
  /** Where the pages for other devices are built. */
  readonly pagesFolder: string;
  readonly authority: GuestAuthority;
}

/** Guests' phones find their page at "/singer" of the origin, and the room behind it. */
export function startLanTransport({ pagesFolder, authority, ...options }: LanTransportOptions): Promise<PrivateHttps> {
  return startPrivateHttps<GuestCall>(
    {
      ...options,
      limits: { requestsPerMinute: 120, connections: 1024, timeoutMs: 10_000 },
      page: singerPage(pagesFolder),
    },
    { api: new URL('./guest-api.ts', import.meta.url), answer: (call) => answerGuestCall(authority, call) },
  );
}

export const singerPage = (folder: string) => ({ folder, entry: 'remote/singer/index.html', path: '/singer' });
