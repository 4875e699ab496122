/*
 * Makes the services of the main process and ties them together. Many of them need each other, so
 * they receive one shared object that is still empty while they are being made and is filled in a
 * single step at the end. A few are made ahead of the rest, because others take them, or something
 * they offer, directly as an argument. After `createServices` returns, a service finds the others
 * by reading that shared object at the moment of use.
 */
import { type AudienceOutput, createAudienceOutput } from './audience/audience-output.ts';
import { type BumperMusic, createBumperMusic } from './bumpers/bumper-music.ts';
import { createLocalControl, type LocalControl } from './control/local-control.ts';
import { createDesktopUpdates, type DesktopUpdates } from './desktop-updates/desktop-updates.ts';
import { createQueueDisplay, type QueueDisplay } from './displays/queue-display.ts';
import { EmbeddedMetadata } from './library/embedded-metadata.ts';
import { createMediaReview, type MediaReview } from './library/files/media-review.ts';
import { createLibraryImports, type LibraryImports } from './library/import/library-imports.ts';
import { LyricPairImport } from './library/lyric-pairs/lyric-pair-import.ts';
import type { SongFileCheck } from './media/check-song-file.ts';
import { MediaChecks } from './media/media-checks.ts';
import { createPlaybackServices, type PlaybackServices } from './playback/playback-services.ts';
import { createTrackAdjustments, type TrackAdjustments } from './playback/track-adjustments.ts';
import { type ApplyPreferences, createPreferencesApplication } from './preferences/apply-preferences.ts';
import { createMediaFolders, type MediaFolders } from './preparation/media-folders.ts';
import { createSongPreparation, type SongPreparation } from './preparation/song-preparation.ts';
import { createMediaTools, type MediaTools } from './programs/media-tools.ts';
import { createKaraokeProviders, type KaraokeProviders } from './providers/karaoke-providers.ts';
import { RemoteHostController } from './rooms/controller/remote-host-controller.ts';
import { createRemoteAuthority, type RemoteAuthority } from './rooms/guests/remote-authority.ts';
import { createInternetRoom, type InternetRoom } from './rooms/internet-room.ts';
import { createLanRoom, type LanRoom } from './rooms/lan-room.ts';
import { createSingerScreens, type SingerScreens } from './rooms/mirror/singer-screens.ts';
import { createLocalShowPresence, type LocalShowPresence } from './rooms/presence/local-show-presence.ts';
import type { Running } from './running.ts';
import { type ConfigurationTransfer, createConfigurationTransfer } from './sessions/configuration-transfer.ts';
import { createExports, type Exports } from './sessions/exports.ts';
import { createSessionFiles, type SessionFiles } from './sessions/session-files.ts';
import { createShowReports, type ShowReports } from './sessions/show-reports.ts';
import { createHostCommands, type ExecuteHostCommand } from './show/execute-host-command.ts';
import { CommunityCatalog } from './sources/community/community-catalog.ts';
import { createFoundSongs, type FoundSongs } from './sources/found-songs.ts';
import { createGuestSources } from './sources/guest-sources.ts';
import { createProviderCatalogs, type ProviderCatalogs } from './sources/provider-catalogs.ts';
import { SongRatings } from './sources/song-ratings.ts';
import { createSongSources, type SongSources } from './sources/song-sources.ts';
import { createVideoDownloads, type VideoDownloads } from './sources/youtube/downloads/video-downloads.ts';
import { YouTubePlayer } from './sources/youtube/youtube-player.ts';
import { YouTubeSearch } from './sources/youtube/youtube-search.ts';
import { UnderWay } from './under-way.ts';
import { createDocumentation, type Documentation } from './windows/documentation.ts';

/**
 * One of each.
 *
 * To add one: its type and its name in the list, and its making in `createServices`. It gets `running`, and
 * of the other services those that it names (`Uses<'bumperMusic' | …>`). What has something to end offers `shutdown()`, and
 * `end-services.ts` asks how long that may take.
 */
export interface Services extends PlaybackServices {
  /**
   * One instance for all: the lyric pair import, library imports, exports, show reports, local
   * show presence and playback services are handed this same object, so what they note in it comes
   * together in one place.
   */
  underWay: UnderWay;
  mediaChecks: MediaChecks;
  mediaFolders: MediaFolders;
  /**
   * Gets its suppliers of songs under the keys `youtube`, `karafun` and `partytyme`, the same
   * three under which `foundSongs` gets its lookups.
   */
  preparation: SongPreparation;
  foundSongs: FoundSongs;
  providerCatalogs: ProviderCatalogs;
  executeHostCommand: ExecuteHostCommand;
  queueDisplay: QueueDisplay;
  trackAdjustments: TrackAdjustments;
  /**
   * The step behind `Running.changeSettings`, which calls it inside the settings queue with the
   * complete merged preferences. A call from elsewhere would have to take its turn in that queue
   * too.
   */
  applyPreferences: ApplyPreferences;
  /**
   * Shares the conversion of `lyricPairImport`, which therefore has to exist first.
   */
  libraryImports: LibraryImports;
  lyricPairImport: LyricPairImport;
  mediaReview: MediaReview;
  embeddedMetadata: EmbeddedMetadata;
  mediaTools: MediaTools;
  exports: Exports;
  showReports: ShowReports;
  bumperMusic: BumperMusic;
  audienceOutput: AudienceOutput;
  /**
   * Gets the sources for guests as an object of its own, made for it alone and not listed here.
   */
  remoteAuthority: RemoteAuthority;
  singerScreens: SingerScreens;
  internetRoom: InternetRoom;
  localShowPresence: LocalShowPresence;
  lanRoom: LanRoom;
  remoteController: RemoteHostController;
  desktopUpdates: DesktopUpdates;
  documentation: Documentation;
  localControl: LocalControl;
  sessionFiles: SessionFiles;
  configurationTransfer: ConfigurationTransfer;
  /**
   * Also what `songSources` is built on, by direct reference: putting another catalog in this
   * place doesn't change the one that `songSources` holds.
   */
  communityCatalog: CommunityCatalog;
  songSources: SongSources;
  songRatings: SongRatings;
  youtubeSearch: YouTubeSearch;
  youtubePlayer: YouTubePlayer;
  /**
   * Its `supplier` is read once, while `preparation` is made. Replacing this member later leaves
   * `preparation` with the supplier of the first one.
   */
  videoDownloads: VideoDownloads;
  karaokeProviders: KaraokeProviders;
}

