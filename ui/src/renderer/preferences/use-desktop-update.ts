import { useEffect, useState } from 'react';
import type { DesktopUpdateSnapshot } from '../../../../src/bridges/desktop-updates.ts';
import type { PageBridge } from '../host/page-bridge.ts';

/** What is known of a newer release, and a way to say that something else went wrong. */
export function useDesktopUpdate({ desktopUpdateStatus, onDesktopUpdate }: PageBridge) {
  const [snapshot, setSnapshot] = useState<DesktopUpdateSnapshot>({ phase: 'idle' });
  useEffect(() => {
    // A push is newer than the reply to a question that was asked before it.
    let isReplyWanted = true;
    const end = onDesktopUpdate((pushed) => {
      isReplyWanted = false;
      setSnapshot(pushed);
    });
    desktopUpdateStatus().then(
      (reply) => isReplyWanted && setSnapshot(reply),
      () => {},
    );
    return () => {
      isReplyWanted = false;
      end();
    };
  }, [desktopUpdateStatus, onDesktopUpdate]);
  return [snapshot, setSnapshot] as const;
}
