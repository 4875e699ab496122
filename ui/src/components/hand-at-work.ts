import { scrollerOf } from './scroll-gaps.ts';

export interface Point {
  readonly x: number;
  readonly y: number;
  /** It was over a list below this one. */
  readonly isBelow: boolean;
}

export interface HandEvents {
  /** It has read what it sees, has left, or uses the keyboard. `point`: where it was last, as long as that counts. */
  rests(point: Point | null): void;
  /** It goes on after a rest. */
  stirs(): void;
}

/** The mouse or the finger, as one list sees it. */
export interface Hand {
  /** It points at the list, or is on its way there: the rows hold still. */
  isNear(): boolean;
  /** Where it was last, over the list or one below it; null: it isn't there yet, or the keyboard is used. */
  point(): Point | null;
  /** Also while the keyboard is used: the mouse lies where it was. */
  isThere(): boolean;
  /** Where the mouse has lain for so long that the host looks elsewhere. */
  forgotten(): Point | null;
  /** They have changed while it rested: it needs the time to see that. */
  lookAgain(): void;
  /** Until it moves again it isn't near. */
  letGo(): void;
  unfollow(): void;
}

/** Nobody sees that rows have moved, and has done something about it, any sooner. */
export const JUST_NOW_MS = 400;
/** Who comes back to a mouse that he had left there has to find out first. */
export const SURPRISE_MS = 1600;

/** So long a host may look at one row before he goes on to the next. */
const REST_MS = 2000;
/** A finger gives no sign before it comes back. */
const FINGER_REST_MS = 4000;
/** Who presses an empty place wants the next one there. */
const EMPTY_REST_MS = 250;
/** Whoever leaves the mouse where it is works elsewhere. */
const LEFT_BEHIND_MS = 10_000;
/** Closer by this much, the hand wants something of the list. */
const TURN = 32;
/** Beyond the edge by less, it hasn't left: it may want the button there. */
const EDGE = 56;
/** Loud music moves a mouse, too. */
const TREMBLE = 3;

export function followHand(listOf: () => HTMLElement | null, { rests, stirs }: HandEvents): Hand {
  let state: 'away' | 'working' | 'resting' = 'away';
  let last: Pick<Point, 'x' | 'y'> | null = null;
  let point: Point | null = null;
  let isFinger = false;
  /** How far away the hand was when it turned towards the list, or from it. */
  let turn = 0;
  let timer = 0;
  let isForgotten = false;
  /** A button that has nothing to do with the list is going down. */
  let pressesElsewhere = false;

  const pointNow = () => (state === 'away' ? null : point);
  const stop = () => {
    clearTimeout(timer);
    state = 'away';
    last = null;
  };
  const leave = () => {
    isForgotten = false;
    if (state === 'away' && !point) return;
    const lastPoint = pointNow();
    point = null;
    stop();
    rests(lastPoint);
  };
  const forget = () => {
    // The rows don't move by it: a gap stays until the next one goes.
    stop();
    isForgotten = true;
  };
  const rest = () => {
    // A finger points at nothing once it is lifted.
    if (!point || isFinger) return leave();
    state = 'resting';
    timer = window.setTimeout(forget, LEFT_BEHIND_MS);
    rests(point);
  };
  const look = (length = isFinger ? FINGER_REST_MS : REST_MS) => {
    state = 'working';
    isForgotten = false;
    clearTimeout(timer);
    timer = window.setTimeout(rest, length);
  };
  const work = () => {
    const hasRested = state === 'resting';
    look();
    if (hasRested) stirs();
  };
  const move = (event: PointerEvent | DragEvent) => {
    if (pressesElsewhere && event.type === 'pointermove' && event.buttons > 0) return;
    pressesElsewhere = false;
    const at = { x: event.clientX, y: event.clientY };
    if (event.type === 'pointermove' && last && Math.hypot(at.x - last.x, at.y - last.y) < TREMBLE) return;
    last = at;
    isFinger = event instanceof PointerEvent && event.pointerType === 'touch';
    const list = listOf();
    if (!list || isBehindDialog(list, event.target)) {
      turn = 0;
      return leave();
    }
    const distance = distanceTo(list, at);
    const isOver = distance === 0 || isOverListBelow(list, event.target);
    if (!isOver && event.type === 'pointerdown') {
      turn = distance;
      pressesElsewhere = true;
      // Nothing closes up before the release: the button would no longer be there.
      if (state !== 'away') look();
      return;
    }
    if (isOver) point = { ...at, isBelow: distance > 0 };
    const isNear = state !== 'away';
    const hasTurned = isNear ? distance > turn + EDGE : distance < turn - TURN;
    turn = hasTurned || isOver ? distance : Math[isNear ? 'min' : 'max'](turn, distance);
    if (isOver || hasTurned !== isNear) work();
    else leave();
    if (event.type === 'pointerdown' && isEmptyPlace(list, event.target)) look(EMPTY_REST_MS);
  };
  const type = ({ target }: Event) => {
    const list = listOf();
    // What is typed into a dialog says nothing about the list behind it.
    if (state === 'away' || (list && isBehindDialog(list, target))) return;
    stop();
    if (point) timer = window.setTimeout(forget, LEFT_BEHIND_MS);
    rests(null);
  };
  /** What is pressed elsewhere may change the list as the host wants it. */
  const press = () => {
    if (pressesElsewhere) leave();
  };
  const following = new AbortController();
  const { signal } = following;
  for (const event of ['pointermove', 'pointerdown', 'dragover'] as const) {
    document.addEventListener(event, move, { capture: true, signal });
  }
  for (const event of ['click', 'change']) document.addEventListener(event, press, { capture: true, signal });
  document.addEventListener('keydown', type, { capture: true, signal });
  document.documentElement.addEventListener('mouseleave', leave, { signal });
  return {
    isNear: () => state !== 'away',
    point: pointNow,
    isThere: () => state !== 'away' || (point !== null && !isForgotten),
    forgotten: () => (isForgotten ? point : null),
    lookAgain() {
      if (state === 'resting') look();
    },
    letGo: leave,
    unfollow() {
      clearTimeout(timer);
      following.abort();
    },
  };
}

function isBehindDialog(list: Element, target: EventTarget | null): boolean {
  const layer = target instanceof Element ? target.closest('dialog, system-layer') : null;
  return layer !== null && !layer.contains(list);
}

/** Whoever was there has gone: screen readers say nothing of it. */
const isEmptyPlace = (list: Element, target: EventTarget | null) =>
  target instanceof Element && target.parentElement === list && target.matches('[aria-hidden=true]');

/** It moves with the list. */
function isOverListBelow(list: Element, target: EventTarget | null): boolean {
  const other = target instanceof Element ? target.closest('ul') : null;
  if (!other || list.compareDocumentPosition(other) !== Node.DOCUMENT_POSITION_FOLLOWING) return false;
  return scrollerOf(other) === scrollerOf(list);
}

/** From what can be seen of the list. */
function distanceTo(list: Element, { x, y }: Pick<Point, 'x' | 'y'>): number {
  const [rows, frame] = [list.getBoundingClientRect(), scrollerOf(list).getBoundingClientRect()];
  const beside = Math.max(rows.left - x, x - rows.right, 0);
  const above = Math.max(rows.top - y, frame.top - y, 0);
  const below = Math.max(y - rows.bottom, y - frame.bottom, 0);
  return Math.hypot(beside, above + below);
}
