/*
 * Draws the controller's view into elements that the page already has, and turns clicks into a
 * `Press`. The two lists go through `keptRows`, which decides what is redrawn and when rows may
 * move. `setOff` only marks a button and `onPress` reads that mark at each click, so the two
 * belong together: with a plain click listener, a button would still act while it is off.
 */
import type { ControllerItem, ControllerShowView } from '../../../../src/remote/host-controller.ts';
import { keptRows } from './kept-rows.ts';
import type { Press } from './meant.ts';

export interface ShowArea {
  render(view: ControllerShowView, isBusy: boolean): void;
  block(): void;
}

/**
 * Draws the show. What stays the same keeps its elements: a press or the focus on a button outlasts every change elsewhere.
 * `missed`: the host has pressed what was another request when he aimed.
 */
export function createShowArea(area: HTMLElement, press: (press: Press) => void, missed: () => void): ShowArea {
  const find = (id: string) => {
    const element = area.querySelector<HTMLElement>(`#${id}`);
    if (!element) throw new Error(`The page has no "${id}".`);
    return element;
  };
  const [stage, playing, upcoming, pending] = ['stage', 'playing', 'upcoming', 'pending'].map(find) as [
    HTMLElement,
    HTMLElement,
    HTMLElement,
    HTMLElement,
  ];
  const [playPause, stop, skip] = ['play-pause', 'stop', 'skip'].map(find) as [HTMLElement, HTMLElement, HTMLElement];
  onPress(playPause, () => press({ action: 'play-pause' }));
  onPress(stop, () => press({ action: 'stop' }));
  onPress(skip, () => {
    if (confirm('Skip the current song?')) press({ action: 'skip' });
  });
  const upcomingRows = keptRows(upcoming, 'No songs queued.', (item) => {
    const row = document.createElement('li');
    row.className = 'line';
    row.append(...lineOf(item));
    return row;
  });
  // A new row takes the value of the last call. It starts as true, so nothing can be approved
  // before a view has been rendered.
  let isModerationOff = true;
  const pendingRows = keptRows(pending, 'No requests awaiting approval.', (item) => {
    const row = document.createElement('li');
    const line = document.createElement('p');
    line.className = 'line';
    line.append(...lineOf(item));
    const buttons = (['approve', 'decline'] as const).map((action) => {
      const button = document.createElement('button');
      button.type = 'button';
      button.textContent = action === 'approve' ? 'Approve' : 'Decline';
      button.setAttribute('aria-label', `${button.textContent} ${item.title}`);
      // It may have waited while the others changed.
      setOff(button, isModerationOff);
      onPress(button, (event) => {
        // Asked once for each click, as the question also forgets when the finger came down.
        if (pendingRows.hasJustMoved(row, event)) missed();
        else press({ action, requestId: item.id });
      });
      return button;
    });
    row.append(line, ...buttons);
    return row;
  });
  const setModerationOff = (isOff: boolean) => {
    isModerationOff = isOff;
    for (const button of pending.querySelectorAll<HTMLElement>('button')) setOff(button, isOff);
  };

  return {
    render(view, isBusy) {
      const { playback } = view;
      // The stage and the upcoming songs may grow or shrink and push the requests along. Changed
      // outside of this, they would move rows without `hasJustMoved` knowing.
      pendingRows.whileMoving(() => {
        stage.classList.toggle('taken', playback !== null);
        playing.replaceChildren(
          ...(playback ? lineOf(playback) : ['No song is playing.']),
          ...(playback?.status === 'paused' ? [' · Paused'] : []),
        );
        upcomingRows.show(view.upcoming);
        pendingRows.show(view.pending);
      });
      playPause.textContent = !playback ? 'Play Next' : playback.status === 'playing' ? 'Pause' : 'Resume';
      // With no song playing it starts the next one, so it stays on as long as somebody is queued.
      setOff(playPause, isBusy || (!playback && view.upcoming.length === 0));
      for (const button of [stop, skip]) setOff(button, isBusy || !playback);
      // Comes after the rows are shown, so that those just drawn get the new value as well.
      setModerationOff(isBusy);
    },
    block() {
      // What was last drawn stays readable; only the buttons go off, until the next `render`.
      for (const button of [playPause, stop, skip]) setOff(button, true);
      setModerationOff(true);
    },
  };
}

/** A button that is really disabled would lose the focus. */
function setOff(button: HTMLElement, isOff: boolean): void {
  button.setAttribute('aria-disabled', String(isOff));
}

function onPress(button: HTMLElement, press: (event: MouseEvent) => void): void {
  button.addEventListener('click', (event) => {
    if (button.getAttribute('aria-disabled') !== 'true') press(event);
  });
}

/** Title, artist and singer, with a dot between them. */
function lineOf({ title, artist, singer }: ControllerItem): readonly (Node | string)[] {
  // Each part brings its own dot unless it is the first, so an empty artist leaves no double one:
  // title 'A', no artist and singer 'Mo' give "A · Singer: Mo".
  const parts: (readonly (Node | string)[])[] = [[nameIn('strong', title)]];
  if (artist !== '') parts.push([nameIn('span', artist)]);
  if (singer !== '') parts.push(['Singer: ', nameIn('b', singer)]);
  return parts.flatMap((part, place) => (place === 0 ? part : [separator(), ...part]));
}

/**
 * Makes a new one each time, since an element can stand in only one place.
 */
function separator(): HTMLElement {
  const dot = document.createElement('span');
  dot.textContent = ' · ';
  return dot;
}

function nameIn(tag: 'strong' | 'span' | 'b', name: string): HTMLElement {
  const element = document.createElement(tag);
  // Each name finds its own direction, so a right-to-left title doesn't reorder what stands beside
  // it.
  element.dir = 'auto';
  element.textContent = name;
  return element;
}
