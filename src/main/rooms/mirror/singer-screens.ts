import { type SingerPreviewFrame, singerPreview } from '../../../bridges/singer-preview.ts';
import type { Running } from '../../running.ts';
import { SingerScreenFrameHub } from './frame-hub.ts';
import { createDisplayPictures } from './picture-display.ts';
import { SingerScreenCapture } from './singer-screen-capture.ts';

/** The picture of the singer display, for the host's preview and for other screens in the venue. */
export interface SingerScreens {
  open(): Promise<void>;
  previewFrame(): SingerPreviewFrame | null;
  /** What the singer display's page answers, unparsed. */
  readonly hearPicture: (result: unknown) => void;
  /** The singer display closed: its last picture no longer counts. */
  forgetPicture(): void;
  /** Whether the server may listen, as the preferences say. */
  request(enabled: boolean): void;
  /** Starts, moves or stops the server; a problem becomes its status and never fails. */
  reconcile(): Promise<void>;
  /** Resolves when nothing is captured and the server no longer listens. */
  shutdown(): Promise<void>;
}

export function createSingerScreens(running: Running): SingerScreens {
  const hub = new SingerScreenFrameHub();
  const pictures = createDisplayPictures(running);
  const capture = new SingerScreenCapture(hub, {
    hasDemand: () =>
      !running.shuttingDown && !!running.hostWindow?.visible && running.settings.hostVisiblePanels.preview,
    capture: pictures.take,
  });

  const previewFrame = () => {
    const frame = hub.current;
    if (!frame) return null;
    const { jpeg, width, height } = frame;
    return { image: `data:image/jpeg;base64,${jpeg.toString('base64')}`, width, height };
  };

  return {
    async open() {
      hub.subscribe(() => running.tellHost(singerPreview.onSingerPreview, previewFrame()));
      capture.start();
    },
    previewFrame,
    hearPicture: pictures.hear,
    forgetPicture() {
      pictures.clear();
      capture.invalidate();
    },
    request() {},
    async reconcile() {},
    async shutdown() {
      capture.stop();
    },
  };
}
