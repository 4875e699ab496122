import { type DragEvent, type DragEventHandler, useState } from 'react';
import { useHost } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import { moveTurn } from './move-turn.ts';
import styles from './use-turn-drag.module.css';

interface TurnDrag {
  /** Null: none is dragged. */
  readonly draggedId: string | null;
  /** The dragged turn would land above this one; null: nowhere. */
  readonly dropTargetId: string | null;
  /** For the list that holds the turns. */
  readonly handlers: Readonly<
    Record<'onDragStart' | 'onDragOver' | 'onDragLeave' | 'onDrop' | 'onDragEnd', DragEventHandler>
  >;
}

/** A turn is moved by dropping it on the one that it shall come before. `turnIdOf` names the turn under the pointer. */
export function useTurnDrag(turnIdOf: (event: DragEvent) => string | null): TurnDrag {
  const host = useHost();
  const { state } = host;
  const [draggedId, setDraggedId] = useState<string | null>(null);
  const [dropTargetId, setDropTargetId] = useState<string | null>(null);
  const dropTarget = (event: DragEvent) => {
    const id = turnIdOf(event);
    return draggedId === null || draggedId === id || isBusy(state.current) ? null : id;
  };
  const end = () => {
    setDraggedId(null);
    setDropTargetId(null);
  };
  return {
    draggedId,
    dropTargetId,
    handlers: {
      onDragStart(event) {
        const id = turnIdOf(event);
        if (id === null || isBusy(state.current)) return event.preventDefault();
        setDraggedId(id);
        showBesidePointer(event);
        event.dataTransfer.effectAllowed = 'move';
        event.dataTransfer.setData('text/plain', id);
      },
      onDragOver(event) {
        const id = dropTarget(event);
        setDropTargetId(id);
        if (id === null) return;
        event.preventDefault();
        event.dataTransfer.dropEffect = 'move';
      },
      onDragLeave({ currentTarget, relatedTarget }) {
        if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setDropTargetId(null);
      },
      onDrop(event) {
        const [requestId, beforeRequestId] = [draggedId, dropTarget(event)];
        end();
        if (requestId === null || beforeRequestId === null) return;
        event.preventDefault();
        void moveTurn(host, { type: 'moveRequest', requestId, beforeRequestId }, null);
      },
      onDragEnd: end,
    },
  };
}

/** Only the name, below the pointer: a picture of the whole row would cover the place where it will drop. */
function showBesidePointer({ dataTransfer, target }: DragEvent): void {
  const name = target instanceof Element && target.querySelector('strong')?.textContent;
  if (!name) return;
  const picture = document.createElement('div');
  picture.className = styles.picture ?? '';
  picture.append(name);
  document.body.append(picture);
  dataTransfer.setDragImage(picture, -12, -12);
  // The browser draws it right after this event.
  setTimeout(() => picture.remove());
}
