/*
 * Finds artist and title in the name of a karaoke video. If YouTube gives both, the name isn't
 * read at all. Otherwise karaoke words and the channel's name are cut from its end, piece by
 * piece, and the rest is split at a separator or at "by". A single fact from YouTube replaces its
 * half of the guess and can show that the halves stand in reverse. `metadataSource` tells which
 * way was taken, so that callers know how far the names are guessed.
 */
import type { YouTubeSong } from '../../domain/library/online-songs.ts';
import { isName } from '../../domain/settings/admissible.ts';

type SongNames = Pick<YouTubeSong, 'artist' | 'title' | 'metadataSource'>;

/**
 * The separator is required: "Karaoke: Umbrellas" loses its first word, "Karaoke Umbrellas"
 * doesn't.
 */
const LEADING = /^\s*karaoke(?:\s*version)?\s*[:|–—-]\s*/i;
const GROUP_OPENINGS: Readonly<Record<string, string>> = { ')': '(', ']': '[', '}': '{' };
const LAST_SEGMENT = /^(.*)\s[-–—|•:]\s(.*)$/s;
const PRODUCTION_WORDS =
  /^(?:(?:karaoke|backing track|instrumental|version|lyrics|lyric video|without lead vocals|with guide vocals|with lyrics|no vocals|no lead vocals|cover|original key|4k|hd|uhd|hq)[\s,./&-]*)+$/i;
const PRODUCTION_PHRASE = /karaoke|instrumental|backing track|lyrics|vocals/i;
const LAST_WORDS =
  /\s+(?:karaoke(?:\s+(?:version|instrumental|cover|with lyrics|lyrics|original key|4k|hd|uhd|hq))*|instrumental(?: with lyrics)?|backing track|lyric video|with lyrics|no vocals|no lead vocals)$/i;
const LAST_SEPARATOR = /\s[-–—|•:]$/;

/** The name of a video without what only says that it is karaoke, and from whom. */
function cleanVideoTitle(title: string, channelName: string): string {
  let text = title.replace(LEADING, '').trim();
  // Each round cuts one piece and ends when nothing changes. "The Lanterns - Umbrellas (Karaoke) |
  // Sing Parlour" first loses the channel's name, then the brackets, and "Umbrellas" stays. Text
  // only gets shorter, so the loop ends.
  for (;;) {
    const shorter = withoutLastPart(text, channelName) ?? withoutLastWords(text);
    if (shorter === text) return text;
    text = shorter;
  }
}

/** Without the last brackets, or else what stands behind the last separator. Null: that belongs to the song. */
function withoutLastPart(text: string, channelName: string): string | null {
  const group = lastGroup(text);
  // Brackets at the end shut out the separators: in "Umbrellas | Karaoke | (Live)" the brackets
  // belong to the song, so nothing before them is touched either.
  const [, head = '', tail = ''] = (!group && LAST_SEGMENT.exec(text)) || [];
  const candidate = (group?.inside ?? tail).trim();
  // The piece must consist of production words alone, and one of them must speak of karaoke.
  // "Karaoke HD" goes, "HD" stays, and so does "Karaoke Night".
  const saysKaraoke = PRODUCTION_WORDS.test(candidate) && PRODUCTION_PHRASE.test(candidate);
  const isChannel = !group && candidate !== '' && isSameText(candidate, channelName);
  return saysKaraoke || isChannel ? (group?.before ?? head).trim() : null;
}

/** Brackets at the end, without others of their kind in them. */
function lastGroup(text: string): { readonly before: string; readonly inside: string } | null {
  const opening = GROUP_OPENINGS[text.at(-1) ?? ''];
  const start = opening === undefined ? -1 : text.lastIndexOf(opening);
  const inside = text.slice(start + 1, -1);
  // "(a) b)" is refused: from its only opening bracket on, another closing one stands inside, so
  // the pair isn't clear.
  return start < 0 || inside.includes(text.at(-1) ?? '') ? null : { before: text.slice(0, start), inside };
}

/**
 * Words go only with a space before them, so a title that is just "Karaoke" survives. A separator
 * left at the end goes with them.
 */
const withoutLastWords = (text: string): string =>
  text.replace(LAST_WORDS, '').trim().replace(LAST_SEPARATOR, '').trim();

const isSameText = (one: string, other: unknown): boolean =>
  typeof other === 'string' && one.toLowerCase() === other.trim().toLowerCase();

const isSongName = isName(500);
const BETWEEN_PARTS = /\s[-–—|:]\s/;
const TITLE_BY_ARTIST = /^(.*)\s(?:by|in the style of)\s(.*)$/is;

/** `artist` and `track`: what YouTube itself says of the video's song, which it seldom does. */
export function songInVideo(videoTitle: string, artist: unknown, track: unknown, channelName: string): SongNames {
  const knownArtist = isSongName(artist) ? artist.trim() : null;
  const knownTitle = isSongName(track) ? track.trim() : null;
  if (knownArtist && knownTitle) return { artist: knownArtist, title: knownTitle, metadataSource: 'youtube-metadata' };

  const cleaned = cleanVideoTitle(videoTitle, channelName);
  // What YouTube knows wins over what was guessed, for each half on its own.
  const guess = (guessedArtist: string, guessedTitle: string): SongNames => ({
    artist: knownArtist ?? guessedArtist,
    title: knownTitle ?? guessedTitle,
    metadataSource: 'video-title',
  });
  // Each part is cleaned again, since karaoke words may also end the first one: "The Lanterns
  // Karaoke - Umbrellas" gives "The Lanterns" and "Umbrellas".
  const parts = cleaned.split(BETWEEN_PARTS).map((part) => cleanVideoTitle(part, channelName));
  const [first = '', second = ''] = parts;
  // Three parts or more don't tell which is which, so they aren't guessed from.
  if (parts.length === 2 && first && second) {
    // The artist is taken to stand first, unless a known name is found on the other side.
    const isReversed = isSameText(second, knownArtist) || isSameText(first, knownTitle);
    return isReversed ? guess(second, first) : guess(first, second);
  }
  // The first group is greedy, so the text is split at its last "by". If cleaning empties either
  // side, nothing is guessed.
  const [title = '', by = ''] = (TITLE_BY_ARTIST.exec(cleaned) ?? []).slice(1).map((part) => cleanVideoTitle(part, ''));
  if (title && by) return guess(by, title);
  // A name that was cleaned away entirely, such as "(Karaoke)", is shown as it was.
  return { artist: knownArtist, title: knownTitle ?? (cleaned || videoTitle), metadataSource: 'unparsed-video-title' };
}
