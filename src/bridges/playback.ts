import type { DiscoveredResultSelection } from '../domain/library/online-songs.ts';
import { listener, recordListener, request } from './members.ts';
import type { HostActionResult } from './show.ts';

/** Where the current song is, in seconds. */
export interface TimelineSnapshot {
  /** Null: no song is active. */
  readonly generation: string | null;
  readonly position: number;
  /** 0 until the player knows it. */
  readonly duration: number;
  readonly seekable: boolean;
  readonly seeking: boolean;
}

export interface HostSeekRequest {
  /** Of the song that the host sees. */
  readonly generation: string;
  readonly position: number;
}

export const DRIVE_HANGS = 'The drive with the song doesn’t answer. Check its connection.';

export const playback = {
  /** `meansPlay`: what the button said. Without it a song that plays is paused, and else one starts. */
  playPause: request<readonly [meansPlay?: boolean], HostActionResult>('host:play-pause'),
  playSongNow: request<readonly [song: string | DiscoveredResultSelection], HostActionResult>('host:play-song-now'),
  restartTrack: request<readonly [], HostActionResult>('host:restart-track'),
  getTimeline: request<readonly [], TimelineSnapshot>('host:get-timeline'),
  seek: request<readonly [input: HostSeekRequest], HostActionResult>('host:seek'),
  /** Whether the next song starts by itself after the pause. */
  getAdvance: request<readonly [], boolean>('host:get-advance'),
  onAdvance: listener<readonly [advances: boolean]>('host:advance'),
  /** The generation that plays while its drive doesn't answer; null: none. */
  getHangingSong: request<readonly [], string | null>('host:get-hanging-song'),
  onHangingSong: listener<readonly [generation: string | null]>('host:hanging-song'),
  onTimeline: recordListener<TimelineSnapshot>('host:timeline'),
};
