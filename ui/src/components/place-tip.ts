export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Place {
  readonly left: number;
  readonly top: number;
}

const GAP = 8;

/** Below its anchor and centred on it, above where there is no room, and never out of the window. */
export function placeTip(anchor: DOMRectReadOnly, tip: Size, view: Size): Place {
  const below = anchor.bottom + GAP;
  const centred = anchor.left + (anchor.width - tip.width) / 2;
  return {
    left: Math.max(GAP, Math.min(centred, view.width - tip.width - GAP)),
    top: below + tip.height <= view.height - GAP ? below : Math.max(GAP, anchor.top - tip.height - GAP),
  };
}
