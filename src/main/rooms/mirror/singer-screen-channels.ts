import { displayBridge } from '../../../bridges/display-bridge.ts';
import { singerPreview } from '../../../bridges/singer-preview.ts';
import type { Uses } from '../../services.ts';
import type { WindowChannels } from '../../window-channels.ts';

export function serveSingerScreens(channels: WindowChannels, { singerScreens }: Uses<'singerScreens'>): void {
  channels.serve(singerPreview.getSingerPreview, singerScreens.previewFrame);
  channels.hearSingerDisplay(displayBridge.pictureResult, singerScreens.hearPicture);
}
