import type { DevtoolsSession } from './devtools.ts';
import { reportFault } from './faults.ts';
import type { Screen, Screens } from './platform.ts';
import { createSignal } from './signal.ts';

export interface WatchedScreens extends Screens {
  /** Asks the browser, by way of any living page, and tells what was plugged in or out. */
  refresh(session: DevtoolsSession): Promise<void>;
}

export function watchScreens(): WatchedScreens {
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
          workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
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
