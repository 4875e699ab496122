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
    plate.className = 'plate';
    const cutNames = () => [...next.querySelectorAll('b, bdi')].filter(isCut);
    const [singers, title] = [caption.querySelector('b'), caption.querySelector('.title')];
    if (cutNames().length > 0) plate.classList.add('without-third');
    if (cutNames().length > 0) plate.classList.add('without-second');
    if (cutNames().some(isUnreadable)) plate.classList.add('without-next');
    if (title && isCut(title) && isUnreadable(title)) plate.classList.add('without-title');
    if (singers && singers.offsetWidth > caption.clientWidth + 1) plate.classList.add('long');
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

/** A pixel more may come from rounding. */
function isCut({ scrollWidth, clientWidth }: Element): boolean {
  return scrollWidth > clientWidth + 1;
}

/** So few letters are left that the room is better given to the others. */
function isUnreadable(name: Element): boolean {
  return name.clientWidth < 4 * Number.parseFloat(getComputedStyle(name).fontSize);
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
