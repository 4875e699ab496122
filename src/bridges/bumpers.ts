import { type Bridge, recordListener, request } from './members.ts';

export interface BumperTrack {
  readonly id: string;
  readonly name: string;
  readonly builtIn: boolean;
}

export interface BumperStatus {
  readonly status: 'stopped' | 'starting' | 'playing';
  readonly trackId: string | null;
  /** Another one for each start of a track. */
  readonly generation: string | null;
}

/** The music between songs. */
export interface BumperInfo {
  /** The built-in ones first. */
  readonly tracks: readonly BumperTrack[];
  readonly status: BumperStatus;
  readonly outputReady: boolean;
  /** A song is sung, paused or about to start. */
  readonly karaokeActive: boolean;
  /** Empty: nothing is wrong. */
  readonly error: string;
}

export const bumpers = {
  getBumpers: request<readonly [], BumperInfo>('host:get-bumpers'),
  /** Lets the host choose files. */
  addBumpers: request<readonly [], BumperInfo>('host:add-bumpers'),
  removeBumper: request<readonly [trackId: string], BumperInfo>('host:remove-bumper'),
  startBumper: request<readonly [trackId: string], BumperInfo>('host:start-bumper'),
  stopBumper: request<readonly [], BumperInfo>('host:stop-bumper'),
  onBumperState: recordListener<BumperInfo>('host:bumper-state'),
};

export type BumperBridge = Bridge<typeof bumpers>;
