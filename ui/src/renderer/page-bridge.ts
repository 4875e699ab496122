import type { HostBridge } from '../../../src/bridges/host-bridge.ts';
import type { ProviderPreparationStatus } from './show/song-preparation.ts';

/** As far as starting and stopping the room needs it. */
export interface RoomCodes {
  readonly state: string;
  readonly suggestedSlug: string | null;
  readonly slug: string | null;
}

/** A karaoke provider, as far as the songs in the queue need it. */
interface SongPreparer {
  preparations(): Promise<readonly ProviderPreparationStatus[]>;
  retry(versionId: string): Promise<void>;
}

export interface BumperTrack {
  readonly id: string;
  readonly name: string;
  readonly builtIn: boolean;
}

/** The music between songs. */
export interface BumperInfo {
  /** The built-in ones first. */
  readonly tracks: readonly BumperTrack[];
  readonly status: {
    readonly status: 'stopped' | 'starting' | 'playing';
    readonly trackId: string | null;
    readonly generation: string | null;
  };
  readonly outputReady: boolean;
  /** A song is sung, paused or about to start. */
  readonly karaokeActive: boolean;
  /** Empty: nothing is wrong. */
  readonly error: string;
}

export interface BumperMembers {
  getBumpers(): Promise<BumperInfo>;
  onBumperState(callback: (info: BumperInfo) => void): () => void;
  addBumpers(): Promise<BumperInfo>;
  removeBumper(trackId: string): Promise<BumperInfo>;
  startBumper(trackId: string): Promise<BumperInfo>;
  stopBumper(): Promise<BumperInfo>;
}

/**
 * What comes to `qmr` with a later capability, as far as this page uses it. While a member is absent, so is everything
 * that needs it. Once its channel stands in `src/bridges`, its line here goes.
 */
interface LaterMembers extends BumperMembers {
  getLocalControlStatus(): Promise<unknown>;
  readonly applause: object;
  readonly singerScreens: object;
  readonly internetSessions: { status(): Promise<RoomCodes>; toggle(): Promise<void> };
  readonly youtubeDownloads: { start(versionId: string): Promise<unknown> };
  readonly karaFun: SongPreparer;
  readonly partyTyme: SongPreparer;
}

export type PageBridge = HostBridge & Partial<LaterMembers>;
