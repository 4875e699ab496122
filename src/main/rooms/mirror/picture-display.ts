import { displayBridge } from '../../../bridges/display-bridge.ts';
import { jpegDimensions } from '../../audience/jpeg-dimensions.ts';
import { DisplayAnswers } from '../../displays/display-answers.ts';
import type { Running } from '../../running.ts';
import type { SingerScreenPicture } from './frame-hub.ts';

const PATIENCE_MS = 5_000;
const WANTED = { width: 1600, height: 1000, quality: 80 };

export interface DisplayPictures {
  /** Null: there is no singer display, or another one by now. */
  take(): Promise<SingerScreenPicture | null>;
  /** What the page answers, unparsed. */
  readonly hear: (result: unknown) => void;
  /** The page is gone: nobody will answer. */
  clear(): void;
}

/**
 * Pictures of the singer display, also while it is hidden. While a song plays its page makes them: the browser's own cost
 * the video half its frames.
 */
export function createDisplayPictures(running: Running): DisplayPictures {
  const answers = new DisplayAnswers(PATIENCE_MS);
  const askPage = async () => {
    const { ok, jpeg } = await answers.ask(
      (id) => running.tellSingerDisplay(displayBridge.onPicture, { id, ...WANTED }),
      'The singer display gave no picture.',
    );
    return ok && typeof jpeg === 'string' ? Buffer.from(jpeg, 'base64') : null;
  };
  return {
    async take() {
      const { singerDisplay } = running;
      if (!singerDisplay || !running.displayReady) return null;
      const jpeg = running.state.playback ? await askPage() : Buffer.from(await singerDisplay.capture(WANTED));
      if (!jpeg || singerDisplay !== running.singerDisplay || !running.displayReady) return null;
      const size = jpegDimensions(jpeg);
      return size && { jpeg, ...size };
    },
    hear: answers.hear,
    clear: () => answers.failAll('The singer display closed.'),
  };
}
