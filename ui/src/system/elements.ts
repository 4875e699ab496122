/*
 * Builds HTML and SVG elements together with their attributes, and listens for real clicks on
 * them. Both create and icon set attributes through setAttributes, so the same rules for true,
 * false and null hold in either.
 */
import { type IconName, iconPaths } from './icons.ts';

type Attributes = Readonly<Record<string, string | boolean | number | null>>;

/** True sets an attribute without a value, false and null leave it out. */
export function setAttributes(element: Element, attributes: Attributes): void {
  for (const [name, value] of Object.entries(attributes)) {
    // Only false and null remove: 0 is written as “0”, so an option with the value 0 keeps its
    // attribute.
    if (value === false || value === null) element.removeAttribute(name);
    else element.setAttribute(name, value === true ? '' : String(value));
  }
}

export function create<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  attributes: Attributes,
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Name] {
  const element = document.createElement(name);
  setAttributes(element, attributes);
  element.append(...children);
  return element;
}

export function icon(name: IconName): SVGSVGElement {
  // SVG elements need their namespace; made with createElement, they would not be drawn.
  const drawing = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  const path = document.createElementNS('http://www.w3.org/2000/svg', 'path');
  setAttributes(drawing, { class: 'icon', viewBox: '0 0 24 24', 'aria-hidden': 'true' });
  path.setAttribute('d', iconPaths[name]);
  drawing.append(path);
  return drawing;
}

/** Pages can't press it: only the user's own clicks count. */
export function onPress(element: HTMLElement, press: (event: MouseEvent) => void): void {
  element.addEventListener('click', (event) => {
    if (event.isTrusted) press(event);
  });
}
