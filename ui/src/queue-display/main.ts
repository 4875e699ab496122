/*
 * Draws the singers' queue from each state that `qmrQueueDisplay` delivers, and turns its pages
 * when the bridge or a key asks for it. `ready` is called last, when all listeners are in place.
 */
import '@fontsource-variable/nunito-sans';
import '../tokens.css';
import './queue-display.css';
import '../window-bridges.ts';
import { pageOfKey } from '../components/queue-pages.ts';
import { showRoomFont } from '../components/room-font.ts';
import { createSingerQueueBoard } from '../components/singer-queue-board.ts';

const board = createSingerQueueBoard(document.querySelector('main') ?? document.body, false);

qmrQueueDisplay.subscribe((state) => {
  showRoomFont(state.fontFamily);
  board.update(state.queue, state);
});
qmrQueueDisplay.onPage(board.turnPage);
addEventListener('keydown', (event) => {
  const direction = pageOfKey(event);
  if (direction && board.turnPage(direction)) event.preventDefault();
});
qmrQueueDisplay.ready();
