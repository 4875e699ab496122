import { displayBridge } from '../../../bridges/display-bridge.ts';
import type { PageWatch } from '../../../platform/platform.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { jpegDimensions } from '../../audience/jpeg-dimensions.ts';
import { DisplayAnswers } from '../../displays/display-answers.ts';
import type { Running } from '../../running.ts';
import type { SingerScreenPicture } from './frame-hub.ts';

const PATIENCE_MS = 5_000;
const WANTED = { width: 1600, height: 1000, quality: 80 };

export interface DisplayPictures {
  /** Null: there is no singer display, or another one by now. */
  take(): Promise<SingerScreenPicture | null>;
  /** Nobody wants another picture for now, or the display is no longer what it was. */
  readonly rest: () => void;
  /** What the page answers, unparsed. */
  readonly hear: (result: unknown) => void;
  /** The page is gone: nobody will answer. */
  clear(): void;
}

/**
 * Pictures of the singer display, also while it is hidden. A page that stands still costs the browser nothing to watch.
 * One that moves makes the picture itself: the browser's own would take several times as long, and a video half its
 * frames.
 */
export function createDisplayPictures(running: Running): DisplayPictures {
  const answers = new DisplayAnswers(PATIENCE_MS);
  let watch: PageWatch | null = null;
  const rest = () => {
    watch?.end();
    watch = null;
  };
  const askPage = async () => {
    const { ok, jpeg } = await answers.ask(
      (id) => running.tellSingerDisplay(displayBridge.onPicture, { id, ...WANTED }),
      'The singer display gave no picture.',
    );
    if (!ok) throw new Refusal('The singer display could make no picture.');
    return typeof jpeg === 'string' ? Buffer.from(jpeg, 'base64') : null;
  };
  return {
    async take() {
      const { singerDisplay } = running;
      const isCurrent = () => singerDisplay === running.singerDisplay && running.displayReady;
      if (!singerDisplay || !isCurrent()) return null;
      let jpeg = await askPage();
      if (!isCurrent()) return null;
      if (jpeg) {
        rest();
      } else {
        watch ??= singerDisplay.watch(WANTED);
        jpeg = Buffer.from(await watch.picture());
        if (!isCurrent()) return null;
      }
      const size = jpegDimensions(jpeg);
      return size && { jpeg, ...size };
    },
    rest,
    hear: answers.hear,
    clear: () => answers.failAll('The singer display closed.'),
  };
}
