/*
 * Draws a listbox that places its rows by arithmetic: each takes 32 pixels, so scroll position,
 * pointer position and row index follow from one another, and only rows in or near sight are in
 * the page. Its state is kept as indexes into rows: the chosen set, the current row and the start
 * of a range. Selecting by mouse or keyboard ends in choose, which updates these, scrolls, draws
 * and reports through changed. show replaces the rows and resets all of it.
 */
import { create, icon, setAttributes } from './elements.ts';
import type { FileRow } from './file-rows.ts';
import { withoutCase } from './letter-case.ts';

const rowHeight = 32;
const typingPause = 1_000;

export interface FileList {
  readonly element: HTMLElement;
  /** Begins with the row of that name selected, if there is one. */
  show(rows: readonly FileRow[], selected: string, emptyText: string): void;
  /** In the order in which they were chosen. */
  chosen(): readonly FileRow[];
  /** The row with the frame, chosen or not; null in an empty list. */
  current(): FileRow | null;
  clear(): void;
  /** False: the key means nothing to a list. */
  keyDown(event: KeyboardEvent): boolean;
}

/** A list of any length, of which only the visible rows are drawn. */
export function createFileList(several: boolean, changed: () => void, opened: (row: FileRow) => void): FileList {
  const drawn = create('div', { class: 'rows', role: 'presentation' });
  const element = create(
    'div',
    { class: 'files', role: 'listbox', tabindex: 0, 'aria-label': 'Files', 'aria-multiselectable': String(several) },
    drawn,
  );
  let rows: readonly FileRow[] = [];
  /** A set keeps the order in which its members came. */
  let chosen = new Set<number>();
  let current = 0;
  let rangeStart = 0;
  let typed = { text: '', at: 0 };
  let inSight: { first: number; last: number; rows: readonly HTMLElement[] } = { first: 0, last: 0, rows: [] };

  const drawRow = (row: FileRow, index: number) => {
    const attributes = { id: `row-${index}`, role: 'option', title: row.name, 'aria-posinset': index + 1 };
    const name = create('span', { class: 'name', dir: 'auto' }, row.name);
    const element = create('div', attributes, icon(row.isFolder ? 'folder' : 'file'), name);
    // Since only some rows are in the page, each one states the full count itself for screen
    // readers.
    element.ariaSetSize = String(rows.length);
    element.style.top = `${index * rowHeight}px`;
    return element;
  };
  const markRow = (row: HTMLElement, index: number) => {
    row.classList.toggle('current', index === current);
    row.ariaSelected = String(chosen.has(index));
    row.querySelector('.position')?.remove();
    // Numbers appear from two chosen rows on and tell the order of choosing: if row 4 was chosen
    // before row 2, row 4 shows 1 and row 2 shows 2.
    if (chosen.size < 2 || !chosen.has(index)) return;
    row.append(create('span', { class: 'position' }, String([...chosen].indexOf(index) + 1)));
  };
  const draw = () => {
    // Two spare rows are drawn at each end. Scrolled to 320 with a height of 320, first is 10 - 2
    // = 8 and last is 20 + 2 = 22, the first row that is not drawn.
    const first = Math.max(0, Math.floor(element.scrollTop / rowHeight) - 2);
    const last = Math.min(rows.length, Math.ceil((element.scrollTop + element.clientHeight) / rowHeight) + 2);
    // Rows that stay are left where they are: the browser knows a double click by the row under it.
    if (first !== inSight.first || last !== inSight.last) {
      inSight = { first, last, rows: rows.slice(first, last).map((row, index) => drawRow(row, first + index)) };
      drawn.replaceChildren(...inSight.rows);
    }
    for (const [index, row] of inSight.rows.entries()) markRow(row, first + index);
    if (rows.length > 0) element.setAttribute('aria-activedescendant', `row-${current}`);
    else element.removeAttribute('aria-activedescendant');
  };
  const reveal = () => {
    const top = current * rowHeight;
    if (top < element.scrollTop) element.scrollTop = top;
    else if (top + rowHeight > element.scrollTop + element.clientHeight) {
      element.scrollTop = top + rowHeight - element.clientHeight;
    }
  };

  const choose = (index: number, how: 'alone' | 'toggle' | 'range') => {
    // A press below the last row comes with an index that has no row, and leaves the selection
    // alone.
    if (!rows[index]) return;
    current = index;
    if (how === 'alone' || !several) {
      chosen = new Set([index]);
      rangeStart = index;
    } else if (how === 'toggle') {
      if (!chosen.delete(index)) chosen.add(index);
      rangeStart = index;
    } else {
      // Counts from rangeStart towards the row, so 5 to 2 gives 5, 4, 3, 2 in the order of
      // choosing. rangeStart itself stays, and the next range begins at the same row.
      const step = index < rangeStart ? -1 : 1;
      const length = Math.abs(index - rangeStart) + 1;
      chosen = new Set(Array.from({ length }, (_, offset) => rangeStart + offset * step));
    }
    // Folders are for going into: they are chosen only alone.
    if (chosen.size > 1) chosen = new Set([...chosen].filter((each) => rows[each]?.isFolder === false));
    // A range over nothing but folders has just been emptied; the row it reached is then chosen
    // alone.
    if (chosen.size === 0 && how === 'range') chosen = new Set([index]);
    reveal();
    draw();
    changed();
  };

  const find = (letter: string, now: number) => {
    const text = (now - typed.at < typingPause ? typed.text : '') + withoutCase(letter);
    typed = { text, at: now };
    // The same letter again and again goes from one name to the next.
    const again = [...text].every((each) => each === text[0]);
    const wanted = again ? text.charAt(0) : text;
    // A first “b” starts after the current row and so moves on to the next name with b. Once it
    // has become “be”, the current row is looked at first and kept if it still fits.
    const start = again ? current + 1 : current;
    for (let step = 0; step < rows.length; step++) {
      const index = (start + step) % rows.length;
      if (withoutCase(rows[index]?.name ?? '').startsWith(wanted)) return choose(index, 'alone');
    }
  };

  element.addEventListener('scroll', draw, { passive: true });
  new ResizeObserver(draw).observe(element);
  element.addEventListener('pointerdown', (event) => {
    if (!event.isTrusted || event.button !== 0) return;
    const { left, top } = element.getBoundingClientRect();
    // On the scroll bar
    if (event.clientX > left + element.clientLeft + element.clientWidth) return;
    // With the list's top at 100, a border of 1 and 64 scrolled away, a press at 150 gives 113,
    // which lies in row 3.
    const index = Math.floor((event.clientY - top - element.clientTop + element.scrollTop) / rowHeight);
    choose(index, event.shiftKey ? 'range' : event.ctrlKey || event.metaKey ? 'toggle' : 'alone');
  });
  element.addEventListener('dblclick', (event) => {
    const row = rows[current];
    // A Ctrl double click on an unchosen row switches it on and off again, and the row is then not
    // opened.
    if (event.isTrusted && row && chosen.has(current)) opened(row);
  });

  return {
    element,
    show(next, selected, emptyText) {
      rows = next;
      typed = { text: '', at: 0 };
      // No range begins at -1, so draw builds the new rows even where the range is the same as
      // before.
      inSight = { first: -1, last: -1, rows: [] };
      const found = selected === '' ? -1 : rows.findIndex(({ name }) => name === selected);
      current = Math.max(0, found);
      rangeStart = current;
      chosen = new Set(found === -1 ? [] : [found]);
      drawn.style.height = `${rows.length * rowHeight}px`;
      setAttributes(element, { 'data-empty': rows.length === 0 ? emptyText : null });
      // The browser limits scrollTop to the content, so the new height has to be set by now. Row
      // 20 in a list 320 high gives 640 - 160 = 480, about the middle.
      element.scrollTop = found === -1 ? 0 : current * rowHeight - element.clientHeight / 2;
      draw();
      changed();
    },
    chosen: () => [...chosen].flatMap((index) => rows[index] ?? []),
    current: () => rows[current] ?? null,
    clear() {
      chosen = new Set();
      draw();
    },
    keyDown(event) {
      const { key } = event;
      // One row less than fits, so that a row of the old page stays in sight: 320 pixels hold 10
      // rows and the page is 9.
      const page = Math.max(1, Math.floor(element.clientHeight / rowHeight) - 1);
      const steps: Readonly<Record<string, number>> = {
        ArrowUp: -1,
        ArrowDown: 1,
        PageUp: -page,
        PageDown: page,
        Home: -rows.length,
        End: rows.length,
      };
      const command = event.ctrlKey || event.metaKey;
      const step = steps[key];
      if (event.altKey || rows.length === 0) return false;
      if (step !== undefined) {
        // With nothing chosen, the first arrow key takes the current row itself: at row 0,
        // ArrowDown starts from -1 and lands on 0.
        const from = chosen.size === 0 && Math.abs(step) === 1 ? current - step : current;
        const to = Math.max(0, Math.min(rows.length - 1, from + step));
        if (command && several) {
          // With Ctrl only the frame moves. The choice stays as it is, so changed is not called.
          current = to;
          reveal();
          draw();
        } else choose(to, event.shiftKey ? 'range' : 'alone');
      } else if (key === ' ' && (command || event.timeStamp - typed.at > typingPause)) {
        // Without Ctrl, a space soon after a typed letter belongs to the name being typed and goes
        // to find instead.
        choose(current, several ? 'toggle' : 'alone');
      } else if (command && key.toLowerCase() === 'a') {
        if (!several) return false;
        const firstFile = rows.findIndex(({ isFolder }) => !isFolder);
        if (firstFile === -1) return true;
        rangeStart = firstFile;
        choose(rows.length - 1, 'range');
      } else if (key.length === 1 && !command) find(key, event.timeStamp);
      else return false;
      event.preventDefault();
      return true;
    },
  };
}
