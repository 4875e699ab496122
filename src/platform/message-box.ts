import { readFile } from 'node:fs/promises';
import { extname } from 'node:path';
import type { DrawnMessageBox } from '../shared/drawn-message-box.ts';
import type { MessageBox } from './dialogs.ts';
import { askUser } from './dialogs-asking.ts';
import type { AppWindow, Desktop, Rectangle } from './platform.ts';
import type { SystemLayer } from './system-layer.ts';

const width = 460;

async function draw(box: MessageBox, alone: boolean): Promise<DrawnMessageBox> {
  if (box.picture === null) return { ...box, alone };
  const type = extname(box.picture).toLowerCase() === '.svg' ? 'image/svg+xml' : 'image/png';
  const picture = `data:${type};base64,${await readFile(box.picture, 'base64')}`;
  return { ...box, picture, alone };
}

/** `centre` gives the place in the middle of the screen for a window of this size. */
export function createMessageBoxes(
  layer: SystemLayer,
  createWindow: Desktop['createWindow'],
  centre: (size: Pick<Rectangle, 'width' | 'height'>) => Rectangle | null,
): Desktop['showMessage'] {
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
      const frameHeight = window.bounds().height - window.contentSize().height;
      const height = Number(await layer.ask(window, 'message-box:height', drawn));
      const place = centre({ width, height: height + frameHeight });
      if (place) await window.setBounds(place);
      const answer = ask(window, drawn);
      await window.show(true);
      return await answer;
    } finally {
      await window.destroy();
    }
  };

  return async (parent, box) => (parent?.alive ? ask(parent, await draw(box, false)) : askAlone(box));
}
