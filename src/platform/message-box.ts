/*
 * Shows a message box and gives the index of the chosen button, by one of two ways. With a living
 * parent the box is drawn inside that window through the dialogs; without one it gets a hidden
 * window of its own, which is measured, placed, shown and at last destroyed. Both ways first let
 * draw put the picture into the data and then pass the reply through answerOf, so a reply that is
 * no number counts as cancel.
 */
import { readFile } from 'node:fs/promises';
import { extname } from 'node:path';
import type { DrawnMessageBox } from '../shared/drawn-message-box.ts';
import type { MessageBox } from './dialogs.ts';
import { askUser, type WindowDialogs } from './dialogs-asking.ts';
import type { Desktop, Rectangle } from './platform.ts';
import type { SystemLayer } from './system-layer.ts';

const width = 460;

/**
 * The picture travels as a data URL; ".SVG" counts as SVG too, and whatever isn't SVG is sent as
 * PNG. A file that can't be read rejects here, before a window has been created.
 */
async function draw(box: MessageBox, alone: boolean): Promise<DrawnMessageBox> {
  if (box.picture === null) return { ...box, alone };
  const type = extname(box.picture).toLowerCase() === '.svg' ? 'image/svg+xml' : 'image/png';
  const picture = `data:${type};base64,${await readFile(box.picture, 'base64')}`;
  return { ...box, picture, alone };
}

/** `centre` gives the place in the middle of the monitor for a window of this size. */
export function createMessageBoxes(
  layer: SystemLayer,
  dialogs: WindowDialogs,
  createWindow: Desktop['createWindow'],
  centre: (size: Pick<Rectangle, 'width' | 'height'>) => Rectangle | null,
): Desktop['showMessage'] {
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
      // The page measures its text alone, but bounds include the frame: with bounds of 270 and a
      // content of 240 the frame is 30, and a text of 300 needs a window of 330.
      const frameHeight = window.bounds().height - window.contentSize().height;
      const height = Number(await layer.ask(window, 'message-box:height', drawn));
      const place = centre({ width, height: height + frameHeight });
      if (place) await window.setBounds(place);
      // The question is put before the window shows, so that the box is there to be seen, but
      // awaited only afterwards; awaited here, it would wait for a user who sees no window.
      const answer = askUser(layer, window, 'message-box', drawn);
      await window.show(true);
      return answerOf(await answer, box);
    } finally {
      // Runs after a failed load or measurement too, so no hidden window is left behind.
      await window.destroy();
    }
  };

  return async (parent, box) => {
    if (!parent?.alive) return askAlone(box);
    return answerOf(await dialogs.ask(parent, 'message-box', await draw(box, false)), box);
  };
}

function answerOf(answer: unknown, { cancel }: MessageBox): number {
  return typeof answer === 'number' ? answer : cancel;
}
