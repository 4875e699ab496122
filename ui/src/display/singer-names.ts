import type { DisplayState } from '../../../src/bridges/display-state.ts';
import { countLetters } from '../components/count-letters.ts';

/** Who sings what, and whose turn comes next. */
export interface SingerNames {
  write(state: Pick<DisplayState, 'playback' | 'next'>): void;
  /** Decides anew how the lines share their room, which changes with the font and the size of the picture. */
  fit(): void;
}

export function createSingerNames(plate: HTMLElement, caption: HTMLElement, next: HTMLElement): SingerNames {
  const fit = () => {
    plate.classList.remove('long');
    const lines = [caption, ...caption.querySelectorAll('.title')];
    // A pixel more may come from rounding.
    plate.classList.toggle(
      'long',
      lines.some(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth + 1),
    );
  };
  return {
    write({ playback, next: [first, ...later] }) {
      const { singer = '', title = '' } = playback ?? {};
      fill(caption, [
        ...(singer ? [singersOf(singer)] : []),
        ...(singer && title ? [element('i', [' · '])] : []),
        ...(title ? [nameOf(title, 'title')] : []),
      ]);
      fill(
        next,
        first
          ? ['Coming up: ', singersOf(first), ...later.flatMap((name) => [element('i', [' · ']), nameOf(name, '')])]
          : [],
      );
    },
    fit,
  };
}

/** The footer is read aloud whenever it changes. */
function fill(line: HTMLElement, pieces: readonly (Node | string)[]): void {
  const written = document.createElement('p');
  written.append(...pieces);
  if (line.innerHTML !== written.innerHTML) line.replaceChildren(...written.childNodes);
}

/** Partners stay whole where the line breaks. */
function singersOf(singers: string): HTMLElement {
  const partners = singers.split(' & ').flatMap((name, index) => {
    const piece = element('span', [index > 0 ? '& ' : '', nameOf(name, '')]);
    return index > 0 ? [' ', piece] : [piece];
  });
  const whole = element('b', partners);
  whole.style.setProperty('--letters', String(countLetters(singers)));
  return whole;
}

/** Each name may be written from right to left without turning the others round. */
function nameOf(name: string, className: string): HTMLElement {
  const isolated = element('bdi', [name]);
  if (className) isolated.className = className;
  return isolated;
}

function element(name: string, children: readonly (Node | string)[]): HTMLElement {
  const created = document.createElement(name);
  created.append(...children);
  return created;
}
