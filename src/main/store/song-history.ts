/*
 * Remembers the identity of songs that were queued, so that a song is recognised by artist and
 * title whatever its id. A save compares two states of the show and adds what is new in the later
 * one; a database without a history is filled through the same path, from its performances and its
 * stored show. Adding an identity twice changes nothing, so callers needn't check first.
 */
import type { DatabaseSync } from 'node:sqlite';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { QueueRequest, ShowState } from '../../domain/show/state.ts';
import { type SongIdentity, songIdentity, songKey } from '../../domain/songs/song-identity.ts';
import { storedShow } from './stored-show.ts';

interface Song {
  readonly artist: string;
  readonly title: string;
}

/** Remembers every song that was queued, or whose queued request got another song, between two states of the show. */
export function recordQueuedSongs(db: DatabaseSync, before: ShowState | null, after: ShowState): void {
  const changedVersions = new Set<string>();
  if (after.versions !== before?.versions) {
    // Compares objects by position, not content. When the first song is removed all others count
    // as changed, which costs look-ups but adds no wrong song.
    after.versions.forEach((version, index) => {
      if (version !== before?.versions[index]) changedVersions.add(version.id);
    });
  }
  after.requests.forEach((request, index) => {
    // An edited song changes its version and leaves the request as it was, so an unchanged request
    // is passed over only if its version is unchanged too.
    if (request === before?.requests[index] && !changedVersions.has(request.versionId)) return;
    const identity = queuedSong(after, request);
    const known = before === null ? null : queuedSong(before, byId.find(before.requests, request.id));
    if (identity !== null && identity !== known) remember(db, identity);
  });
}

/** A song without an artist or a title counts as seen. */
export function songSeenBefore(db: DatabaseSync, song: Song): boolean {
  const identity = songIdentity(song);
  if (identity === null) return true;
  const seen = db.prepare('SELECT 1 FROM song_queue_history WHERE identity IN (?, ?)');
  // A song queued without an artist is filed under its title alone and then stands for that title
  // by anyone, hence the second key.
  return seen.get(identity, unknownArtistKey(song.title)) !== undefined;
}

/** Fills the history of a database that has none yet from what was sung and what the show holds. */
export function seedSongHistory(db: DatabaseSync): void {
  for (const { artist, title } of db.prepare('SELECT artist, title FROM performance_history').all()) {
    const identity = historyKey({ artist, title });
    if (identity !== null) remember(db, identity);
  }
  const show = storedShow(db).read();
  if (show !== null) recordQueuedSongs(db, null, show);
}

function queuedSong(show: ShowState, request: QueueRequest | undefined): SongIdentity | null {
  const version = request === undefined ? undefined : byId.find(show.versions, request.versionId);
  return version === undefined ? null : historyKey(version);
}

/**
 * Takes unknown values because rows of the database come in unchecked. Without a title there is no
 * key; without a usable artist the title alone makes one.
 */
function historyKey(song: { readonly artist: unknown; readonly title: unknown }): SongIdentity | null {
  const { artist, title } = song;
  if (typeof artist !== 'string' || typeof title !== 'string' || title.trim() === '') return null;
  return songIdentity({ artist, title }) ?? unknownArtistKey(title);
}

function unknownArtistKey(title: string): SongIdentity {
  return songKey('', title);
}

function remember(db: DatabaseSync, identity: SongIdentity): void {
  db.prepare('INSERT OR IGNORE INTO song_queue_history (identity) VALUES (?)').run(identity);
}
