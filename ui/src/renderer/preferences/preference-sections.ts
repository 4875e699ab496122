/*
 * Defines the content of Preferences: an ordered list of sections, each with topics that pair
 * search keywords with a component. `preferenceSections` builds the full list, then drops topics
 * without controls and sections left empty. The dialog takes the result, draws it in this order,
 * and uses the ids to open a place and the titles and keywords to search. The components get no
 * props; those that edit the draft reach it through the Preferences context, so they have to be
 * rendered inside its provider.
 */
import type { ComponentType } from 'react';
import { AppearanceTopic } from './appearance-topic.tsx';
import { AudioControlsTopic } from './audio-controls-topic.tsx';
import { BlacklistSettings } from './blacklist-settings.tsx';
import { BumperMusicTopic } from './bumper-music-topic.tsx';
import { CachingTopic } from './caching-topic.tsx';
import { ConfigurationFilesTopic } from './configuration-files-topic.tsx';
import { DesktopUpdateSettings } from './desktop-update-settings.tsx';
import { ImportedMetadataTopic } from './imported-metadata-topic.tsx';
import { KeyboardShortcutsTopic } from './keyboard-shortcuts-topic.tsx';
import { LatestTracksTopic, SearchResultsTopic, SearchSourcesTopic } from './library-topics.tsx';
import { LocalApiSettings } from './local-api-settings.tsx';
import { QueueDisplayTopic } from './queue-display-topic.tsx';
import { DadaRoravTopic, QueueManagementTopic } from './queue-topics.tsx';
import { RatingProfileSettings } from './rating-profile-settings.tsx';
import { RemoteHostControllerSettings } from './remote-host-controller-settings.tsx';
import { SharedCatalogSettings } from './shared-catalog-settings.tsx';
import { ShowPresenceSetting } from './show-presence-setting.tsx';
import { SingerDisplayTopic } from './singer-display-topic.tsx';
import { YouTubeChannelSettings } from './youtube-channel-settings.tsx';

/**
 * One block of controls within a section. Its title and keywords are matched together with the
 * title of the section, so a topic can be found by words that stand only in the section's title.
 */
export interface PreferenceTopic {
  /** For opening Preferences at this topic. */
  readonly id?: string;
  /**
   * Serves as heading, accessible label and React key, with an empty key if it is absent. Titles
   * must therefore differ within a section, and only one topic there can go without. A topic with
   * an `id` needs a title to take the focus when it is opened by name, because the dialog looks
   * for its `h3`.
   */
  readonly title?: string;
  /** What people may search it by, besides the titles. */
  readonly keywords: string;
  /** Null: what it is about isn't there yet, so nobody sees or finds it. */
  readonly Controls: ComponentType | null;
}

/**
 * A group that opens and closes as a whole; topics have no open state of their own.
 */
export interface PreferenceSection {
  /**
   * Shares one set of names with the topic ids. `sectionAt` takes the first section that matches
   * by either, and the dialog looks up the same name in `data-place`, so a duplicate would lead to
   * whichever comes first. It also goes into a quoted attribute selector and so must not contain a
   * double quote.
   */
  readonly id: string;
  /**
   * Shown as the summary, and passed to the search with each topic. A word that matches here finds
   * all topics of the section, not just one.
   */
  readonly title: string;
  /**
   * Drawn in this order. In what `preferenceSections` returns it is never empty, and each topic
   * has its `Controls`.
   */
  readonly topics: readonly PreferenceTopic[];
}

/** What the application can do by now, in order. `relayOrigin`: null where there is no relay. */
export function preferenceSections(relayOrigin: string | null): readonly PreferenceSection[] {
  // Topics are filtered before sections, so that a section that loses its last topic goes too.
  // With `relayOrigin` null, "Dada Rorav" and "Analytics" are dropped: "Queue & Rooms" keeps two
  // topics and "Updates & Support" one, so both sections remain.
  return allSections(relayOrigin !== null)
    .map((section) => ({ ...section, topics: section.topics.filter(({ Controls }) => Controls) }))
    .filter(({ topics }) => topics.length > 0);
}

/**
 * A function because some topics depend on the relay, and each call builds new objects. Keywords
 * affect more than whether a topic is found: a search opens a section only if no other one
 * matches. "headphones" opens "Audio & Display" today; if the word also matched in another
 * section, both would be listed and neither opened. Check the expectations in
 * `open-sections.test.ts` when changing keywords, titles or ids.
 */
