/*
 * Lets the window see the coming songs and ask for one of them. A request ends in an answer rather
 * than an exception: a refusal, a failure in words, or success with an optional notice.
 */
import type { Answers } from '../../bridges/members.ts';
import type { preparation as channel } from '../../bridges/preparation.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { failureAnswer, refused } from '../show/failure-answer.ts';

export function preparationAnswers(running: Running, { preparation }: Uses<'preparation'>): Answers<typeof channel> {
  return {
    getComingSongs: () => preparation.coming,
    prepareSong: (versionId) => {
      // The id comes from the window and may be anything, so its type is checked before the
      // lookup.
      const version = typeof versionId === 'string' ? byId.find(running.state.versions, versionId) : undefined;
      if (!version) return refused('Choose a recording.');
      try {
        // Null means there is nothing to tell; a text still counts as success.
        const notice = preparation.prepare(version);
        return notice === null ? { ok: true } : { ok: true, notice };
      } catch (error) {
        return failureAnswer(error, 'The song could not be prepared.', running.reportFault);
      }
    },
  };
}
