import { type DragEvent, type KeyboardEvent, type MouseEvent, useRef, useState } from 'react';
import { EmptyNote } from '../../components/signs.tsx';
import { useHost, useHostState } from '../host.ts';
import { isBusy } from '../shell/host-state.ts';
import { QUEUE_SCOPE } from '../shell/keyboard.ts';
import { ChoiceList, isRow, rowOf } from './choice-list.tsx';
import { describeRequest } from './describe-request.ts';
import styles from './queue-list.module.css';
import { QueueMenu } from './queue-menu.tsx';
import { QueueRow, waitText } from './queue-row.tsx';
import { turnStatus } from './turn-status.ts';
import { turnPlaces, waitingTurns } from './waiting-turns.ts';

interface OpenMenu {
  readonly requestId: string;
  readonly x: number;
  readonly y: number;
}

/** Everyone who waits, in the order in which they will sing. */
export function QueueList() {
  const { state, sendCommand } = useHost();
  const show = useHostState((current) => current.show);
  const settings = useHostState((current) => current.settings);
  const now = useHostState((current) => current.now);
  const turns = useHostState(waitingTurns);
  const places = useHostState(turnPlaces);
  const chosenId = useHostState((current) => current.selectedRequestId);
  const choose = (selectedRequestId: string) => state.change({ selectedRequestId });

  const [menu, setMenu] = useState<OpenMenu | null>(null);
  const menuTurn = menu && turns.find(({ id }) => id === menu.requestId);
  const turnOf = (event: { readonly target: EventTarget }) => turns[rowOf(event.target) ?? -1];
  const openMenu = (event: MouseEvent | KeyboardEvent, x: number, y: number) => {
    const turn = turnOf(event);
    if (!turn) return;
    event.preventDefault();
    choose(turn.id);
    setMenu({ requestId: turn.id, x, y });
  };
  const keyDown = (event: KeyboardEvent) => {
    const asksForMenu = event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey);
    if (!asksForMenu || !(event.target instanceof Element) || !isRow(event.target)) return;
    const { left, top } = event.target.getBoundingClientRect();
    openMenu(event, left, top);
  };

  const dragged = useRef<string | null>(null);
  const [dropTargetId, setDropTargetId] = useState<string | null>(null);
  /** The turn that the dragged one would land above. */
  const dropTarget = (event: DragEvent) => {
    const turn = turnOf(event);
    const isTaken = turn && dragged.current !== null && dragged.current !== turn.id && !isBusy(state.current);
    return isTaken ? turn.id : null;
  };
  const dragStart = (event: DragEvent) => {
    const turn = turnOf(event);
    if (!turn || isBusy(state.current)) return event.preventDefault();
    dragged.current = turn.id;
    event.dataTransfer.effectAllowed = 'move';
    event.dataTransfer.setData('text/plain', turn.id);
  };
  const dragOver = (event: DragEvent) => {
    const id = dropTarget(event);
    setDropTargetId(id);
    if (id === null) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
  };
  const dragLeave = ({ currentTarget, relatedTarget }: DragEvent) => {
    if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setDropTargetId(null);
  };
  const drop = (event: DragEvent) => {
    const beforeRequestId = dropTarget(event);
    const requestId = dragged.current;
    dragEnd();
    if (beforeRequestId === null || requestId === null) return;
    event.preventDefault();
    void sendCommand({ type: 'moveRequest', requestId, beforeRequestId }, null);
  };
  const dragEnd = () => {
    dragged.current = null;
    setDropTargetId(null);
  };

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
        onChoose={choose}
        onKeyDown={keyDown}
        onContextMenu={(event) => openMenu(event, event.clientX, event.clientY)}
        onDragStart={dragStart}
        onDragOver={dragOver}
        onDragLeave={dragLeave}
        onDrop={drop}
        onDragEnd={dragEnd}
        row={({ id, request, preparation, wait }, place) => {
          const { singer, title } = describeRequest(show, request);
          const { text: status, isNext } = turnStatus(show, settings, now, request);
          return (
            <QueueRow
              key={id}
              singer={singer}
              title={title}
              status={status}
              isNext={isNext}
              preparing={preparation?.label ?? null}
              failed={preparation?.failed ?? false}
              wait={waitText(wait)}
              isDropTarget={id === dropTargetId}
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
