import { follow } from '../../components/live-record.ts';
import { failureText } from '../host/action-runner.ts';
import type { Host } from '../host/host.ts';

type CollectionsHost = Pick<Host, 'bridge' | 'state' | 'notices'>;

/** Playlists and history are long: asked for again only when a song came, went or ended. */
export function followCollections(host: CollectionsHost): void {
  follow(
    host.state,
    ({ show }) => [show?.versions, show?.playback?.generationId],
    ([versions]) => {
      if (versions) void readCollections(host);
      return undefined;
    },
  );
}

/** As they are stored now. Answers come in the order of their questions, so the last one is the newest. */
export async function readCollections({ bridge, state, notices }: CollectionsHost): Promise<void> {
  try {
    state.change({ collections: await bridge.getCollections() });
  } catch (error) {
    notices.show(`Could not load playlists and history: ${failureText(error)}`, 'error');
  }
}
