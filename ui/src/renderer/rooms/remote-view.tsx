/*
 * Lays out the view for taking part from other screens: the internet room when a relay is set,
 * then two foldable parts for the local network. Which parts are open lives in the host state
 * under their titles, so it outlasts this view. A resize observer on each part scrolls it into
 * sight when it grows while the host is at it.
 */
import type { ReactNode } from 'react';
import { Summary } from '../../components/summary.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { ScrollingView } from '../host/scrolling-view.tsx';
import { LanRoomPanel } from './lan-room-panel.tsx';
import { LanSingerScreensPanel } from './lan-singer-screens-panel.tsx';
import { LiveQueuePanel } from './live-queue-panel.tsx';
import styles from './remote-view.module.css';

/** How others in the venue take part from their own screens. */
export function RemoteView() {
  const relayOrigin = useHostState((state) => state.relayOrigin);
  return (
    <ScrollingView title="Dada Rorav">
      {relayOrigin !== null && <LiveQueuePanel relayOrigin={relayOrigin} />}
      <More title="Local Network Room">
        <LanRoomPanel />
      </More>
      <More title="LAN Singer Screens">
        <LanSingerScreensPanel />
      </More>
    </ScrollingView>
  );
}

/** Closed until the host wants it. What grows in it under his hand comes into sight, such as the code of a room that opened. */
function More({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  const { state } = useHost();
  // The title doubles as the key: two parts with the same title would open and close together.
  const isOpen = useHostState(({ openRoomParts }) => openRoomParts.includes(title));
  const remember = (isNowOpen: boolean) => {
    // Taking the title out first keeps it from being listed twice, since the toggle event also
    // comes when a part is drawn open from the start.
    const others = state.current.openRoomParts.filter((part) => part !== title);
    state.change({ openRoomParts: isNowOpen ? [...others, title] : others });
  };
  return (
    <details
      ref={showGrowth}
      className={styles.more}
      open={isOpen}
      onToggle={({ currentTarget }) => remember(currentTarget.open)}
    >
      <Summary>{title}</Summary>
      <div>{children}</div>
    </details>
  );
}

/**
 * Used as a ref, whose returned function React calls when the element goes. It sits outside the
 * component to stay the same function, or each render would detach and observe anew.
 */
function showGrowth(part: HTMLElement | null): (() => void) | undefined {
  if (!part) return;
  let height = part.offsetHeight;
  // An observer also reports once right after it starts. The height is then unchanged, so nothing
  // scrolls.
  const observer = new ResizeObserver(() => {
    const hasGrown = part.offsetHeight > height;
    height = part.offsetHeight;
    // Growth from 200 to 500 pixels scrolls if the pointer or the focus is inside; otherwise the
    // view stays where the host is looking.
    if (hasGrown && part.matches(':hover, :focus-within')) part.scrollIntoView({ block: 'nearest' });
  });
  observer.observe(part);
  return () => observer.disconnect();
}
