import { localShowPresence as members } from '../../../bridges/local-show-presence.ts';
import type { Uses } from '../../services.ts';
import type { WindowChannels } from '../../window-channels.ts';

export function serveLocalShowPresence(
  channels: WindowChannels,
  { localShowPresence, documentation }: Uses<'documentation' | 'localShowPresence'>,
): void {
  channels.answer('host', members, {
    localShowPresence: { get: localShowPresence.consent, set: localShowPresence.setConsent },
    showAnalyticsDocumentation: () => documentation.open('internet-sessions/analytics'),
  });
}
