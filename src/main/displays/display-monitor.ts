import type { Monitor, Rectangle } from '../../platform/platform.ts';

/**
 * Where a window for the singers or the room opens: on the monitor it had before, else on the one nearest to the host
 * window that isn't the host's own, else beside the host window. Null: there is no monitor.
 */
export function selectSingerDisplay(
  monitors: readonly Monitor[],
  hostBounds: Rectangle,
  rememberedId: number | null,
): Monitor | null {
  const remembered = monitors.find((monitor) => monitor.id === rememberedId);
  if (remembered) return remembered;
  const hostMonitor = monitorHolding(monitors, hostBounds);
  return nearestFirst(monitors, hostBounds).find((monitor) => monitor !== hostMonitor) ?? hostMonitor;
}

/** The monitor with the largest part of a window. */
export function monitorHolding(monitors: readonly Monitor[], bounds: Rectangle): Monitor | null {
  let best: Monitor | null = null;
  for (const monitor of nearestFirst(monitors, bounds)) {
    if (!best || overlap(monitor.bounds, bounds) > overlap(best.bounds, bounds)) best = monitor;
  }
  return best;
}

function nearestFirst(monitors: readonly Monitor[], bounds: Rectangle): readonly Monitor[] {
  return monitors.toSorted(
    (one, other) => centreDistance(one.bounds, bounds) - centreDistance(other.bounds, bounds) || one.id - other.id,
  );
}

function centreDistance(one: Rectangle, other: Rectangle): number {
  const x = one.x + one.width / 2 - (other.x + other.width / 2);
  const y = one.y + one.height / 2 - (other.y + other.height / 2);
  return x * x + y * y;
}

function overlap(one: Rectangle, other: Rectangle): number {
  const width = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x);
  const height = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y);
  return Math.max(0, width) * Math.max(0, height);
}
