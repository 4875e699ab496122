/*
 * Draws the queue board into `root` and keeps it up to date. `update` stores the view and redraws;
 * the timer and `turnPage` both go through `turn`, which changes the page of that stored view and
 * draws again. Each drawing replaces the content and then fits its text by measuring it, so the
 * board must be visible and its classes set by then. The page numbers outlive a drawing and return
 * to the start with a new `resetKey`.
 */
import type { DisplayLook } from '../../../src/bridges/display-state.ts';
import type { QueueView } from '../../../src/bridges/queue-view.ts';
import { createBoardBranding } from './board-branding.ts';
import { rowsPerPage } from './queue-pages.ts';
import { element, nextCard, nowCard, rosterPage, rotationPage } from './queue-turns.ts';
import { createRoomQrBox } from './room-qr.ts';
import styles from './singer-queue-board.module.css';

/**
 * The stage is scaled as a whole against this size.
 */
const STAGE_WIDTH = 1280;
const STAGE_HEIGHT = 720;
const PAGE_CYCLE_MS = 15_000;

/** The rotation, for the room: who sings, who is next, and who comes after, a page at a time. */
export interface SingerQueueBoard {
  /** Null hides it. */
  update(view: QueueView | null, look: Partial<DisplayLook>): void;
  /** False: there is no other page. */
  turnPage(direction: -1 | 1): boolean;
}