/** A function names those that it uses. */
export type Uses<Name extends keyof Services> = Readonly<Pick<Services, Name>>;

/** Nothing of the running application is there yet: a service asks for it, and for the others, only when it is used. */
export function createServices(running: Running, songFiles: SongFileCheck): Services {
  // Made first, since the constructors below take it as an argument instead of looking it up in
  // `services`.
  const underWay = new UnderWay();
  const lyricPairImport = new LyricPairImport(running, underWay);
  // The cast promises members that aren't there yet. A constructor may keep this object, but must
  // not read or destructure a service from it: it would get undefined, and the compiler wouldn't
  // tell. Callbacks that run after this function has returned find it full.
  const services = {} as Services;
  // This one and the next three stand outside the list because entries in it use them by name: the
  // catalog for `songSources`, the downloads for `preparation`, the providers for `preparation`
  // and `foundSongs`, the search for `foundSongs`.
  const communityCatalog = new CommunityCatalog(running, services, songFiles.check);
  const youtubeSearch = new YouTubeSearch(running, services);
  const videoDownloads = createVideoDownloads(running, services, songFiles.check);
  const karaokeProviders = createKaraokeProviders(running, services, songFiles.check);
  // The declared type makes the compiler complain about a service that was left out, which the
  // cast above can't do. The playback services, `showAutomation` among them, come in by the spread
  // at the end.
  const built: Services = {
    underWay,
    mediaChecks: new MediaChecks(),
    mediaFolders: createMediaFolders(running),
    preparation: createSongPreparation(running, services, {
      youtube: videoDownloads.supplier,
      karafun: karaokeProviders.karaFun.songs,
      partytyme: karaokeProviders.partyTyme.songs,
    }),
    executeHostCommand: createHostCommands(running, services),
    queueDisplay: createQueueDisplay(running, services),
    trackAdjustments: createTrackAdjustments(running),
    applyPreferences: createPreferencesApplication(running, services),
    libraryImports: createLibraryImports(running, underWay, lyricPairImport.conversion),
    lyricPairImport,
    mediaReview: createMediaReview(running),
    embeddedMetadata: new EmbeddedMetadata(running, songFiles.check),
    mediaTools: createMediaTools(running, songFiles.check),
    foundSongs: createFoundSongs(running, services, {
      // Each lookup finds a version by the search it came from and its id within that search, so
      // an id alone isn't enough. The second id is called `songId` for `karafun` and `videoId` for
      // the other two.
      youtube: ({ searchId, videoId }, id) => youtubeSearch.version(searchId, videoId, id),
      karafun: ({ searchId, songId }, id) => karaokeProviders.karaFun.search.version(searchId, songId, id),
      partytyme: ({ searchId, videoId }, id) => karaokeProviders.partyTyme.search.version(searchId, videoId, id),
    }),
    providerCatalogs: createProviderCatalogs(running, services),
    exports: createExports(running, underWay),
    showReports: createShowReports(running, underWay),
    bumperMusic: createBumperMusic(running, services),
    audienceOutput: createAudienceOutput(running, services),
    remoteAuthority: createRemoteAuthority(running, services, createGuestSources(running, services)),
    singerScreens: createSingerScreens(running, services),
    internetRoom: createInternetRoom(running, services),
    localShowPresence: createLocalShowPresence(running, underWay),
    lanRoom: createLanRoom(running, services),
    remoteController: new RemoteHostController(running, services),
    desktopUpdates: createDesktopUpdates(running, services),
    documentation: createDocumentation(running),
    localControl: createLocalControl(running, services),
    sessionFiles: createSessionFiles(running, services),
    configurationTransfer: createConfigurationTransfer(running, services),
    communityCatalog,
    songSources: createSongSources(communityCatalog),
    songRatings: new SongRatings(running),
    youtubeSearch,
    youtubePlayer: new YouTubePlayer(running, services),
    videoDownloads,
    karaokeProviders,
    ...createPlaybackServices(running, services, underWay, songFiles),
  };
  // Fills the very object that the services already hold, and returns that one. Returning `built`
  // instead would leave them with an empty object. It also means that a member replaced on the
  // result, as a test does, is what the others find at their next look.
  return Object.assign(services, built);
}
