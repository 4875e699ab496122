/*
 * Connects the singer screen service with the calls that windows make: the preview on one side,
 * the mirror's status, retry and address copying on the other.
 */
import { displayBridge } from '../../../bridges/display-bridge.ts';
import type { Answers } from '../../../bridges/members.ts';
import type { singerPreview } from '../../../bridges/singer-preview.ts';
import type { singerScreens as mirror } from '../../../bridges/singer-screens.ts';
import type { Uses } from '../../services.ts';
import type { WindowChannels } from '../../window-channels.ts';

export function singerPreviewAnswers(
  channels: WindowChannels,
  { singerScreens }: Uses<'singerScreens'>,
): Answers<typeof singerPreview> {
  // What the display's page answers comes in here, apart from the preview's own call. The
  // service's functions are handed over without their object, so they can't rely on it as their
  // this.
  channels.hearSingerDisplay(displayBridge.pictureResult, singerScreens.hearPicture);
  return { getSingerPreview: singerScreens.previewFrame };
}

export function singerScreensAnswers({ singerScreens }: Uses<'singerScreens'>): Answers<typeof mirror> {
  return {
    singerScreens: {
      status: singerScreens.status,
      retry: singerScreens.retry,
      copyUrl: singerScreens.copyUrl,
    },
  };
}
