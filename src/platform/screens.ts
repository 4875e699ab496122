import type { DevtoolsSession } from './devtools.ts';
import { reportFault } from './faults.ts';
import type { Rectangle, Screen, Screens } from './platform.ts';
import { createSignal } from './signal.ts';

export interface WatchedScreens extends Screens {
  /** Asks the browser, by way of any living page, and tells what was plugged in or out. */
  refresh(session: DevtoolsSession): Promise<void>;
}

/** What window managers draw around a window, at most. */
const FRAME = { top: 40, sides: 8 };

/** In the middle of the primary screen, and no larger than what is free there. Null: there is no screen. */
export function centreOnPrimary(
  screens: readonly Screen[],
  size: Pick<Rectangle, 'width' | 'height'>,
): Rectangle | null {
  const free = (screens.find(({ primary }) => primary) ?? screens[0])?.workArea;
  if (!free) return null;
  const width = Math.min(size.width, free.width);
  const height = Math.min(size.height, free.height);
  const x = free.x + Math.round((free.width - width) / 2);
  const y = free.y + Math.round((free.height - height) / 2);
  return { x, y, width, height };
}

/** With `framesLieOutside` the place of a window is that of its page alone, and its frame needs room around it. */
export function watchScreens(framesLieOutside: boolean): WatchedScreens {
  const added = createSignal<Screen>(reportFault);
  const removed = createSignal<Screen>(reportFault);
  let screens: readonly Screen[] = [];
  let known = false;
  return {
    all: () => screens,
    added,
    removed,
    async refresh(session) {
      const { screenInfos } = await session.send('Emulation.getScreenInfos');
      const before = screens;
      screens = screenInfos
        .map((info) => ({
          // The system's own ids may be larger than a number can tell apart.
          id: Number(BigInt.asUintN(52, BigInt(info.id))),
          label: info.label,
          bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
          workArea: withoutFrame(
            { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
            framesLieOutside,
          ),
          primary: info.isPrimary,
        }))
        .sort((one, other) => one.bounds.x - other.bounds.x || one.bounds.y - other.bounds.y || one.id - other.id);
      if (known) {
        const isIn = (list: readonly Screen[]) => (screen: Screen) => list.some(({ id }) => id === screen.id);
        for (const screen of before.filter((screen) => !isIn(screens)(screen))) removed.emit(screen);
        for (const screen of screens.filter((screen) => !isIn(before)(screen))) added.emit(screen);
      }
      known = true;
    },
  };
}

function withoutFrame({ x, y, width, height }: Rectangle, framesLieOutside: boolean): Rectangle {
  if (!framesLieOutside) return { x, y, width, height };
  const { top, sides } = FRAME;
  return { x: x + sides, y: y + top, width: width - 2 * sides, height: height - top - sides };
}
