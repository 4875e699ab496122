import type { Rectangle, Screen } from '../../platform/platform.ts';

/**
 * Where a window for the singers or the room opens: on the screen it had before, else on the one nearest to the host
 * window that isn't the host's own, else beside the host window. Null: there is no screen.
 */
export function selectSingerDisplay(
  screens: readonly Screen[],
  hostBounds: Rectangle,
  rememberedId: number | null,
): Screen | null {
  const remembered = screens.find((screen) => screen.id === rememberedId);
  if (remembered) return remembered;
  const hostScreen = screenHolding(screens, hostBounds);
  return nearestFirst(screens, hostBounds).find((screen) => screen !== hostScreen) ?? hostScreen;
}

/** The screen with the largest part of a window. */
export function screenHolding(screens: readonly Screen[], bounds: Rectangle): Screen | null {
  let best: Screen | null = null;
  for (const screen of nearestFirst(screens, bounds)) {
    if (!best || overlap(screen.bounds, bounds) > overlap(best.bounds, bounds)) best = screen;
  }
  return best;
}

function nearestFirst(screens: readonly Screen[], bounds: Rectangle): readonly Screen[] {
  return screens.toSorted(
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
