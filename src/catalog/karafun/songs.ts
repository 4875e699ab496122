/*
 * Turns words or a catalog number into songs that can be shown, and a song's number into the place
 * of its recording. Both go through the `ask` that the caller hands in, so nothing about the
 * account is kept here. A search is lenient: it drops the songs that don't fit and keeps the rest.
 * A request for a recording is strict: one unfit field fails it with `UnfitReply`.
 */
import type { KaraFunSong } from '../../domain/library/online-songs.ts';
import { libraryBpm, libraryDate, libraryMusicalKey } from '../../domain/library/track-facts.ts';
import { validProviderQuery } from '../../domain/settings/provider-query.ts';
import { isWholeText } from '../../shared/control-characters.ts';
import { AccountError } from './account-error.ts';
import type { KaraFunQuestion } from './ask-karafun.ts';
import { elementsNamed, fieldOf, type ReplyElement, UnfitReply } from './reply.ts';

const MOST_SONGS = 20;
const LONGEST_TEXT = 500;
const LONGEST_ADDRESS = 8192;
export const LARGEST_KIT_BYTES = 128 * 1024 * 1024;
const LONGEST_SECONDS = 24 * 60 * 60;
const SONG_ID = /^[1-9]\d{0,11}$/;
const CATALOG_NUMBER = /^KV-([1-9]\d{0,11})$/i;

/** Asks in the name of an account. */
export type AskAccount = (question: KaraFunQuestion) => Promise<ReplyElement>;

/** Where a recording can be had for a while, and what proves that it is the one. */
export interface KitDescription {
  readonly address: URL;
  /** Null: KaraFun doesn't say. */
  readonly bytes: number | null;
  /** In lower-case hexadecimal digits. */
  readonly md5: string;
}

/** By their words, or one by its number such as "KV-12543". */
export async function searchSongs(ask: AskAccount, query: string): Promise<readonly KaraFunSong[]> {
  if (!validProviderQuery(query)) throw new AccountError('invalid-request');
  // " kv-12 " is trimmed, matches in either case and gives "12", which goes straight to
  // `song/info` without a search.
  const [, number] = CATALOG_NUMBER.exec(query.trim()) ?? [];
  const ids = number === undefined ? await findIds(ask, query.trim()) : [number];
  if (ids.length === 0) return [];
  const reply = await ask({ path: 'song/info', query: { song: ids.join(',') } });
  // The numbers still waited for. `delete` is true just once for each, which drops repeats and
  // songs nobody asked for. `songOf` runs first, so an unfit element doesn't use up its number.
  const missing = new Set(ids);
  return elementsNamed(reply, 'song').flatMap((element) => {
    const song = songOf(element);
    return song && missing.delete(song.songId) ? [song] : [];
  });
}

async function findIds(ask: AskAccount, query: string): Promise<readonly string[]> {
  const [list] = elementsNamed(await ask({ path: 'search/top', query: { query, offset: '0' } }), 'list');
  const ids = (list?.children ?? []).flatMap(({ name, attributes }) => {
    const id = attributes.get('id') ?? '';
    return name === 'song' && SONG_ID.test(id) ? [id] : [];
  });
  // Repeats go before the cut, so they take none of the 20 places.
  return [...new Set(ids)].slice(0, MOST_SONGS);
}

/** Null: it can't be shown. */
function songOf(element: ReplyElement): KaraFunSong | null {
  // The first name that has a value wins: `key` goes before `initialkey`.
  const field = (...names: readonly string[]) => {
    for (const name of names) {
      const value = fieldOf(element, name);
      if (value !== null) return value;
    }
    return null;
  };
  const songId = element.attributes.get('id') ?? '';
  const title = field('title') ?? '';
  const artist = field('artist') ?? '';
  if (!SONG_ID.test(songId) || title === '' || !isShowable(title) || !isShowable(artist)) return null;
  // A missing length becomes 0, and text that is no number becomes NaN. Both fail the range below
  // and end as null.
  const seconds = Number(field('len') ?? 0);
  const facts = {
    bpm: libraryBpm(field('bpm')),
    musicalKey: libraryMusicalKey(field('key', 'initialkey')),
    dateAdded: libraryDate(field('date_added', 'added')),
    isDuet: flagOf(field('duo', 'duet')),
  };
  // Facts that are null are left out altogether, while an unknown length or `explicit` stays in
  // the song as null.
  return {
    songId,
    catalog: 'catalog',
    title,
    artist,
    durationSeconds: seconds > 0 && seconds <= LONGEST_SECONDS ? seconds : null,
    ...Object.fromEntries(Object.entries(facts).filter(([, value]) => value !== null)),
    explicit: flagOf(field('explicit')),
  };
}

/**
 * An empty text passes because a song may lack an artist; `songOf` refuses an empty title itself.
 */
function isShowable(text: string): boolean {
  return text === '' || isWholeText(text, LONGEST_TEXT);
}

/**
 * Null keeps "not said" apart from "no".
 */
function flagOf(text: string | null): boolean | null {
  if (text === null || !/^(1|0|true|false)$/i.test(text)) return null;
  return text === '1' || text.toLowerCase() === 'true';
}

/** Asks for leave to load a recording, which KaraFun wants before each time that it is sung. */
export async function requestKit(
  ask: AskAccount,
  songId: string,
  mediaDomains: readonly string[],
): Promise<KitDescription> {
  const reply = await ask({ path: 'song/request', query: { song: songId, offline: 'play' } });
  // Without a `song` element the reply itself is read as the song. It then has no number to
  // compare, so the one asked for stands; the same goes for an element without an `id`.
  const [song = reply, ...more] = elementsNamed(reply, 'song');
  const id = song === reply ? songId : (song.attributes.get('id') ?? songId);
  const stream = fieldOf(song, 'stream') ?? '';
  const md5 = fieldOf(song, 'md5') ?? '';
  const size = fieldOf(song, 'filesize');
  // `URL.parse` gives null where the constructor would throw, so a bad address ends in the same
  // `UnfitReply` as the other faults.
  const address = stream.length <= LONGEST_ADDRESS ? URL.parse(stream) : null;
  const isWhole = more.length === 0 && id === songId && /^[\da-f]{32}$/i.test(md5);
  // The pattern keeps out signs, leading zeros, fractions and "0" before `Number` sees the text. A
  // missing size is accepted, a malformed one is not.
  const isSized = size === null || (/^[1-9]\d{0,8}$/.test(size) && Number(size) <= LARGEST_KIT_BYTES);
  if (!isWhole || !isSized || !address || !isMediaAddress(address, mediaDomains)) throw new UnfitReply('No recording.');
  return { address, bytes: size === null ? null : Number(size), md5: md5.toLowerCase() };
}

/**
 * `URL` empties `port` when it is the usual 443, so only another port is refused. With the domain
 * `media.example`, `cdn.media.example` fits by the dot before it, and `notmedia.example` doesn't.
 */
export function isMediaAddress(address: URL, mediaDomains: readonly string[]): boolean {
  const { protocol, username, password, port, hash, hostname } = address;
  return (
    protocol === 'https:' &&
    username + password + port + hash === '' &&
    mediaDomains.some((domain) => hostname === domain || hostname.endsWith(`.${domain}`))
  );
}
