import type { YtDlpChannel } from '../shared/yt-dlp-channel.ts';
import { request } from './members.ts';

/** The outside programs that read, convert and download media. */
export interface MediaToolStatus {
  /** Of our own build; null: there is none for this computer. */
  readonly ytDlpVersion: string | null;
  /** It is here, and is what it should be. */
  readonly ytDlpReady: boolean;
  /** Continues "Install yt-dlp with"; null: one is installed, or we bring it. */
  readonly installYtDlpWith: string | null;
  readonly ffmpeg: boolean;
  readonly ffprobe: boolean;
  /** What can install those that are missing; null: nothing, or none is missing. */
  readonly installWith: 'Homebrew' | 'WinGet' | null;
}

export type MediaToolResult = { readonly ok: true } | { readonly ok: false; readonly error: string };

export const mediaTools = {
  mediaToolStatus: request<readonly [channel: YtDlpChannel], MediaToolStatus>('host:media-tool-status'),
  prepareMediaDownloader: request<readonly [channel: YtDlpChannel], MediaToolResult>('host:prepare-media-downloader'),
  installFfmpeg: request<readonly [], MediaToolResult>('host:install-ffmpeg'),
};
