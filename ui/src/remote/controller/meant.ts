import type {
  ControllerItem,
  ControllerShowView,
  ModerationAction,
  TransportAction,
} from '../../../../src/remote/host-controller.ts';

/** What the host has pressed. */
export type Press =
  { readonly action: TransportAction } | { readonly action: ModerationAction; readonly requestId: string };

/** The show has changed since the host pressed, but not what he pressed for. */
export function isStillMeant(press: Press, seen: ControllerShowView, now: ControllerShowView): boolean {
  if (seen.showId !== now.showId || seen.epoch !== now.epoch) return false;
  if ('requestId' in press) {
    const isPressed = ({ id }: ControllerItem) => id === press.requestId;
    return isSameItem(seen.pending.find(isPressed), now.pending.find(isPressed));
  }
  if (seen.playback || now.playback) {
    return seen.playback?.status === now.playback?.status && isSameItem(seen.playback, now.playback);
  }
  return isSameItem(seen.upcoming[0], now.upcoming[0]);
}

export function isSameItem(one: ControllerItem | null | undefined, other: ControllerItem | null | undefined): boolean {
  if (!one || !other) return false;
  return (['id', 'title', 'artist', 'singer'] as const).every((key) => one[key] === other[key]);
}
