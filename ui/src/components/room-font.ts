import { type AppearanceFont, appearanceFontStack } from '../../../src/domain/settings/vocabularies.ts';

/** On the screens of the room. */
export function showRoomFont(font: AppearanceFont): void {
  document.documentElement.style.setProperty('--melvane-font-family', appearanceFontStack(font) ?? '');
}
