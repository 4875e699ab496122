/*
 * Offers the actions for one waiting turn at the point where the menu was asked for. Each item
 * closes the menu and then acts through the host: by a command, a dialog, or a new attempt to
 * prepare the song. Items are disabled by the status of the request and, except for the singer's
 * availability, while the host is busy.
 */
import { isQueued, isUpcoming } from '../../../../src/domain/show/request-status.ts';
import { Menu, MenuItem } from '../../components/menu.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import { moveTurn } from './move-turn.ts';
import { showSinger } from './singer-actions.ts';
import type { WaitingTurn } from './waiting-turns.ts';

export interface QueueMenuProps {
  /**
   * The turn as it is in the current rotation; its request supplies the ids that the commands
   * carry.
   */
  readonly turn: WaitingTurn;
  /** The whole rotation. */
  readonly turns: readonly WaitingTurn[];
  /**
   * Window coordinates, as they come from the pointer or from the row's corner.
   */
  readonly x: number;
  readonly y: number;
  readonly onClose: () => void;
}

const ROOM = { width: 240, height: 230 };

/** What can be done with one turn of the rotation. */
export function QueueMenu({ turn: { request, preparation }, turns, x, y, onClose }: QueueMenuProps) {
  const host = useHost();
  const busy = useHostState(isBusy);
  // The first turn other than this one, because a request can't be placed before itself. With A,
  // B, C waiting, C goes before A, and for A the answer is B, which leaves it in front. A turn
  // that waits alone gets null.
  const first = turns.find(({ id }) => id !== request.id)?.id ?? null;
  const canMove = !busy && isQueued(request.status);

  // Wraps an action into a click handler. The menu closes first, so it is gone before a dialog
  // opens, and it doesn't wait for the action to finish.
  const choose = (act: () => unknown) => () => {
    onClose();
    act();
  };
  // The request lands directly before the given one; null puts it at the end.
  const move = (beforeRequestId: string | null) =>
    choose(() => moveTurn(host, { type: 'moveRequest', requestId: request.id, beforeRequestId }, null));
  /** Its turn says how far the song is: no other words are needed. */
  const retry = () =>
    host.runAction(async () => {
      // Success is reduced to a bare `ok`, while a refusal is handed on whole, so that its error
      // reaches runAction.
      const reply = await host.bridge.prepareSong(request.versionId);
      return reply.ok ? { ok: true } : reply;
    }, null);
  return (
    <Menu label="Queued request actions" x={x} y={y} room={ROOM} onClose={onClose}>
      {preparation?.canRetry && (
        <MenuItem disabled={busy} onClick={choose(retry)}>
          Retry song preparation
        </MenuItem>
      )}
      <MenuItem
        disabled={busy || !isUpcoming(request.status)}
        onClick={choose(() => host.openDialog('editRequest', { requestId: request.id }))}
      >
        Edit track or singer…
      </MenuItem>
      <hr />
      <MenuItem disabled={!canMove} onClick={move(first)}>
        Move to first waiting
      </MenuItem>
      <MenuItem disabled={!canMove} onClick={move(null)}>
        Move to last waiting
      </MenuItem>
      <hr />
      <MenuItem disabled={request.singerId === null} onClick={choose(() => showSinger(host, request.singerId ?? ''))}>
        Singer availability…
      </MenuItem>
      <MenuItem
        disabled={busy}
        onClick={choose(() => host.sendCommand({ type: 'removeRequest', requestId: request.id }, null))}
      >
        Remove request
      </MenuItem>
    </Menu>
  );
}