/** `isIntermission`: it stands on the singer display between two songs. */
export function createSingerQueueBoard(root: HTMLElement, isIntermission: boolean): SingerQueueBoard {
  const logo = element('img', 'logo', []);
  logo.alt = '';
  const venue = element('span', 'venue', []);
  const title = element('h1', '', []);
  const status = element('p', 'status', []);
  const bannerText = element('bdi', '', []);
  const banner = element('p', 'banner', [bannerText]);
  banner.ariaLabel = 'Announcement';
  const content = element('div', 'content', []);
  const roomCode = element('img', '', []);
  roomCode.alt = 'Scan to join the singer queue';
  const room = element('p', 'room', ['Join the queue', roomCode]);
  room.hidden = true;
  const stage = element('div', 'stage', [
    element('div', 'header', [element('p', 'brand', [logo, venue]), title, status]),
    banner,
    content,
    room,
  ]);
  root.classList.add(styles.board ?? '');
  root.replaceChildren(stage);

  const branding = createBoardBranding({ root: null, names: [venue], logos: [logo], banner, bannerText });
  const updateRoomQr = createRoomQrBox(room, roomCode);
  const stillness = matchMedia('(prefers-reduced-motion: reduce)');
  // One for each content, from zero: who switches to the roster and back finds the rotation where
  // it was.
  const pages = { rotation: 0, 'all-singers': 0 };
  let view: QueueView | null = null;
  // Null equals no key, so the first view starts at the first page.
  let resetKey: number | null = null;
  let cycle: ReturnType<typeof setInterval> | undefined;

  // An empty list still has one page, which says that nobody is there. 17 turns at 8 rows make 3.
  const pageCount = (shown: QueueView) => {
    const { length } = shown.content === 'rotation' ? shown.upcoming : shown.roster;
    return Math.max(1, Math.ceil(length / rowsPerPage(shown)));
  };

  const draw = (shown: QueueView) => {
    const count = pageCount(shown);
    // The list may have become shorter: on the third page, with two left, the second is shown. It
    // is stored, so that turning goes on from what is seen.
    const page = Math.min(pages[shown.content], count - 1);
    pages[shown.content] = page;
    const rows = rowsPerPage(shown);
    const part = { first: page * rows, rows, label: count > 1 ? `Page ${page + 1} of ${count}` : '' };
    stage.classList.toggle(styles.large ?? '', shown.largeText);
    if (shown.content === 'all-singers') {
      const { length } = shown.roster;
      title.textContent = 'All Singers';
      status.textContent = `${length} ${length === 1 ? 'singer' : 'singers'}`;
      content.replaceChildren(rosterPage(shown, part));
      condense();
      return;
    }
    // The next turn isn't part of `upcoming` and is counted on top.
    const waiting = shown.upcoming.length + (shown.next ? 1 : 0);
    title.textContent = 'Singer queue';
    const turns = `${waiting} upcoming ${waiting === 1 ? 'turn' : 'turns'}`;
    status.textContent = isIntermission ? 'Between songs' : turns;
    // Whether to invite to scan depends on the box being shown, so the code has to be updated
    // before the drawing.
    const spotlight = element('div', 'spotlight', [nowCard(shown, !room.hidden), nextCard(shown)]);
    content.replaceChildren(spotlight, rotationPage(shown, part));
    condense();
  };

  /**
   * What says more than it has room for is written smaller, and smaller again. Then whole lines go: first the artist, then
   * points and songs sung, the title last, and never a name.
   */
  const condense = () => {
    const places = [...content.querySelectorAll(`.${styles.card}, li`)];
    // One that is condensed makes the column wider for all.
    for (const place of places) place.classList.remove(styles.condensed ?? '', styles.dense ?? '');
    for (const place of places) {
      const details = [styles.artist, styles.totals, styles.title].map((name) => [
        ...place.querySelectorAll<HTMLElement>(`.${name}`),
      ]);
      // Lines left out before come back first: the same elements are fitted again when a font has
      // loaded, and may have room now.
      for (const line of details.flat()) line.hidden = false;
      // A pixel more may come from rounding.
      const overflows = () => place.scrollHeight > place.clientHeight + 1;
      if (overflows()) place.classList.add(styles.condensed ?? '');
      if (overflows()) place.classList.add(styles.dense ?? '');
      // Measured once for each kind of line, before any of that kind is hidden: the totals of two
      // partners stay or go together. Each kind is measured after the one before has gone.
      for (const lines of details) {
        const areLeftOut = overflows();
        for (const line of lines) line.hidden = areLeftOut;
      }
    }
  };

  const scaleStage = () => {
    // The smaller ratio, so that the whole stage fits: 1920 by 1080 gives 1.5, 1024 by 720 gives
    // 0.8.
    const scale = Math.min(root.clientWidth / STAGE_WIDTH, root.clientHeight / STAGE_HEIGHT);
    // A hidden root measures zero; the stage then keeps the scale it had.
    if (scale > 0) stage.style.scale = String(scale);
  };

  const turn = (direction: -1 | 1) => {
    if (!view) return false;
    const count = pageCount(view);
    if (count < 2) return false;
    // Goes round at both ends. Adding `count` keeps the remainder from being negative: back from
    // page 0 of 3 is (0 - 1 + 3) % 3 = 2.
    pages[view.content] = (pages[view.content] + direction + count) % count;
    draw(view);
    return true;
  };

  // Starts or stops the timer to suit the current view; it is called after whatever may change the
  // answer. With reduced motion no page turns by itself, but `turnPage` still works.
  const cyclePages = () => {
    const isWanted = view?.autoCycle && !stillness.matches && pageCount(view) > 1;
    if (isWanted) {
      // A running timer is left alone, or frequent updates would put off the next page again and
      // again. The last argument is handed to `turn` as its direction.
      cycle ??= setInterval(turn, PAGE_CYCLE_MS, 1);
      return;
    }
    clearInterval(cycle);
    cycle = undefined;
  };

  new ResizeObserver(scaleStage).observe(root);
  stillness.addEventListener('change', cyclePages);
  // Another font changes the widths and heights that the fitting was based on.
  document.fonts.addEventListener('loadingdone', condense);

  return {
    update(next, look) {
      view = next;
      // Shown before it is drawn: in a hidden root all heights are zero, and nothing would seem to
      // overflow.
      root.hidden = !view;
      if (view) {
        if (view.resetKey !== resetKey) Object.assign(pages, { rotation: 0, 'all-singers': 0 });
        resetKey = view.resetKey;
        branding.update(look.branding ?? {}, look.logo ?? null);
        updateRoomQr(look.roomQrUrl ?? null, look.roomQrTheme ?? 'night');
        draw(view);
      }
      // Also without a view, which stops the timer.
      cyclePages();
    },
    turnPage(direction) {
      if (!turn(direction)) return false;
      // The next page comes by itself only when this one could be read.
      clearInterval(cycle);
      // Has to be cleared too, since `cyclePages` starts a timer only where none is stored.
      cycle = undefined;
      cyclePages();
      return true;
    },
  };
}
