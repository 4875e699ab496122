/*
 * Joins the bridge's show-presence members to the services: consent is read and set by the
 * presence service, which itself checks what the host's page sends, and the documentation member
 * opens the analytics page.
 */
import type { localShowPresence as members } from '../../../bridges/local-show-presence.ts';
import type { Answers } from '../../../bridges/members.ts';
import type { Uses } from '../../services.ts';

export function localShowPresenceAnswers({
  localShowPresence,
  documentation,
}: Uses<'documentation' | 'localShowPresence'>): Answers<typeof members> {
  return {
    localShowPresence: { get: localShowPresence.consent, set: localShowPresence.setConsent },
    showAnalyticsDocumentation: () => documentation.open('internet-sessions/analytics'),
  };
}
