/*
 * Shows an applause sign for 2.4 seconds: a plate with the word on it and two separate clapping
 * hands. Showing and clearing both start by cancelling the timer and emptying the overlay, so the
 * badge owns all that is inside that element.
 */
import { ICON_PATHS } from '../components/icon-paths.ts';

const SHOWN_MS = 2400;
const SVG = 'http://www.w3.org/2000/svg';

/** Says that there was applause which counts. */
export interface ApplauseBadge {
  show(): void;
  clear(): void;
}

export function createApplauseBadge(overlay: HTMLElement): ApplauseBadge {
  let ending: ReturnType<typeof setTimeout> | undefined;
  const clear = () => {
    clearTimeout(ending);
    overlay.replaceChildren();
  };
  return {
    show() {
      // Without this, the timer of an earlier applause would take the new badge away too soon, and
      // the old elements would stay beside the new ones.
      clear();
      overlay.append(badge(), clappingHand(), clappingHand());
      ending = setTimeout(clear, SHOWN_MS);
    },
    clear,
  };
}

function badge(): HTMLElement {
  const plate = document.createElement('p');
  plate.className = 'plate';
  const sign = document.createElement('span');
  sign.textContent = '👏';
  plate.append(hand(1), sign, ' Applause');
  return plate;
}

function clappingHand(): SVGElement {
  // A dark one below it lets it be seen on any video.
  const drawing = hand(2);
  drawing.classList.add('clapping');
  return drawing;
}

function hand(lines: number): SVGElement {
  // Needs the SVG namespace: a plain createElement would give an unknown HTML element that draws
  // nothing.
  const drawing = document.createElementNS(SVG, 'svg');
  drawing.setAttribute('viewBox', '0 0 24 24');
  drawing.setAttribute('aria-hidden', 'true');
  for (let line = 0; line < lines; line += 1) {
    const path = document.createElementNS(SVG, 'path');
    path.setAttribute('d', ICON_PATHS.applause);
    drawing.append(path);
  }
  return drawing;
}
