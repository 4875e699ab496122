/*
 * Gathers the tables of the single capabilities into one object and derives the host window's type
 * from it. Each table pairs its members with channel names and types; `hostTables` keeps them
 * apart by capability, and `joined` makes one bridge of them. A table that is imported here but
 * not listed in `hostTables` reaches neither `hostBridge` nor its type. Some tables hold a named
 * group, such as `remote`, `internetSessions` or `karaFun`, which keeps members apart that share a
 * name, such as `status`.
 */
import { audience } from './audience.ts';
import { bumpers } from './bumpers.ts';
import { collections } from './collections.ts';
import { communityCatalog, foundSongs } from './community-catalog.ts';
import { desktopUpdates } from './desktop-updates.ts';
import { exports } from './exports.ts';
import { filenameMetadata } from './filename-metadata.ts';
import { internetRoom } from './internet-room.ts';
import { karaokeProviders } from './karaoke-providers.ts';
import { lanRoom } from './lan-room.ts';
import { library } from './library.ts';
import { localControl } from './local-control.ts';
import { localShowPresence } from './local-show-presence.ts';
import { lyricPairs } from './lyric-pairs.ts';
import { mediaTools } from './media-tools.ts';
import { type Bridge, joined } from './members.ts';
import { playback } from './playback.ts';
import { preparation } from './preparation.ts';
import { providerCatalogs } from './provider-catalogs.ts';
import { remoteHostController } from './remote-host-controller.ts';
import { sessions } from './sessions.ts';
import { shell } from './shell.ts';
import { shortcuts } from './shortcuts.ts';
import { show } from './show.ts';
import { showReports } from './show-reports.ts';
import { singerPreview } from './singer-preview.ts';
import { singerScreens } from './singer-screens.ts';
import { songRatings } from './song-ratings.ts';
import { trackAdjustments } from './track-adjustments.ts';
import { vocalMix } from './vocal-mix.ts';
import { youtubeDownloads } from './youtube-downloads.ts';
import { youtubeSearch } from './youtube-search.ts';

/** Everything that the host window can ask for and hear, by capability. */
export const hostTables = {
  show,
  shell,
  shortcuts,
  collections,
  exports,
  sessions,
  showReports,
  library,
  communityCatalog,
  foundSongs,
  providerCatalogs,
  karaokeProviders,
  vocalMix,
  lyricPairs,
  filenameMetadata,
  mediaTools,
  playback,
  preparation,
  youtubeDownloads,
  youtubeSearch,
  songRatings,
  trackAdjustments,
  bumpers,
  audience,
  singerPreview,
  singerScreens,
  internetRoom,
  lanRoom,
  remoteHostController,
  localShowPresence,
  localControl,
  desktopUpdates,
};

/** The same in one: `qmr` in its page. */
export const hostBridge = joined(hostTables);

/**
 * Taken from the value, not written by hand: when a table changes the arguments or the result of a
 * request, code that uses this type is checked against the change.
 */
export type HostBridge = Bridge<typeof hostBridge>;
