/*
 * Shows a code image that leads guests to the room, and nothing when no image results. The link is
 * worked out from the room's status, the host's settings and the relay, then drawn in the current
 * theme. A click opens the link, while a right click or the menu keys open a share menu through
 * the bridge; failures of either end in an error notice.
 */
import { useMemo } from 'react';
import { roomShareUrl } from '../../../../src/domain/settings/workspace.ts';
import { roomQrImage } from '../../components/room-qr.ts';
import { Tooltip } from '../../components/tooltip.tsx';
import { themeOf } from '../host/appearance.ts';
import { useHost, useHostState } from '../host/host.ts';
import { useTold } from '../host/told.ts';
import styles from './room-share-card.module.css';

/** Where guests join, for phones that are held to the host's screen; there only while they can. */
export function RoomShareCard() {
  const { bridge, notices } = useHost();
  const { internetSessions } = bridge;
  const { value: status } = useTold(internetSessions.status, internetSessions.subscribe);
  const theme = useHostState(themeOf);
  // Null when the host has switched the code off or no relay is set.
  const link = useHostState(({ settings, relayOrigin }) =>
    settings.showRoomQr && relayOrigin !== null ? roomShareUrl(status, settings.roomQrUrl, relayOrigin) : null,
  );
  const image = useMemo(() => roomQrImage(link, theme), [link, theme]);
  // Stands below the hooks, as React needs them to run in the same order on each render.
  if (!image) return null;

  // The source tells the bridge whether pointer or keyboard asked for the menu.
  const openMenu = (source: 'mouse' | 'keyboard') => {
    internetSessions.openShareMenu(source).catch(() => notices.show('Could not open the Dada Rorav menu.', 'error'));
  };
  return (
    <div className={styles.card}>
      <Tooltip text="Open Dada Rorav URL">
        <button
          type="button"
          aria-label="Open Dada Rorav URL"
          aria-keyshortcuts="Shift+F10"
          onClick={() =>
            internetSessions.openShareLink().catch(() => notices.show('Could not open the Dada Rorav URL.', 'error'))
          }
          onContextMenu={(event) => {
            // Keeps the browser's own context menu from opening besides this one.
            event.preventDefault();
            openMenu('mouse');
          }}
          onKeyDown={(event) => {
            // Lets through the menu key and Shift+F10. F10 alone, Enter and Space return here and
            // keep their usual effect.
            if (event.key !== 'ContextMenu' && !(event.key === 'F10' && event.shiftKey)) return;
            event.preventDefault();
            openMenu('keyboard');
          }}
        >
          <img src={image} alt="" />
        </button>
      </Tooltip>
    </div>
  );
}
