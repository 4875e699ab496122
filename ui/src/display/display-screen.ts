import type { PhotoRequest, PhotoResult } from '../../../src/bridges/display-photo.ts';
import type { DisplayState } from '../../../src/bridges/display-state.ts';
import { appearanceFontStack } from '../../../src/domain/settings/vocabularies.ts';
import { type ApplauseBadge, createApplauseBadge } from './applause-badge.ts';
import { createBoardBranding } from './board-branding.ts';
import { createPhotoOverlay } from './photo-overlay.ts';
import { createSingerNames } from './singer-names.ts';

export interface DisplayScreen {
  /** Where the song's video belongs. */
  readonly videoArea: HTMLElement;
  /** Shows everything that stands around the song. */
  apply(state: DisplayState): void;
  readonly applause: ApplauseBadge;
  readonly showPhoto: (request: PhotoRequest) => void;
}

export function createDisplayScreen(answerPhoto: (result: PhotoResult) => void): DisplayScreen {
  const root = document.body;
  const footer = element('footer', HTMLElement);
  const names = createSingerNames(
    element('footer .plate', HTMLElement),
    element('.caption', HTMLElement),
    element('.next', HTMLElement),
  );
  const branding = createBoardBranding({
    root,
    names: [...document.querySelectorAll<HTMLElement>('.venue')],
    logos: [...document.querySelectorAll<HTMLImageElement>('.logo')],
    banner: element('.banner', HTMLElement),
    bannerText: element('.banner bdi', HTMLElement),
  });

  addEventListener('resize', names.fit);
  document.fonts.addEventListener('loadingdone', names.fit);

  return {
    videoArea: element('.video', HTMLElement),
    applause: createApplauseBadge(element('.applause', HTMLElement)),
    showPhoto: createPhotoOverlay(element('.photo', HTMLElement), answerPhoto),
    apply({ playback, next, logo, fontFamily, branding: chosen }) {
      const fontStack = appearanceFontStack(fontFamily ?? 'default') ?? '';
      document.documentElement.style.setProperty('--melvane-font-family', fontStack);
      root.dataset.mode = playback ? 'song' : 'idle';
      names.write({ playback, next });
      footer.hidden = !playback && next.length === 0;
      names.fit();
      branding.update(chosen ?? {}, logo);
    },
  };
}

function element<T extends Element>(selector: string, kind: new () => T): T {
  const found = document.querySelector(selector);
  if (found instanceof kind) return found;
  throw new Error(`The page has no ${selector}.`);
}
