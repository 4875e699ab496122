/*
 * Passes what the singer display reports about applause and photos on to `audienceOutput`, and
 * returns the answers to a window's requests. The listeners are registered by the call itself,
 * before any applause can be triggered through the returned object.
 */
import { randomUUID } from 'node:crypto';
import type { audience } from '../../bridges/audience.ts';
import { displayBridge } from '../../bridges/display-bridge.ts';
import type { Answers } from '../../bridges/members.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { HOST } from '../show/apply-commands.ts';
import { refused } from '../show/failure-answer.ts';
import type { WindowChannels } from '../window-channels.ts';

export function audienceAnswers(
  channels: WindowChannels,
  running: Running,
  { audienceOutput }: Uses<'audienceOutput'>,
): Answers<typeof audience> {
  channels.hearSingerDisplay(displayBridge.applauseResult, audienceOutput.hearApplause);
  channels.hearSingerDisplay(displayBridge.photoResult, audienceOutput.hearPhoto);
  return {
    applause: {
      trigger: async () => {
        // Read anew at each trigger, so the request names the show, epoch and revision that hold
        // at that moment.
        const { showId, hostEpoch, revision: expectedRevision } = running.state;
        const outcome = await audienceOutput.requestApplause({
          actor: HOST,
          commandId: randomUUID(),
          showId,
          hostEpoch,
          expectedRevision,
          stillAuthorized: () => true,
        });
        // A failed outcome goes back as an answer with its message.
        return outcome.ok ? { ok: true } : refused(outcome.message);
      },
    },
  };
}
