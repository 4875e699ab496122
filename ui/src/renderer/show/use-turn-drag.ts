import { type DragEvent, type DragEventHandler, useRef, useState } from 'react';
import { useHost } from '../host.ts';
import { isBusy } from '../shell/host-state.ts';

interface TurnDrag {
  /** The dragged turn would land above this one; null: nowhere. */
  readonly dropTargetId: string | null;
  /** For the list that holds the turns. */
  readonly handlers: Readonly<
    Record<'onDragStart' | 'onDragOver' | 'onDragLeave' | 'onDrop' | 'onDragEnd', DragEventHandler>
  >;
}

/** A turn is moved by dropping it on the one that it shall come before. `turnIdOf` names the turn under the pointer. */
export function useTurnDrag(turnIdOf: (event: DragEvent) => string | null): TurnDrag {
  const { state, sendCommand } = useHost();
  const dragged = useRef<string | null>(null);
  const [dropTargetId, setDropTargetId] = useState<string | null>(null);
  const dropTarget = (event: DragEvent) => {
    const id = turnIdOf(event);
    return dragged.current === null || dragged.current === id || isBusy(state.current) ? null : id;
  };
  const end = () => {
    dragged.current = null;
    setDropTargetId(null);
  };
  return {
    dropTargetId,
    handlers: {
      onDragStart(event) {
        const id = turnIdOf(event);
        if (id === null || isBusy(state.current)) return event.preventDefault();
        dragged.current = id;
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
        const [requestId, beforeRequestId] = [dragged.current, dropTarget(event)];
        end();
        if (requestId === null || beforeRequestId === null) return;
        event.preventDefault();
        void sendCommand({ type: 'moveRequest', requestId, beforeRequestId }, null);
      },
      onDragEnd: end,
    },
  };
}
