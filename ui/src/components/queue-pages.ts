import type { QueueView } from '../../../src/bridges/queue-view.ts';

/** How many turns, or singers, a page of the board holds: it follows all names, so that a page is like the one before. */
export function rowsPerPage({ content, largeText, showPoints, showSongsSung, upcoming, roster }: QueueView): number {
  const hasTotals = showPoints || showSongsSung;
  if (content === 'all-singers') {
    return largeText || (hasTotals && roster.some(({ name }) => lengthOf(name) > 48)) ? 6 : 12;
  }
  const duets = upcoming.filter(({ singers }) => singers.length > 1);
  const hasDuets = duets.length > 0;
  const hasLongNames = upcoming.some(({ singers }) => singers.some(({ name }) => lengthOf(name) > 30));
  if (duets.some(({ singers }) => singers.some(({ name }) => lengthOf(name) > 72))) return 2;
  if (largeText || (hasDuets && (hasTotals || hasLongNames))) return 4;
  return hasDuets || hasTotals || hasLongNames ? 6 : 8;
}

export type NameLength = 'usual' | 'long' | 'longer' | 'longest';

export function nameLength(name: string): NameLength {
  const length = lengthOf(name);
  if (length > 72) return 'longest';
  if (length > 48) return 'longer';
  return length > 26 ? 'long' : 'usual';
}

function lengthOf(name: string): number {
  return [...name].length;
}

/** -1 and 1: the key turns to the page before, or to the next. */
export function pageOfKey(event: KeyboardEvent): -1 | 1 | null {
  const { key, ctrlKey, altKey, shiftKey, metaKey } = event;
  if (event.defaultPrevented || event.repeat || event.isComposing) return null;
  if (ctrlKey || altKey || shiftKey || metaKey) return null;
  if (key === 'PageUp' || key === 'ArrowLeft') return -1;
  return key === 'PageDown' || key === 'ArrowRight' ? 1 : null;
}
