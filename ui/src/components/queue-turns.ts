/*
 * Builds the elements of the queue board from a `QueueView`: the cards for the current and the
 * next turn, and one page of the rotation or of the roster. Nothing is kept between calls; the
 * caller puts the new elements in place and says by `BoardPage` which part of the list is wanted.
 * `element` turns plain names into the classes of the style sheet, and counts go to it as custom
 * properties.
 */
import type { QueueView } from '../../../src/bridges/queue-view.ts';
import type { QueuePerson, QueueTurn } from '../../../src/domain/show/singer-queue.ts';
import { countLetters } from './count-letters.ts';
import { nameLength } from './queue-pages.ts';
import styles from './singer-queue-board.module.css';

/** What one page of the board shows. */
export interface BoardPage {
  /**
   * Index in the whole list, from zero, and not a page number: with 8 rows the third page begins
   * at 16.
   */
  readonly first: number;
  /**
   * What the page can hold. The last page may have fewer, yet its lines are still measured by
   * this.
   */
  readonly rows: number;
  /** Empty: it is the only page. */
  readonly label: string;
}

/** `names`: of the board's styles, with spaces between. */
export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  names: string,
  children: readonly (Node | string)[],
): HTMLElementTagNameMap[Tag] {
  const created = document.createElement(tag);
  // A name the style sheet doesn't have adds no class, so '' can be passed for an element without
  // one.
  created.className = names
    .split(' ')
    .map((name) => styles[name] ?? '')
    .join(' ');
  // Strings become text nodes: a song title with angle brackets is shown as written and not read
  // as markup.
  created.append(...children);
  return created;
}

/** `canScan`: the way into the room is shown beside it. */
export function nowCard({ now, next }: QueueView, canScan: boolean): HTMLElement {
  if (now) return spotlight('now', now.status === 'paused' ? 'Paused' : 'Now singing', now);
  return element('section', `card now quiet ${next ? '' : 'alone'}`, [
    element('h2', '', ['Between songs']),
    element('p', 'line', ['The stage is ready']),
    element('p', 'artist', [canScan ? 'Scan to join the queue.' : 'Ask the host to join the queue.']),
  ]);
}

/**
 * A next turn that isn't ready is still named, under another heading. `upcoming` only chooses the
 * words when there is no next turn.
 */
export function nextCard({ next, upcoming }: QueueView): HTMLElement {
  if (next?.status === 'ready') return spotlight('next', 'Next up', next);
  if (next) return spotlight('next unready', 'Preparing next turn', next);
  return element('section', 'card next quiet', [
    element('h2', '', ['Next turn']),
    element('p', 'artist', [upcoming.length > 0 ? 'Waiting for the next ready turn.' : 'No next turn yet.']),
  ]);
}

function spotlight(names: string, heading: string, turn: QueueTurn<string>): HTMLElement {
  const card = element('section', `card ${names}`, [
    element('h2', '', [heading]),
    ...singersOf(turn, false),
    ...(turn.title ? [named('title', turn.title)] : []),
    ...(turn.artist ? [named('artist', turn.artist)] : []),
  ]);
  // The 1 also stands in for a turn without singers, where the maximum of nothing would be
  // -Infinity.
  const letters = Math.max(...turn.singers.map(({ name }) => countLetters(name)), 1);
  // Each singer counts as long as the longest name: partners with 5 and 8 letters give 16, not 13.
  card.style.setProperty('--letters', String(letters * Math.max(1, turn.singers.length)));
  return card;
}

