import { type AudienceOutput, absentAudienceOutput } from './audience/audience-output.ts';
import { absentBumperMusic, type BumperMusic } from './bumpers/bumper-music.ts';
import { absentLocalControl, type LocalControl } from './control/local-control.ts';
import { absentDesktopUpdates, type DesktopUpdates } from './desktop-updates/desktop-updates.ts';
import { absentQueueDisplay, type QueueDisplay } from './displays/queue-display.ts';
import { absentMediaReview, type MediaReview } from './library/files/media-review.ts';
import { absentLibraryImports, type LibraryImports } from './library/import/library-imports.ts';
import { absentLyricPairImport, type LyricPairImport } from './library/lyric-pairs/lyric-pair-import.ts';
import { MediaChecks } from './media/media-checks.ts';
import { absentPlaybackStart, type PlaybackStart } from './playback/playback-start.ts';
import { absentPlaybackTimeline, type PlaybackTimeline } from './playback/playback-timeline.ts';
import { absentShowAutomation, type ShowAutomation } from './playback/show-automation.ts';
import { absentTrackAdjustments, type TrackAdjustments } from './playback/track-adjustments.ts';
import { absentTransportActions, type TransportActions } from './playback/transport-actions.ts';
import { absentKaraokeProviders, type KaraokeProviders } from './providers/karaoke-providers.ts';
import { absentInternetRoom, type InternetRoom } from './rooms/internet-room.ts';
import { absentLanRoom, type LanRoom } from './rooms/lan-room.ts';
import { absentLocalShowPresence, type LocalShowPresence } from './rooms/local-show-presence.ts';
import { absentRemoteController, type RemoteController } from './rooms/remote-controller.ts';
import { absentSingerScreens, type SingerScreens } from './rooms/singer-screens.ts';
import { absentConfigurationTransfer, type ConfigurationTransfer } from './sessions/configuration-transfer.ts';
import { absentExports, type Exports } from './sessions/exports.ts';
import { absentSessionFiles, type SessionFiles } from './sessions/session-files.ts';
import { absentShowReports, type ShowReports } from './sessions/show-reports.ts';
import { absentSongSources, type SongSources } from './sources/song-sources.ts';
import { absentTemporaryMedia, type TemporaryMedia } from './sources/temporary-media.ts';
import { absentVideoDownloads, type VideoDownloads } from './sources/video-downloads.ts';
import { UnderWay } from './under-way.ts';
import { absentDocumentation, type Documentation } from './windows/documentation.ts';

/** One of each: what the start builds, the preferences steer, the menu offers and the shutdown ends. */
export interface Services {
  underWay: UnderWay;
  showAutomation: ShowAutomation;
  playbackStart: PlaybackStart;
  playbackTimeline: PlaybackTimeline;
  transportActions: TransportActions;
  bumperMusic: BumperMusic;
  trackAdjustments: TrackAdjustments;
  audienceOutput: AudienceOutput;
  queueDisplay: QueueDisplay;
  libraryImports: LibraryImports;
  lyricPairImport: LyricPairImport;
  mediaReview: MediaReview;
  mediaChecks: MediaChecks;
  internetRoom: InternetRoom;
  lanRoom: LanRoom;
  localShowPresence: LocalShowPresence;
  remoteController: RemoteController;
  singerScreens: SingerScreens;
  songSources: SongSources;
  videoDownloads: VideoDownloads;
  temporaryMedia: TemporaryMedia;
  karaokeProviders: KaraokeProviders;
  localControl: LocalControl;
  sessionFiles: SessionFiles;
  exports: Exports;
  configurationTransfer: ConfigurationTransfer;
  showReports: ShowReports;
  desktopUpdates: DesktopUpdates;
  documentation: Documentation;
}

/** Where the start begins; each capability then takes its place. */
export function absentServices(): Services {
  return {
    underWay: new UnderWay(),
    showAutomation: absentShowAutomation,
    playbackStart: absentPlaybackStart,
    playbackTimeline: absentPlaybackTimeline,
    transportActions: absentTransportActions,
    bumperMusic: absentBumperMusic,
    trackAdjustments: absentTrackAdjustments,
    audienceOutput: absentAudienceOutput,
    queueDisplay: absentQueueDisplay,
    libraryImports: absentLibraryImports,
    lyricPairImport: absentLyricPairImport,
    mediaReview: absentMediaReview,
    mediaChecks: new MediaChecks(),
    internetRoom: absentInternetRoom,
    lanRoom: absentLanRoom,
    localShowPresence: absentLocalShowPresence,
    remoteController: absentRemoteController,
    singerScreens: absentSingerScreens,
    songSources: absentSongSources,
    videoDownloads: absentVideoDownloads,
    temporaryMedia: absentTemporaryMedia,
    karaokeProviders: absentKaraokeProviders,
    localControl: absentLocalControl,
    sessionFiles: absentSessionFiles,
    exports: absentExports,
    configurationTransfer: absentConfigurationTransfer,
    showReports: absentShowReports,
    desktopUpdates: absentDesktopUpdates,
    documentation: absentDocumentation,
  };
}
