import type { DevtoolsSession } from './devtools.ts';
import { reportFault } from './faults.ts';
import type { Monitor, Monitors, Rectangle } from './platform.ts';
import { createSignal } from './signal.ts';

export interface WatchedMonitors extends Monitors {
  /** Asks the browser, by way of any living page, and tells what was plugged in or out. */
  refresh(session: DevtoolsSession): Promise<void>;
}

/** What window managers draw around a window, at most. */
const FRAME = { top: 40, sides: 8 };

/** In the middle of the primary monitor, and no larger than what is free there. Null: there is no monitor. */
export function centreOnPrimary(
  monitors: readonly Monitor[],
  size: Pick<Rectangle, 'width' | 'height'>,
): Rectangle | null {
  const free = (monitors.find(({ primary }) => primary) ?? monitors[0])?.workArea;
  if (!free) return null;
  const width = Math.min(size.width, free.width);
  const height = Math.min(size.height, free.height);
  const x = free.x + Math.round((free.width - width) / 2);
  const y = free.y + Math.round((free.height - height) / 2);
  return { x, y, width, height };
}

/** With `framesLieOutside` the place of a window is that of its page alone, and its frame needs room around it. */
export function watchMonitors(framesLieOutside: boolean): WatchedMonitors {
  const added = createSignal<Monitor>(reportFault);
  const removed = createSignal<Monitor>(reportFault);
  let monitors: readonly Monitor[] = [];
  let known = false;
  return {
    all: () => monitors,
    added,
    removed,
    async refresh(session) {
      const { screenInfos } = await session.send('Emulation.getScreenInfos');
      const before = monitors;
      monitors = screenInfos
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
        const isIn = (list: readonly Monitor[]) => (monitor: Monitor) => list.some(({ id }) => id === monitor.id);
        for (const monitor of before.filter((monitor) => !isIn(monitors)(monitor))) removed.emit(monitor);
        for (const monitor of monitors.filter((monitor) => !isIn(before)(monitor))) added.emit(monitor);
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
