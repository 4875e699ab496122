/*
 * Draws the waiting turns as a list in which one can be chosen, dragged or given a context menu.
 * The turns come from the host's record, and the choice is written back there, so other views
 * share it. Rows report the height of names shown whole, which feeds the computation of places and
 * moves the rows below. Pointer and keyboard events are handled on the list as a whole and traced
 * back to a turn through the row they came from.
 */
import { type KeyboardEvent, type MouseEvent, useCallback, useMemo, useState } from 'react';
import { ChoiceList } from '../../components/choice-list.tsx';
import { isRow, rowOf } from '../../components/long-list.tsx';
import { EmptyNote } from '../../components/signs.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { QUEUE_SCOPE } from '../host/shortcuts.ts';
import { describeRequest, singersOf } from './describe-request.ts';
import styles from './queue-list.module.css';
import { QueueMenu } from './queue-menu.tsx';
import { QueueRow, waitText } from './queue-row.tsx';
import { turnStatus } from './turn-status.ts';
import { useTurnDrag } from './use-turn-drag.ts';
import { turnPlaces, waitingTurns } from './waiting-turns.ts';

/**
 * Holds the id and not the turn, so that each render looks up the turn as it is now.
 */
interface OpenMenu {
  readonly requestId: string;
  readonly x: number;
  readonly y: number;
}

/** Everyone who waits, in the order in which they will sing. */
export function QueueList() {
  const { state } = useHost();
  const show = useHostState((current) => current.show);
  const settings = useHostState((current) => current.settings);
  const now = useHostState((current) => current.now);
  const turns = useHostState(waitingTurns);
  const [nameHeights, measured] = useNameHeights();
  // The places are computed anew only when the turns or a reported height change, not when the
  // choice or the menu does.
  const places = useMemo(() => turnPlaces(turns, nameHeights), [turns, nameHeights]);
  const chosenId = useHostState((current) => current.selectedRequestId);
  const movedId = useHostState((current) => current.movedRequestId);
  const choose = (selectedRequestId: string) => state.change({ selectedRequestId });

  const [menu, setMenu] = useState<OpenMenu | null>(null);
  // When the turn has left the queue while its menu was open, nothing is found and the menu is no
  // longer drawn.
  const menuTurn = menu && turns.find(({ id }) => id === menu.requestId);
  // An event outside any row gives the index -1, for which an array has no element, so the result
  // is undefined.
  const turnOf = (event: { readonly target: EventTarget }) => turns[rowOf(event.target) ?? -1];
  const openMenu = (event: MouseEvent | KeyboardEvent, x: number, y: number) => {
    const turn = turnOf(event);
    // Leaving before preventDefault keeps the usual behaviour for events that hit no turn.
    if (!turn) return;
    event.preventDefault();
    // The turn is chosen as well, so that the list marks the one the menu is about.
    choose(turn.id);
    setMenu({ requestId: turn.id, x, y });
  };
  const keyDown = (event: KeyboardEvent) => {
    const asksForMenu = event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey);
    // The key must come from the row itself, not from something focusable inside it, such as the
    // note on the wait.
    if (!asksForMenu || !isRow(event.target)) return;
    // A key press has no pointer position, so the menu opens at the upper left corner of the row.
    const { left, top } = event.target.getBoundingClientRect();
    openMenu(event, left, top);
  };

  const { draggedId, dropTargetId, handlers: dragHandlers } = useTurnDrag((event) => turnOf(event)?.id ?? null);

  // This return has to stay below all the hooks, because React needs the same hooks in the same
  // order on each render.
  if (!show || turns.length === 0) {
    return (
      <div className={styles.queue}>
        <EmptyNote>Accepted requests will appear here.</EmptyNote>
      </div>
    );
  }
  return (
    <>
      <ChoiceList
        {...QUEUE_SCOPE}
        label="Singer Rotation"
        className={styles.queue}
        items={turns}
        places={places}
        chosenId={chosenId}
        follows={movedId === chosenId}
        // What the host moves himself goes to its place at once.
        askedFor={movedId === '' ? null : turns}
        onChoose={choose}
        onKeyDown={keyDown}
        onContextMenu={(event) => openMenu(event, event.clientX, event.clientY)}
        {...dragHandlers}
        row={(turn, place) => {
          // QueueRow is memoized and compares its props one by one. It therefore gets texts and
          // flags instead of the turn object, so a row whose values are unchanged can skip
          // drawing.
          const { id, request, preparation, wait } = turn;
          return (
            <QueueRow
              key={id}
              id={id}
              {...singersOf(show, request)}
              title={describeRequest(show, request).title}
              status={turnStatus(show, settings, now, turn)}
              isNext={turn.isNext}
              isWhole={turn.isWhole}
              isMissing={turn.obstacle === 'missing'}
              preparing={preparation?.label ?? null}
              failed={preparation?.failed ?? false}
              wait={waitText(wait)}
              isDragged={id === draggedId}
              isDropTarget={id === dropTargetId}
              onNameHeight={measured}
              {...place}
            />
          );
        }}
      />
      {menu && menuTurn && (
        <QueueMenu turn={menuTurn} turns={turns} x={menu.x} y={menu.y} onClose={() => setMenu(null)} />
      )}
    </>
  );
}

/** Names that are shown whole take as many lines as the width asks for. */
function useNameHeights(): readonly [ReadonlyMap<string, number>, (id: string, height: number) => void] {
  const [heights, setHeights] = useState<ReadonlyMap<string, number>>(new Map());
  // The function must keep its identity: the rows list it among the dependencies of the effect
  // that observes their height, and a new one would set up each observer again.
  const measured = useCallback((id: string, height: number) => {
    // Returning the same map for an unchanged height lets React skip the render, which keeps
    // measuring and drawing from chasing each other. A changed height needs a new map, or the
    // memoized places wouldn't notice it.
    setHeights((before) => (before.get(id) === height ? before : new Map(before).set(id, height)));
  }, []);
  return [heights, measured];
}