export function rotationPage({ upcoming, next }: QueueView, { first, rows, label }: BoardPage): HTMLElement {
  const turns = upcoming.slice(first, first + rows);
  const head = pageHead('Coming up', 'Planned rotation · order may change', label);
  if (turns.length === 0) {
    const nobody = next ? 'No other turns waiting' : 'No upcoming turns';
    return element('section', 'rotation', [head, element('p', 'none', [nobody])]);
  }
  // The next singer has the first place.
  const place = first + (next ? 2 : 1);
  // Up to four rows, as with large text or duets with long names, get the roomy style.
  const list = element(
    'ol',
    rows <= 4 ? 'turns roomy' : 'turns',
    turns.map((turn, index) => rotationRow(turn, place + index)),
  );
  list.ariaLabel = 'Upcoming turns';
  // The highest number on the page sets the width for its whole column: 8 turns from place 98 end
  // at 105, so 3 digits.
  list.style.setProperty('--digits', String(`${place + turns.length - 1}`.length));
  // Counted at two turns a line. `--lines` follows what the page can hold, `--shown` what is
  // there: 3 turns on a page of 8 give 4 and 2.
  list.style.setProperty('--lines', String(rows / 2));
  list.style.setProperty('--shown', String(Math.min(rows / 2, Math.ceil(turns.length / 2))));
  return element('section', 'rotation', [head, list]);
}

function rotationRow(turn: QueueView['upcoming'][number], place: number): HTMLElement {
  const number = element('b', '', [String(place)]);
  number.ariaHidden = 'true';
  // A queued turn is the usual case and gets no label; without a title either, the whole detail
  // line is left out.
  const label = { waiting: 'Waiting', preparing: 'Preparing', queued: '' }[turn.status];
  const detail = [
    ...(turn.title ? [named('clip', turn.title, 'span')] : []),
    ...(label ? [element('em', '', [label])] : []),
  ];
  return element('li', '', [
    number,
    element('div', '', [...singersOf(turn, true), ...(detail.length > 0 ? [element('p', 'title', detail)] : [])]),
  ]);
}

export function rosterPage({ roster, largeText }: QueueView, { first, rows, label }: BoardPage): HTMLElement {
  const people = roster.slice(first, first + rows);
  const head = pageHead('Show roster', 'Alphabetical', label);
  if (people.length === 0) return element('section', 'rotation', [head, element('p', 'none', ['No singers yet'])]);
  // The columns divide the 6 or 12 rows of a roster page evenly: 12 in 3 columns are 4 lines, 6
  // with large text in 2 are 3.
  const columns = largeText ? 2 : 3;
  const list = element(
    'ul',
    'roster',
    people.map((person) => element('li', '', personOf(person, false))),
  );
  list.style.setProperty('--columns', String(columns));
  list.style.setProperty('--lines', String(rows / columns));
  return element('section', 'rotation', [head, list]);
}

function pageHead(heading: string, subtitle: string, label: string): HTMLElement {
  return element('div', 'head', [element('h2', '', [heading]), subtitle, element('span', '', [label])]);
}

function singersOf({ singers }: QueueTurn<string>, compact: boolean): readonly HTMLElement[] {
  if (singers.length === 0) return [element('p', 'name', ['Singer to be announced'])];
  return singers.flatMap((person) => personOf(person, compact));
}

/**
 * Undefined means that a total isn't shown. Zero is a total like others and is written, so the
 * test isn't for a falsy value.
 */
function personOf({ name, points, songsSung }: QueuePerson, compact: boolean): readonly HTMLElement[] {
  const totals = [
    ...(points === undefined ? [] : [`${points.toLocaleString()} ${compact ? 'pts' : 'points'}`]),
    ...(songsSung === undefined ? [] : [songsSungText(songsSung, compact)]),
  ];
  // The class for the length goes beside `name`, so that the style sheet can treat long names
  // differently.
  const written = named(`name ${nameLength(name)}`, name);
  return totals.length > 0 ? [written, element('p', 'totals', [totals.join(' · ')])] : [written];
}

function songsSungText(count: number, compact: boolean): string {
  if (compact) return `${count.toLocaleString()} sung`;
  return count === 1 ? '1 song sung' : `${count.toLocaleString()} songs sung`;
}

/** It may be written from right to left without turning the rest round. */
function named(names: string, text: string, tag: 'p' | 'span' = 'p'): HTMLElement {
  const written = element(tag, names, [text]);
  written.dir = 'auto';
  return written;
}
