/*
 * Turns unknown values into blacklists that are ready to store, or throws a `Refusal` at the first
 * bad entry. Each text is checked and trimmed, then folded into a key that serves only to find
 * duplicates. The lists returned keep the order and the trimmed spelling, not the folded form.
 */
import { hasControlCharacters } from '../../shared/control-characters.ts';
import { hasExactKeys, isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import { normalizeBlacklistIdentity, songKey } from './song-identity.ts';

/**
 * The refusal messages spell these limits out as digits, so a changed limit needs its message
 * changed too.
 */
export const MAX_BLACKLIST_SONGS = 2000;
export const MAX_BLACKLIST_ARTISTS = 1000;
export const MAX_BLACKLIST_TEXT = 500;

export interface SongBlacklistEntry {
  /** Empty: blocks only songs without an artist. */
  readonly artist: string;
  readonly title: string;
}

export function parseSongBlacklist(value: unknown): SongBlacklistEntry[] {
  if (!Array.isArray(value) || value.length > MAX_BLACKLIST_SONGS) {
    throw new Refusal('Invalid song blacklist: use an array of at most 2000 artist/title entries.');
  }
  const keys = new Set<string>();
  return value.map((entry: unknown) => {
    if (!isRecord(entry) || !hasExactKeys(entry, ['artist', 'title'])) {
      throw new Refusal('Invalid song blacklist entry: provide only artist and title.');
    }
    // May end up empty, unlike the title, which goes through `blacklistName`.
    const artist = blacklistText(entry.artist, 'blacklisted song artist');
    const title = blacklistName(entry.title, 'blacklisted song title');
    // Compares as the matcher does: "Up – Here" and "up -  here" by the same artist give one key
    // and count as a duplicate.
    const key = songKey(artist, title);
    if (keys.has(key)) {
      throw new Refusal('Duplicate song blacklist entry: the artist and title already occur in the list.');
    }
    keys.add(key);
    return { artist, title };
  });
}

export function parseArtistBlacklist(value: unknown): string[] {
  if (!Array.isArray(value) || value.length > MAX_BLACKLIST_ARTISTS) {
    throw new Refusal('Invalid artist blacklist: use an array of at most 1000 names.');
  }
  const keys = new Set<string>();
  return value.map((entry: unknown) => {
    const name = blacklistName(entry, 'blacklisted artist');
    const key = normalizeBlacklistIdentity(name);
    if (keys.has(key)) {
      throw new Refusal('Duplicate artist blacklist entry: the artist already occurs in the list.');
    }
    keys.add(key);
    return name;
  });
}

function blacklistText(value: unknown, label: string): string {
  // The length is taken before trimming, so 500 letters with a space in front are refused.
  if (typeof value !== 'string' || value.length > MAX_BLACKLIST_TEXT || hasControlCharacters(value)) {
    throw new Refusal(`Invalid ${label}: use text of at most 500 characters without control characters.`);
  }
  return value.trim();
}

function blacklistName(value: unknown, label: string): string {
  const name = blacklistText(value, label);
  // The folded form must hold something. An empty artist key would make the matcher block all
  // songs without an artist.
  if (normalizeBlacklistIdentity(name) === '') throw new Refusal(`Invalid ${label}: enter a name.`);
  return name;
}
