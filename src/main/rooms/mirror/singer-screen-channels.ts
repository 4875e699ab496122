import { displayBridge } from '../../../bridges/display-bridge.ts';
import { singerPreview } from '../../../bridges/singer-preview.ts';
import { singerScreens as mirror } from '../../../bridges/singer-screens.ts';
import type { Uses } from '../../services.ts';
import type { WindowChannels } from '../../window-channels.ts';

export function serveSingerScreens(channels: WindowChannels, { singerScreens }: Uses<'singerScreens'>): void {
  channels.serve(singerPreview.getSingerPreview, singerScreens.previewFrame);
  channels.serve(mirror.singerScreens.status, singerScreens.status);
  channels.serve(mirror.singerScreens.retry, singerScreens.retry);
  channels.serve(mirror.singerScreens.copyUrl, singerScreens.copyUrl);
  channels.hearSingerDisplay(displayBridge.pictureResult, singerScreens.hearPicture);
}
