import { isVisibleName } from '../domain/show/singer-name.ts';

/** U+FFFD stands where a text was damaged on its way. */
const UNFIT = /[^ -~\u0080-\ufffc\ufffe\uffff]/;
const UNFIT_RUNS = new RegExp(`${UNFIT.source}+`, 'g');

/** Of a song's title or artist, and of everything that has no measure of its own. */
export const MAX_GUEST_TEXT = 500;
export const MAX_GUEST_NAME = 100;
const MAX_CATALOG_QUERY = 200;

/** What rooms and phones show of each other, by the rules that phones hold the whole answer to. It may be blank. */
export function isGuestText(value: unknown, most: number): value is string {
  return typeof value === 'string' && value.length <= most && !UNFIT.test(value);
}

/** A text that says something. */
export function isGuestName(value: unknown, most: number): value is string {
  return isGuestText(value, most) && value.trim() !== '';
}

/** What a guest may join as. */
export function isSingerName(value: unknown): value is string {
  return isGuestText(value, MAX_GUEST_NAME) && isVisibleName(value);
}

/** The text as near to itself as phones accept it. */
export function guestText(text: string, most: number): string {
  const clean = text.replace(UNFIT_RUNS, ' ').trim().slice(0, most);
  // No half of a character that takes two units.
  return clean.replace(/[\ud800-\udbff]$/, '').trimEnd();
}

/** What is looked for in a list of songs. Empty: all of them. */
export function validCatalogQuery(value: unknown): value is string {
  return isGuestText(value, MAX_CATALOG_QUERY);
}
