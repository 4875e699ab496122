import { isPlainText } from './text-key.ts';

/** The song key of a song that has both an artist and a title. Stored as this text. */
export type SongIdentity = string;

/** The form in which names of artists and titles are compared. */
export function normalizeBlacklistIdentity(text: string): string {
  if (isPlainText(text)) return text.toLowerCase();
  return text
    .normalize('NFKC')
    .replace(/[\u2018\u2019\u02bc]/g, "'")
    .replace(/[\u201c\u201d]/g, '"')
    .replace(/[\u2010-\u2015\u2212]/g, '-')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase()
    .normalize('NFC');
}

export function songKey(artist: string, title: string): string {
  return JSON.stringify([normalizeBlacklistIdentity(artist), normalizeBlacklistIdentity(title)]);
}

interface SongKeys {
  readonly artist: string;
  readonly title: string;
  readonly artistKey: string;
  readonly titleKey: string;
  readonly songKey: string;
}

const remembered = new WeakMap<object, SongKeys>();

/** The keys of a song, worked out once for each record: a show asks for them again at every command. */
export function songKeys(song: object, artist: string, title: string): SongKeys {
  const known = remembered.get(song);
  if (known !== undefined && known.artist === artist && known.title === title) return known;
  const artistKey = normalizeBlacklistIdentity(artist);
  const titleKey = normalizeBlacklistIdentity(title);
  const keys = { artist, title, artistKey, titleKey, songKey: JSON.stringify([artistKey, titleKey]) };
  remembered.set(song, keys);
  return keys;
}

export function songIdentity(song: { readonly artist: string; readonly title: string }): SongIdentity | null {
  const keys = songKeys(song, song.artist, song.title);
  return keys.artistKey === '' || keys.titleKey === '' ? null : keys.songKey;
}

/** A looser identity that also ignores punctuation. */
export function songSearchIdentity(artist: string | null | undefined, title: string): string | null {
  const words = [wordsOf(artist ?? ''), wordsOf(title)];
  return words.includes('') ? null : JSON.stringify(words);
}

function wordsOf(text: string): string {
  const name = normalizeBlacklistIdentity(text);
  // Most names have nothing to replace, and a search asks for those of a whole library.
  return /[^a-z0-9 ]/.test(name) ? name.replace(/[^\p{L}\p{N}]+/gu, ' ').trim() : name;
}

interface IdentifiedSong {
  readonly id: string;
  readonly artist: string;
  readonly title: string;
}

export function sameSong(left: IdentifiedSong, right: IdentifiedSong): boolean {
  if (left.id === right.id) return true;
  const identity = songIdentity(left);
  return identity !== null && identity === songIdentity(right);
}
