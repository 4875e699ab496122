/*
 * Connects the bumper music service to the two sides that talk to it. Messages from the singer
 * display are passed on to the service, its events after a check of their shape. The host window's
 * requests are carried out one step after the other and answered with the service's info as it is
 * afterwards, so that the window needs no second question.
 */
import type { bumpers } from '../../bridges/bumpers.ts';
import { displayBridge } from '../../bridges/display-bridge.ts';
import type { Answers } from '../../bridges/members.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';
import { BUMPER_TYPES } from './bumper-list.ts';

export function bumpersAnswers(
  channels: WindowChannels,
  running: Running,
  { bumperMusic }: Uses<'bumperMusic'>,
): Answers<typeof bumpers> {
  channels.hearSingerDisplay(displayBridge.bumperAck, bumperMusic.hearAnswer);
  channels.hearSingerDisplay(displayBridge.bumperEvent, (event) => {
    if (!isRecord(event)) return;
    const { type, generation } = event;
    // Anything else is dropped without an answer. The generation lets the controller ignore the
    // end of a track that it has already left.
    if ((type === 'ended' || type === 'error') && typeof generation === 'string') {
      bumperMusic.follow({ type, generation });
    }
  });

  return {
    getBumpers: () => bumperMusic.info,
    addBumpers: async () => {
      // Comes before the dialog, so that the host doesn't choose files in vain when this throws.
      bumperMusic.check();
      const { hostWindow, desktop } = running;
      if (!hostWindow) throw new Refusal('Bumper music is unavailable.');
      const paths = await desktop.files.openFiles(hostWindow, {
        title: 'Choose bumper music',
        button: 'Add',
        startAt: null,
        filters: [{ name: 'Audio', extensions: [...BUMPER_TYPES.keys()].map((extension) => extension.slice(1)) }],
      });
      // Without a choice the list stays as it is, and the answer is the unchanged info.
      if (paths) await bumperMusic.add(paths);
      return bumperMusic.info;
    },
    removeBumper: async (trackId) => {
      await bumperMusic.remove(trackId);
      return bumperMusic.info;
    },
    startBumper: async (trackId) => {
      await bumperMusic.play(trackId);
      return bumperMusic.info;
    },
    stopBumper: async () => {
      // Withdrawn before the stop, so that an automatic start still waiting for silence doesn't
      // bring the music back.
      bumperMusic.cancelAutomatic();
      await bumperMusic.stop();
      return bumperMusic.info;
    },
  };
}
