import { displayBridge } from '../../../bridges/display-bridge.ts';
import type { AppWindow, PageWatch, PictureSize } from '../../../platform/platform.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { jpegDimensions } from '../../audience/jpeg-dimensions.ts';
import { DisplayAnswers } from '../../displays/display-answers.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import type { SingerScreenPicture } from './frame-hub.ts';

const PATIENCE_MS = 5_000;

export interface DisplayPictures {
  /** No larger than wanted. Null: there is no singer display, or another one by now. */
  take(wanted: PictureSize): Promise<SingerScreenPicture | null>;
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
export function createDisplayPictures(running: Running, services: Uses<'underWay'>): DisplayPictures {
  const answers = new DisplayAnswers(PATIENCE_MS);
  let watch: (PageWatch & { readonly wanted: PictureSize }) | null = null;
  const rest = () => {
    watch?.end();
    watch = null;
  };
  /** Also of a song that is about to begin: its first frames would be the ones that are lost. */
  const hasSong = () => running.state.playback !== null || services.underWay.has('playbackTransition');
  const askPage = async (wanted: PictureSize, always: boolean) => {
    const { ok, jpeg } = await answers.ask(
      (id) => running.tellSingerDisplay(displayBridge.onPicture, { id, ...wanted, always }),
      'The singer display gave no picture.',
    );
    if (!ok) throw new Refusal('The singer display could make no picture.');
    return typeof jpeg === 'string' ? Buffer.from(jpeg, 'base64') : null;
  };
  const pictureOf = async (singerDisplay: AppWindow, wanted: PictureSize) => {
    if (hasSong() || watch?.wanted !== wanted) rest();
    const drawn = await askPage(wanted, hasSong());
    if (drawn) {
      rest();
      return drawn;
    }
    if (hasSong()) return askPage(wanted, true);
    watch ??= { ...singerDisplay.watch(wanted), wanted };
    return Buffer.from(await watch.picture());
  };
  return {
    async take(wanted) {
      const { singerDisplay } = running;
      const isCurrent = () => singerDisplay === running.singerDisplay && running.displayReady;
      if (!singerDisplay || !isCurrent()) return null;
      const jpeg = await pictureOf(singerDisplay, wanted);
      if (!jpeg || !isCurrent()) return null;
      const size = jpegDimensions(jpeg);
      return size && { jpeg, ...size };
    },
    rest,
    hear: answers.hear,
    clear: () => answers.failAll('The singer display closed.'),
  };
}