const allSections = (hasRelay: boolean): readonly PreferenceSection[] => [
  {
    id: 'appearance',
    title: 'Appearance',
    topics: [
      {
        keywords:
          'day night theme follow system workspace layout wider singer rotation wide library font accent color colour reset panel sizes singer preview position',
        Controls: AppearanceTopic,
      },
    ],
  },
  {
    id: 'library',
    title: 'Library & Sources',
    topics: [
      {
        title: 'Caching & Filesystem',
        keywords:
          'video downloads directory cache folder disk usage space video count ffmpeg yt-dlp executable brands artists automatic caching',
        Controls: CachingTopic,
      },
      {
        title: 'Latest Tracks',
        keywords: 'new release days recent new badge playlist library file date created import',
        Controls: LatestTracksTopic,
      },
      {
        title: 'Imported Song Metadata',
        keywords: 'filename folder templates metadata embedded tag artist track title dj code import extension preview',
        Controls: ImportedMetadataTopic,
      },
      {
        title: 'Search Sources',
        keywords:
          'KaraFun Party Tyme Stingray Sunfly YouTube Karaoke Nerds services source filters search only include provider catalogs',
        Controls: SearchSourcesTopic,
      },
      {
        title: 'Search Results',
        keywords: 'unavailable disconnected playback search catalog default library sorting date added',
        Controls: SearchResultsTopic,
      },
      {
        id: 'youtube',
        title: 'YouTube Search',
        keywords: 'channels approved blocked allowlist blacklist subscriptions import Google Takeout',
        Controls: YouTubeChannelSettings,
      },
      {
        title: 'Shared Karaoke Nerds Catalog',
        keywords: 'shared public private catalog connection configuration profile offline KaraokeNerds',
        Controls: SharedCatalogSettings,
      },
      {
        id: 'blacklist',
        title: 'Song and Artist Blacklist',
        keywords: 'blocked song artist exclude restriction ban blacklist',
        Controls: BlacklistSettings,
      },
      {
        id: 'ratings',
        title: 'Song Ratings',
        keywords: 'rate rating vote stars recording connection private writer profile',
        Controls: RatingProfileSettings,
      },
    ],
  },
  {
    id: 'queue',
    title: 'Queue & Rooms',
    topics: [
      {
        title: 'Queue Management',
        keywords:
          'rotation rotate singers fairly FIFO automatic automatically approve new requests play next song future limits enable singer points scoring moderation',
        Controls: QueueManagementTopic,
      },
      {
        title: 'Dada Rorav',
        keywords:
          'remote queueing internet room discover nearby mobile private local network guest LAN TLS certificates invitation access',
        Controls: hasRelay ? DadaRoravTopic : null,
      },
      {
        id: 'remote-host',
        title: 'Remote Host Controller',
        keywords: 'KJ remote browser controller host username password private network TLS transport approve queue',
        Controls: RemoteHostControllerSettings,
      },
    ],
  },
  {
    id: 'audio-display',
    title: 'Audio & Display',
    topics: [
      {
        title: 'Audio Controls',
        keywords:
          'output device speaker headphones sink playback volume gain pause interval seconds gap between songs enable applause clap',
        Controls: AudioControlsTopic,
      },
      {
        title: 'Bumper Music',
        keywords:
          'play music Zen bumper interlude filler auto automatic between songs when app opens launch fade in include built in background soundtrack next track preview add custom audio',
        Controls: BumperMusicTopic,
      },
      {
        id: 'singer-display',
        title: 'Singer Display',
        keywords:
          'open fullscreen full screen singer display screen port browsers LAN local network share show next singers lyrics backdrop CDG LRC MP4 video melvane name logo banner size overlay between songs intermission full queue totals points songs sung',
        Controls: SingerDisplayTopic,
      },
      {
        id: 'queue-display',
        title: 'Queue Display',
        keywords:
          'singer venue TV separate window monitor upcoming queue all singers totals show points songs sung larger text cycle pages',
        Controls: QueueDisplayTopic,
      },
    ],
  },
  {
    id: 'keyboard-shortcuts',
    title: 'Keyboard Shortcuts',
    topics: [
      {
        keywords:
          'hotkeys keybindings custom shortcut keyboard binding reset restore defaults edit keys space play pause',
        Controls: KeyboardShortcutsTopic,
      },
    ],
  },
  {
    id: 'updates',
    title: 'Updates & Support',
    topics: [
      {
        keywords:
          'available updates mechanism upgrade current version download install quit remind notify check now auto software',
        Controls: DesktopUpdateSettings,
      },
      {
        id: 'analytics',
        title: 'Analytics',
        keywords: 'local show activity share report privacy consent telemetry private dashboard',
        Controls: hasRelay ? ShowPresenceSetting : null,
      },
    ],
  },
  {
    id: 'local-control',
    title: 'Local API and CLI',
    topics: [
      {
        keywords:
          'command line local control queue control install CLI PATH documentation qmr melvane shell API localhost port',
        Controls: LocalApiSettings,
      },
    ],
  },
  {
    id: 'configuration-files',
    title: 'Configuration Files',
    topics: [
      {
        keywords:
          'settings json keybindings json file manager configuration path edit files restart diagnostics log crash errors',
        Controls: ConfigurationFilesTopic,
      },
    ],
  },
];
