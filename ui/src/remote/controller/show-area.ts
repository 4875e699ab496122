import type { ControllerItem, ControllerShowView } from '../../../../src/remote/host-controller.ts';
import { isSameItem, type Press } from './meant.ts';

interface Row {
  readonly item: ControllerItem;
  readonly element: HTMLElement;
}

export interface ShowArea {
  render(view: ControllerShowView, isBusy: boolean): void;
  block(): void;
}

/**
 * Draws the show. What stays the same keeps its elements: a press or the focus on a button outlasts every change elsewhere.
 */
export function createShowArea(area: HTMLElement, press: (press: Press) => void): ShowArea {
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
  const showUpcoming = keptRows(upcoming, 'No songs queued.', (item) => {
    const row = document.createElement('li');
    row.className = 'line';
    row.append(...lineOf(item));
    return row;
  });
  const showPending = keptRows(pending, 'No requests awaiting approval.', (item) => {
    const row = document.createElement('li');
    const line = document.createElement('p');
    line.className = 'line';
    line.append(...lineOf(item));
    const buttons = (['approve', 'decline'] as const).map((action) => {
      const button = document.createElement('button');
      button.type = 'button';
      button.textContent = action === 'approve' ? 'Approve' : 'Decline';
      button.setAttribute('aria-label', `${button.textContent} ${item.title}`);
      onPress(button, () => press({ action, requestId: item.id }));
      return button;
    });
    row.append(line, ...buttons);
    return row;
  });
  const moderation = () => pending.querySelectorAll<HTMLElement>('button');

  return {
    render(view, isBusy) {
      const { playback } = view;
      stage.classList.toggle('taken', playback !== null);
      playing.replaceChildren(
        ...(playback ? lineOf(playback) : ['No song is playing.']),
        ...(playback?.status === 'paused' ? [' · Paused'] : []),
      );
      playPause.textContent = !playback ? 'Play Next' : playback.status === 'playing' ? 'Pause' : 'Resume';
      showUpcoming(view.upcoming);
      showPending(view.pending);
      setOff(playPause, isBusy || (!playback && view.upcoming.length === 0));
      for (const button of [stop, skip]) setOff(button, isBusy || !playback);
      for (const button of moderation()) setOff(button, isBusy);
    },
    block() {
      for (const button of [playPause, stop, skip, ...moderation()]) setOff(button, true);
    },
  };
}

/** A button that is really disabled would lose the focus. */
function setOff(button: HTMLElement, isOff: boolean): void {
  button.setAttribute('aria-disabled', String(isOff));
}

function onPress(button: HTMLElement, press: () => void): void {
  button.addEventListener('click', () => {
    if (button.getAttribute('aria-disabled') !== 'true') press();
  });
}

/** Gives what fills the list; `empty` stands in it when there is nothing else. */
function keptRows(
  list: HTMLElement,
  empty: string,
  draw: (item: ControllerItem) => HTMLElement,
): (items: readonly ControllerItem[]) => void {
  const note = document.createElement('li');
  note.className = 'empty';
  note.textContent = empty;
  let rows = new Map<string, Row>();
  return (items) => {
    const known = rows;
    rows = new Map(
      items.map((item) => {
        const row = known.get(item.id);
        return [item.id, row && isSameItem(row.item, item) ? row : { item, element: draw(item) }];
      }),
    );
    const elements = items.length === 0 ? [note] : [...rows.values()].map(({ element }) => element);
    for (const element of [...list.children]) if (!elements.includes(element as HTMLElement)) element.remove();
    // Moving an element would end a press on it.
    elements.forEach((element, place) => {
      const other = list.children[place];
      if (other !== element) list.insertBefore(element, other ?? null);
    });
  };
}

/** Title, artist and singer, with a dot between them. */
function lineOf({ title, artist, singer }: ControllerItem): readonly (Node | string)[] {
  const parts: (readonly (Node | string)[])[] = [[nameIn('strong', title)]];
  if (artist !== '') parts.push([nameIn('span', artist)]);
  if (singer !== '') parts.push(['Singer: ', nameIn('b', singer)]);
  return parts.flatMap((part, place) => (place === 0 ? part : [separator(), ...part]));
}

function separator(): HTMLElement {
  const dot = document.createElement('span');
  dot.textContent = ' · ';
  return dot;
}

function nameIn(tag: 'strong' | 'span' | 'b', name: string): HTMLElement {
  const element = document.createElement(tag);
  element.dir = 'auto';
  element.textContent = name;
  return element;
}
