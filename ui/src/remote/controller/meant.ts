import {
  type ControllerItem,
  type ControllerShowView,
  MOST_ITEMS,
  type ModerationAction,
  type TransportAction,
} from '../../../../src/remote/host-controller.ts';

/** What the host has pressed. */
export type Press =
  { readonly action: TransportAction } | { readonly action: ModerationAction; readonly requestId: string };

const isSameShow = (one: ControllerShowView, other: ControllerShowView) =>
  one.showId === other.showId && one.epoch === other.epoch;

/** The show has changed since the host pressed, but not what he pressed for. */
export function isStillMeant(press: Press, seen: ControllerShowView, now: ControllerShowView): boolean {
  if (!isSameShow(seen, now)) return false;
  if ('requestId' in press) {
    const isPressed = ({ id }: ControllerItem) => id === press.requestId;
    return isSameItem(seen.pending.find(isPressed), now.pending.find(isPressed));
  }
  if (seen.playback || now.playback) {
    return seen.playback?.status === now.playback?.status && isSameItem(seen.playback, now.playback);
  }
  return isSameItem(seen.upcoming[0], now.upcoming[0]);
}

/**
 * What the host has pressed for is so by now, whoever has done it: when a connection breaks, the browser may have sent the
 * press twice.
 */
export function hasComeAbout(press: Press, seen: ControllerShowView, now: ControllerShowView): boolean {
  if (!isSameShow(seen, now)) return false;
  switch (press.action) {
    case 'play-pause': {
      const { id } = seen.playback ?? seen.upcoming[0] ?? {};
      return (
        now.playback?.id === id && now.playback?.status === (seen.playback?.status === 'playing' ? 'paused' : 'playing')
      );
    }
    case 'stop':
    case 'skip': {
      const isStopped = (item: ControllerItem | null) => item?.id === seen.playback?.id;
      // Whoever was stopped waits for his turn again.
      return !isStopped(now.playback) && now.upcoming.some(isStopped) === (press.action === 'stop');
    }
    default: {
      const isPressed = (item: ControllerItem | null) => item?.id === press.requestId;
      const isAccepted = [now.playback, ...now.upcoming].some(isPressed);
      if (press.action === 'approve') return isAccepted;
      // Of a long queue the end isn't seen, where another host may have let it in.
      return !isAccepted && now.upcoming.length < MOST_ITEMS && !now.pending.some(isPressed);
    }
  }
}

export function isSameItem(one: ControllerItem | null | undefined, other: ControllerItem | null | undefined): boolean {
  if (!one || !other) return false;
  return (['id', 'title', 'artist', 'singer'] as const).every((key) => one[key] === other[key]);
}
