import type { ProvenContent } from '../../machine/download-proven-file.ts';
import type { YtDlpChannel } from '../../shared/yt-dlp-channel.ts';

/** Where the builds of yt-dlp come from, and what proves that one is right. */
export interface YtDlpReleases {
  /** Such as "https://releases.example". */
  readonly origin: string;
  /** Where it may send us for the files themselves. */
  readonly assetOrigins: readonly string[];
  /** By the name of the file that we keep it in, such as "stable-2026.11.23-yt-dlp_linux". A build that isn't named here is never fetched. */
  readonly builds: Readonly<Record<string, ProvenContent>>;
}

export interface PinnedYtDlp extends ProvenContent {
  readonly version: string;
  readonly address: string;
  /** Where the address may lead. */
  readonly assetOrigins: readonly string[];
  /** Another one for each version, so that an older one can't be taken for it. */
  readonly file: string;
}

const PINNED: Readonly<Record<YtDlpChannel, { readonly repository: string; readonly version: string }>> = {
  stable: { repository: 'yt-dlp', version: '2026.11.23' },
  nightly: { repository: 'yt-dlp-nightly-builds', version: '2026.11.24.232653' },
};

const ASSETS: Readonly<Record<string, string>> = {
  'win32 x64': 'yt-dlp.exe',
  'darwin x64': 'yt-dlp_macos',
  'darwin arm64': 'yt-dlp_macos',
  'linux x64': 'yt-dlp_linux',
};

/** Null: there is no build for this computer, or nothing to prove it by. */
export function pinnedYtDlp(
  channel: YtDlpChannel,
  releases: YtDlpReleases | null,
  computer = `${process.platform} ${process.arch}`,
): PinnedYtDlp | null {
  const { repository, version } = PINNED[channel];
  const asset = ASSETS[computer];
  const file = `${channel}-${version}-${asset}`;
  const content = releases?.builds[file];
  if (!releases || !asset || !content) return null;
  const address = `${releases.origin}/yt-dlp/${repository}/releases/download/${version}/${asset}`;
  return { ...content, version, address, assetOrigins: releases.assetOrigins, file };
}
