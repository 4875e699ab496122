import type { HostBridge } from '../../../../src/bridges/host-bridge.ts';
import type { ProviderPreparationStatus } from '../show/song-preparation.ts';

/** A karaoke provider, as far as the songs in the queue need it. */
interface SongPreparer {
  preparations(): Promise<readonly ProviderPreparationStatus[]>;
  retry(versionId: string): Promise<void>;
}

/**
 * What comes to `qmr` with a later capability, as far as this page uses it. While a member is absent, so is everything
 * that needs it. Once its channel stands in `src/bridges`, its line here goes.
 */
interface LaterMembers {
  getLocalControlStatus(): Promise<unknown>;
  readonly youtubeDownloads: { start(versionId: string): Promise<unknown> };
  readonly karaFun: SongPreparer;
  readonly partyTyme: SongPreparer;
}

export type PageBridge = HostBridge & Partial<LaterMembers>;
