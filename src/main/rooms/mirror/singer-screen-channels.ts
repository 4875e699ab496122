import { displayBridge } from '../../../bridges/display-bridge.ts';
import { singerPreview } from '../../../bridges/singer-preview.ts';
import { singerScreens as mirror } from '../../../bridges/singer-screens.ts';
import type { Uses } from '../../services.ts';
import type { WindowChannels } from '../../window-channels.ts';

export function serveSingerScreens(channels: WindowChannels, { singerScreens }: Uses<'singerScreens'>): void {
  channels.answer('host', singerPreview, {
    getSingerPreview: singerScreens.previewFrame,
  });
  channels.answer('host', mirror, {
    singerScreens: {
      status: singerScreens.status,
      retry: singerScreens.retry,
      copyUrl: singerScreens.copyUrl,
    },
  });
  channels.hearSingerDisplay(displayBridge.pictureResult, singerScreens.hearPicture);
}
