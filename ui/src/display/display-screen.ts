import type { DisplayState } from '../../../src/bridges/display-state.ts';
import { appearanceFontStack } from '../../../src/domain/settings/vocabularies.ts';
import { createBoardBranding } from './board-branding.ts';

export interface DisplayScreen {
  /** Where the song's video belongs. */
  readonly videoArea: HTMLElement;
  /** Shows everything that stands around the song. */
  apply(state: DisplayState): void;
}

export function createDisplayScreen(): DisplayScreen {
  const root = document.body;
  const footer = element('footer', HTMLElement);
  const caption = element('.caption', HTMLElement);
  const next = element('.next', HTMLElement);
  const branding = createBoardBranding({
    root,
    names: [...document.querySelectorAll<HTMLElement>('.venue')],
    logos: [...document.querySelectorAll<HTMLImageElement>('.logo')],
    banner: element('.banner', HTMLElement),
    bannerText: element('.banner bdi', HTMLElement),
  });

  return {
    videoArea: element('.video', HTMLElement),
    apply({ playback, next: singers, logo, fontFamily, branding: chosen }) {
      const fontStack = appearanceFontStack(fontFamily ?? 'default') ?? '';
      document.documentElement.style.setProperty('--melvane-font-family', fontStack);
      root.dataset.mode = playback ? 'song' : 'idle';
      writeLine(caption, '', playback ? [playback.singer, playback.title].filter(Boolean) : []);
      writeLine(next, 'Coming up: ', singers);
      footer.hidden = !playback && singers.length === 0;
      branding.update(chosen ?? {}, logo);
    },
  };
}

/** Each name may be written from right to left without turning the others round. */
function writeLine(line: HTMLElement, label: string, names: readonly string[]): void {
  const written = names.length === 0 ? '' : label + names.join(' · ');
  // The footer is read aloud whenever it changes.
  if (line.textContent === written) return;
  const pieces = names.flatMap((name, index) => {
    const piece = document.createElement('span');
    const isolated = document.createElement('bdi');
    isolated.textContent = name;
    piece.append(isolated, index < names.length - 1 ? ' ·' : '');
    return [index === 0 ? label : ' ', piece];
  });
  line.replaceChildren(...pieces);
}

function element<T extends Element>(selector: string, kind: new () => T): T {
  const found = document.querySelector(selector);
  if (found instanceof kind) return found;
  throw new Error(`The page has no ${selector}.`);
}
