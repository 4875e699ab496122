/*
 * Chooses the karaoke songs from an answer of yt-dlp. Each entry goes through one reader, made
 * once per answer from the host's settings: first its form, openness and length are checked, then
 * its channel and title, and last the names of the song against the blacklist. An entry that fails
 * is dropped without a word, while an answer of the wrong form gives null. The same word pattern
 * serves the query, the titles and the channel names.
 */
import type { YouTubeSong } from '../../domain/library/online-songs.ts';
import { libraryDate } from '../../domain/library/track-facts.ts';
import { isName } from '../../domain/settings/admissible.ts';
import type { Settings } from '../../domain/settings/settings.ts';
import { compileSongBlacklist } from '../../domain/songs/blacklist-matcher.ts';
import { isYouTubeId } from '../../domain/songs/streaming-source.ts';
import { isRecord } from '../../shared/record.ts';
import { normalizeYouTubeChannel } from '../../shared/youtube-channels.ts';
import { songInVideo } from './video-title.ts';

/** What the host wants to find on YouTube. */
export type WantedVideos = Pick<
  Settings,
  'youtubeApprovedChannels' | 'youtubeBlockedChannels' | 'youtubeSearchMode' | 'songBlacklist' | 'artistBlacklist'
>;

export interface FoundVideos {
  readonly songs: readonly YouTubeSong[];
  /** With those that the host doesn't want. */
  readonly examined: number;
}

export const MOST_VIDEOS = 20;
const SHORTEST_SECONDS = 45;
const LONGEST_SECONDS = 30 * 60;

/** Letters and digits of any script make it another word. */
const KARAOKE = /(?<![\p{L}\p{N}])karaoke(?![\p{L}\p{N}])/iu;
/**
 * 'was_live' isn't among them: the recording of a finished stream may be shown.
 */
const LIVE = ['is_live', 'is_upcoming', 'post_live'];
const CLOSED = ['private', 'premium_only', 'subscriber_only', 'needs_auth'];

/** What YouTube is asked for when the host looks for these words. */
export function karaokeQuery(words: string): string {
  const query = words.trim().replace(/\s+/g, ' ');
  return KARAOKE.test(query) ? query : `${query} karaoke`;
}

/** The karaoke among the videos that yt-dlp has found. Null: this is no answer of it. */
export function readVideoSearch(answer: unknown, wanted: WantedVideos): FoundVideos | null {
  const entries = isRecord(answer) ? answer.entries : null;
  if (!Array.isArray(entries) || entries.length > MOST_VIDEOS) return null;
  // Made once, so that the sets and the blacklist aren't built again for each entry.
  const songOf = songReader(wanted);
  const songs = new Map<string, YouTubeSong>();
  for (const entry of entries) {
    const song = isRecord(entry) ? songOf(entry) : null;
    // The first video with an id wins, and songs keep the order of the answer.
    if (song && !songs.has(song.videoId)) songs.set(song.videoId, song);
  }
  return { songs: [...songs.values()], examined: entries.length };
}

type Entry = Readonly<Record<string, unknown>>;

const isText = isName(500);
const textOf = (value: unknown): string | null => (isText(value) ? value.trim() : null);

function songReader(wanted: WantedVideos): (entry: Entry) => YouTubeSong | null {
  // The host's lists are compared as they stand, while a channel's identities are normalized. An
  // entry in another spelling would match nothing.
  const approved = new Set(wanted.youtubeApprovedChannels);
  const blocked = new Set(wanted.youtubeBlockedChannels);
  const blacklist = compileSongBlacklist(wanted);

  return (entry) => {
    const { duration } = entry;
    const videoId = textOf(entry.id);
    const videoTitle = textOf(entry.title);
    const channel = channelOf(entry);
    if (!isYouTubeId(videoId) || !videoTitle || !channel || !isOpenVideo(entry)) return null;
    if (typeof duration !== 'number' || duration < SHORTEST_SECONDS || duration > LONGEST_SECONDS) return null;

    // One identity is enough, so a channel blocked by its handle is also found when its id is in
    // no list.
    const isIn = (list: ReadonlySet<string>) => channel.identities.some((identity) => list.has(identity));
    const isKaraokeChannel = wanted.youtubeSearchMode === 'karaoke-channels' && channel.saysKaraoke;
    // Blocking beats approval. Approval replaces the search for karaoke in the channel's name, but
    // not in the title: a video without the word is dropped from an approved channel, too.
    if (isIn(blocked) || !KARAOKE.test(videoTitle) || !(isIn(approved) || isKaraokeChannel)) return null;

    const names = songInVideo(videoTitle, entry.artist, entry.track, channel.name);
    const { artist, title } = names;
    // Artist and title that were guessed from the video's title may have changed places, so they
    // are also checked the other way round. Names from YouTube's own data aren't.
    const mayBeReversed = names.metadataSource === 'video-title';
    if (blacklist.isBlocked(names) || (mayBeReversed && blacklist.isBlocked({ artist: title, title: artist }))) {
      return null;
    }
    const dateAdded = publicationDay(entry);
    // Without a known day, `dateAdded` is left out altogether and isn't null.
    return {
      videoId,
      ...names,
      durationSeconds: duration,
      channelName: channel.name,
      ...(dateAdded !== null && { dateAdded }),
    };
  };
}

/** Everybody can watch it, from its beginning to its end. */
function isOpenVideo({ is_live, is_upcoming, live_status, availability, age_limit }: Entry): boolean {
  const isLive = is_live === true || is_upcoming === true || LIVE.includes(String(live_status));
  // Missing facts count as open: String(undefined) is in neither list, and a missing or null age
  // limit becomes 0.
  return !isLive && !CLOSED.includes(String(availability)) && (age_limit ?? 0) === 0;
}

interface Channel {
  readonly name: string;
  /** Its id, and each @handle that the answer gives it. */
  readonly identities: readonly string[];
  readonly saysKaraoke: boolean;
}

function channelOf(entry: Entry): Channel | null {
  const name = textOf(entry.channel) ?? textOf(entry.uploader);
  const id = normalizeYouTubeChannel(entry.channel_id);
  // The id is required, even if a handle is known.
  if (name === null || !id?.startsWith('UC')) return null;
  // The addresses may name the channel by its id or by its handle. Only handles are kept here, as
  // the id comes first in the identities anyway.
  const handles = [entry.uploader_id, entry.uploader_url, entry.channel_url]
    .map((value) => normalizeYouTubeChannel(value) ?? '')
    .filter((identity) => identity.startsWith('@'));
  const saysKaraoke = KARAOKE.test(name) || handles.some((handle) => handle.includes('karaoke'));
  return { name, identities: [id, ...handles], saysKaraoke };
}

function publicationDay({ release_date, upload_date, release_timestamp, timestamp }: Entry): string | null {
  // A release date goes before the upload date, and either before a timestamp.
  const day = libraryDate(release_date) ?? libraryDate(upload_date);
  if (day !== null) return day;
  const seconds = [release_timestamp, timestamp].find((value) => typeof value === 'number' && value > 0);
  // Timestamps are in seconds, a Date takes milliseconds. If none was found, Number(undefined)
  // makes the date invalid, and toISOString would throw on that, hence the check below.
  const date = new Date(Number(seconds) * 1000);
  return Number.isNaN(date.getTime()) ? null : libraryDate(date.toISOString());
}
