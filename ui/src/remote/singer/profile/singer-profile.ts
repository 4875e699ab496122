import { isLine, isName, isOneOf } from '../../../../../src/domain/settings/admissible.ts';
import { SOURCE_IDS, type SourceId } from '../../../../../src/domain/settings/vocabularies.ts';
import { isRecordingKey, type RecordingKey } from '../../../../../src/domain/songs/recording-key.ts';
import { isRecord } from '../../../../../src/shared/record.ts';
import { Refusal } from '../../../../../src/shared/refusal.ts';

/** A song that a guest saved: by its recording, or by its id in one show when it has no recording that others know. */
export interface PlaylistRecording {
  readonly title: string;
  readonly artist: string;
  readonly source?: SourceId;
  readonly recordingKey?: RecordingKey;
  readonly roomId?: string;
  readonly id?: string;
}

export interface SingerPlaylist {
  readonly id: string;
  readonly name: string;
  readonly recordings: readonly PlaylistRecording[];
  /** One playlist of a profile at most: what the stars fill. */
  readonly kind?: 'starred';
}

/** What the phone keeps for one singer name. No room ever learns of it. */
export interface SingerProfile {
  readonly format: 1;
  readonly displayName: string;
  readonly email: string;
  readonly playlists: readonly SingerPlaylist[];
}

export const MOST_PLAYLISTS = 50;
export const MOST_RECORDINGS = 300;
const STARRED = 'Starred Songs';
const MOST_NAME = 100;

export const NEW_PROFILE: SingerProfile = { format: 1, displayName: '', email: '', playlists: [] };

export const isProfileName = isName(MOST_NAME);
/** A guest may have none. */
export const isDisplayName = isLine(MOST_NAME);
const isTitle = isName(500);
const isArtist = isLine(500);
const isShortAddress = isLine(254);
const isSource = isOneOf(SOURCE_IDS);

export function isProfileId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9_-]{1,128}$/.test(value);
}

export function isEmail(value: unknown): value is string {
  return isShortAddress(value) && (value === '' || /^[^\s@]+@[^\s@]+$/.test(value));
}

/** Null: it can't be kept, or couldn't be told from others. */
export function normalizePlaylistRecording(value: unknown): PlaylistRecording | null {
  if (!isRecord(value)) return null;
  const { title, artist, source, recordingKey, roomId, id } = value;
  if (!isTitle(title) || !isArtist(artist) || !(source === undefined || isSource(source))) return null;
  const texts = { title: title.trim(), artist: artist.trim(), ...(source && { source }) };
  if (isRecordingKey(recordingKey)) return { ...texts, recordingKey };
  return isProfileId(roomId) && isProfileId(id) ? { ...texts, roomId, id } : null;
}

export function recordingIdentity({ recordingKey, roomId, id }: PlaylistRecording): string | null {
  if (recordingKey !== undefined) return recordingKey;
  return roomId === undefined || id === undefined ? null : `room:${roomId}:${id}`;
}

export function starredPlaylistName(displayName: string): string {
  const name = displayName
    .trim()
    .slice(0, MOST_NAME - `'s ${STARRED}`.length)
    .trimEnd();
  return name === '' ? STARRED : `${name}'s ${STARRED}`;
}

export function findStarredPlaylist({ playlists, displayName }: SingerProfile): SingerPlaylist | undefined {
  const name = starredPlaylistName(displayName);
  return playlists.find(({ kind }) => kind === 'starred') ?? playlists.find((playlist) => playlist.name === name);
}

/** What lies in the phone may come from another release: it is refused as a whole, and so never overwritten. */
export function normalizeSingerProfile(stored: unknown): SingerProfile {
  if (stored === undefined) return NEW_PROFILE;
  const profile = readProfile(stored);
  if (!profile) throw new Refusal('Saved singer data could not be read. It has been preserved.');
  return profile;
}

function readProfile(stored: unknown): SingerProfile | null {
  if (!isRecord(stored) || stored.format !== 1) return null;
  const { displayName, email, playlists } = stored;
  if (!isDisplayName(displayName) || !isEmail(email)) return null;
  const read = readAll(playlists, MOST_PLAYLISTS, readPlaylist, ({ id }) => id);
  if (!read || read.filter(({ kind }) => kind === 'starred').length > 1) return null;
  return { format: 1, displayName: displayName.trim(), email, playlists: read };
}

function readPlaylist(stored: unknown): SingerPlaylist | null {
  if (!isRecord(stored)) return null;
  const { id, name, kind, recordings } = stored;
  if (!isProfileId(id) || !isProfileName(name) || !(kind === undefined || kind === 'starred')) return null;
  const read = readAll(recordings, MOST_RECORDINGS, normalizePlaylistRecording, recordingIdentity);
  return read && { id, name: name.trim(), recordings: read, ...(kind && { kind }) };
}

/** Null when one can't be read or two are the same. */
function readAll<Item>(
  stored: unknown,
  most: number,
  read: (value: unknown) => Item | null,
  identity: (item: Item) => string | null,
): readonly Item[] | null {
  if (!Array.isArray(stored) || stored.length > most) return null;
  const items = stored.map(read).filter((item) => item !== null);
  return items.length === stored.length && new Set(items.map(identity)).size === items.length ? items : null;
}
