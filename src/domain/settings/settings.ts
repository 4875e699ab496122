import type { ProviderCatalogId } from '../../shared/provider-catalogs.ts';
import type { YtDlpChannel } from '../../shared/yt-dlp-channel.ts';
import type { SongBlacklistEntry } from '../songs/blacklist.ts';
import type { HostLayout, HostLayoutSettings } from './host-layout.ts';
import type {
  AccentColor,
  Appearance,
  AppearanceFont,
  BannerPosition,
  DesktopUpdateMode,
  LogoPosition,
  LyricBackdrop,
  MetadataFormat,
  QueueDisplayContent,
  RotationMode,
  SourceId,
  YouTubeSearchMode,
} from './vocabularies.ts';
import type { MelvaneWorkspaceSettings } from './workspace.ts';

/** Raise it when stored values have to become others: `migrate-settings.ts` changes them. */
export const SETTINGS_VERSION = 4;

export interface SingerQueueSettings {
  readonly showQueueBetweenSongs: boolean;
  readonly showIntermissionPoints: boolean;
  readonly showIntermissionSongsSung: boolean;
  readonly queueDisplayContent: QueueDisplayContent;
  readonly showQueueDisplayPoints: boolean;
  readonly showQueueDisplaySongsSung: boolean;
  readonly queueDisplayLargeText: boolean;
  readonly queueDisplayAutoCycle: boolean;
}

export interface AutomationSettings {
  readonly settingsVersion: typeof SETTINGS_VERSION;
  readonly autoAdvance: boolean;
  readonly bumperOnLaunch: boolean;
  readonly bumperFadeMs: number;
}

/** How the show presents itself on the singer and queue displays. */
export interface SingerBranding {
  readonly melvaneName: string;
  /** In percent. */
  readonly displayLogoSize: number;
  readonly displayLogoPosition: LogoPosition;
  readonly bannerEnabled: boolean;
  readonly bannerText: string;
  readonly bannerPosition: BannerPosition;
  /** Empty: never. */
  readonly bannerExpiresAt: string;
  readonly bannerOnLaunch: boolean;
}

export type SourceVisibility = Readonly<Record<SourceId, boolean>>;

/**
 * Every preference of the host. A record comes only from `parseSettings`.
 *
 * To add one: its type here, its first value in `default-settings.ts`, its check with a sentence in `parse-settings.ts`.
 * Its control belongs to one of the topics in `ui/src/renderer/preferences`, with the words that people may search it by
 * in `preference-sections.ts`. Settings that are already stored take the first value.
 *
 * To remove one, also delete it from what was stored, in `migrate-settings.ts`, and leave it out of `chosen` in
 * `stored-records.test.ts`.
 */
export interface Settings
  extends SingerQueueSettings,
    MelvaneWorkspaceSettings,
    HostLayoutSettings,
    AutomationSettings,
    SingerBranding {
  /** 0 turns the new-track marks off. */
  readonly latestTrackDays: number;
  readonly libraryResultFields: readonly string[];
  readonly libraryDefaultSort: string;
  /** Empty: every enabled source. */
  readonly librarySourceFilters: readonly SourceId[];
  readonly desktopUpdateMode: DesktopUpdateMode;
  readonly includeBuiltInBumpers: boolean;
  readonly mobileRoomDiscovery: boolean;
  readonly applauseEnabled: boolean;
  readonly applauseVolume: number;
  readonly pointsEnabled: boolean;
  readonly sourceVisibility: SourceVisibility;
  readonly appearance: Appearance;
  readonly accentColor: AccentColor;
  readonly fontFamily: AppearanceFont;
  readonly autoApprove: boolean;
  readonly localControlEnabled: boolean;
  readonly localQueueControlEnabled: boolean;
  readonly localPlaybackControlEnabled: boolean;
  readonly rotationMode: RotationMode;
  /** 0: unlimited. */
  readonly maxFutureRequestsPerSinger: number;
  readonly layout: HostLayout;
  readonly metadataFormat: MetadataFormat;
  readonly metadataTemplates: readonly string[];
  readonly masterVolume: number;
  /** Empty: the system's own output. */
  readonly audioOutputId: string;
  readonly autoBumper: boolean;
  readonly autoBumperTrackId: string;
  readonly showNextSingers: boolean;
  readonly showDisplayLogo: boolean;
  readonly singerDisplayFullscreen: boolean;
  readonly lyricBackdrop: LyricBackdrop;
  readonly lyricBackdropFile: string;
  readonly pauseIntervalSeconds: number;
  readonly retainRemoteMedia: boolean;
  readonly karaokeNerdsCacheDirectory: string;
  readonly ytDlpExecutable: string;
  readonly ytDlpChannel: YtDlpChannel;
  readonly providerCatalogEnabled: boolean;
  readonly showUnavailableSources: boolean;
  readonly providerCatalogProfiles: Readonly<Record<ProviderCatalogId, string>>;
  readonly sharedCatalogEnabled: boolean;
  readonly sharedCatalogConfigFile: string;
  readonly ratingProfileConfigFile: string;
  readonly pellaroBridgeConfigFile: string;
  readonly karaokeNerdsAutoCache: boolean;
  readonly karaokeNerdsBrands: readonly string[];
  readonly karaokeNerdsArtists: readonly string[];
  readonly songBlacklist: readonly SongBlacklistEntry[];
  readonly artistBlacklist: readonly string[];
  readonly youtubeSearchEnabled: boolean;
  readonly youtubeSearchMode: YouTubeSearchMode;
  readonly youtubeApprovedChannels: readonly string[];
  readonly youtubeBlockedChannels: readonly string[];
}

/** Only the preferences to change, each with its new value. */
export type SettingsPatch = Partial<Settings>;
