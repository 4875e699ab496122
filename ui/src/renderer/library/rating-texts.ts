import type { RatingTrouble } from '../../../../src/bridges/song-ratings.ts';

/** Why nobody can say how a song is rated. */
export const RATING_TROUBLES: Readonly<Record<RatingTrouble, string>> = {
  'configuration-error':
    'This host rating profile cannot be read or is invalid. Choose the dedicated voter configuration supplied for this host. On Linux, it must belong to your user and have mode 600.',
  'configuration-required':
    'Choose a dedicated host voter profile to submit Your host rating. Public aggregate ratings remain read-only.',
  unauthorized: 'The rating service rejected this profile. Replace its dedicated host voter credentials.',
  forbidden: 'This profile is not permitted to vote. A catalog-reader profile cannot be used as a host rating profile.',
  unavailable: 'The rating service could not be reached. Your local songs and queue are still available.',
  'timed-out': 'The rating service did not respond in time. Try checking again.',
  'rate-limited': 'The rating service is busy. Wait before checking again.',
  'invalid-response': 'The rating service returned an unsupported response. The profile was not confirmed.',
};
