import { follow } from '../../components/live-record.ts';
import type { Host } from '../host.ts';
import { failureText } from '../shell/action-runner.ts';

/** Playlists and history are long: asked for again only when a song came, went or ended. */
export function followCollections({ bridge, state, notices }: Pick<Host, 'bridge' | 'state' | 'notices'>): void {
  follow(
    state,
    ({ show }) => [show?.versions, show?.playback?.generationId],
    ([versions]) => {
      if (!versions) return;
      let current = true;
      bridge.getCollections().then(
        (collections) => current && state.change({ collections }),
        (error) => notices.show(`Could not load playlists and history: ${failureText(error)}`, 'error'),
      );
      return () => {
        current = false;
      };
    },
  );
}
