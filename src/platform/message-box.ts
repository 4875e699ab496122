import { readFile } from 'node:fs/promises';
import { extname } from 'node:path';
import type { DrawnMessageBox, MessageBoxRoom } from '../shared/drawn-message-box.ts';
import { isRecord } from '../shared/record.ts';
import type { MessageBox } from './dialogs.ts';
import { askUser } from './dialogs-asking.ts';
import type { AppWindow, Desktop, Rectangle } from './platform.ts';
import type { SystemLayer } from './system-layer.ts';

const width = 460;

async function draw(box: MessageBox, alone: boolean): Promise<DrawnMessageBox> {
  if (box.picture === null) return { ...box, picture: null, alone };
  const type = extname(box.picture).toLowerCase() === '.svg' ? 'image/svg+xml' : 'image/png';
  const picture = `data:${type};base64,${await readFile(box.picture, 'base64')}`;
  return { ...box, picture, alone };
}

function isRoom(value: unknown): value is MessageBoxRoom {
  if (!isRecord(value) || !isRecord(value.screen)) return false;
  const { x, y, width, height } = value.screen;
  return [value.height, x, y, width, height].every((length) => typeof length === 'number');
}

/** In the middle of its screen, a little above half its height, and as high as the text needs. */
function centre(window: AppWindow, { height: pageHeight, screen }: MessageBoxRoom): Rectangle {
  const bounds = window.bounds();
  const frame = bounds.height - window.contentSize().height;
  const height = Math.min(pageHeight + frame, screen.height);
  const x = Math.round(screen.x + (screen.width - bounds.width) / 2);
  const y = Math.round(screen.y + (screen.height - height) / 3);
  return { x, y, width: bounds.width, height };
}

export function createMessageBoxes(layer: SystemLayer, createWindow: Desktop['createWindow']): Desktop['showMessage'] {
  const ask = async (window: AppWindow, drawn: DrawnMessageBox): Promise<number> => {
    const answer = await askUser(layer, window, 'message-box', drawn);
    return typeof answer === 'number' ? answer : drawn.cancel;
  };

  /** A window as high as its text needs, seen only when it is ready. */
  const askAlone = async (box: MessageBox): Promise<number> => {
    const drawn = await draw(box, true);
    const window = await createWindow({
      page: 'system/index.html',
      title: box.title,
      width,
      height: 240,
      position: null,
      background: '#111827',
      shown: 'hidden',
      zoom: 1,
      bridge: null,
      menu: 'none',
    });
    try {
      await window.load();
      const room = await layer.ask(window, 'message-box:room', drawn);
      if (isRoom(room)) await window.setBounds(centre(window, room));
      const answer = ask(window, drawn);
      await window.show(true);
      return await answer;
    } finally {
      await window.destroy();
    }
  };

  return async (parent, box) => (parent?.alive ? ask(parent, await draw(box, false)) : askAlone(box));
}
