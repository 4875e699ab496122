import { MAX_PLAYLIST_ENTRIES, type PlaylistFile } from '../../domain/library/playlist-file.ts';
import type { MatchCandidate } from '../../domain/library/playlist-match.ts';
import { isVersionAllowed } from '../../domain/show/allowed-versions.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { type RecordingKey, recordingKeyFor } from '../../domain/songs/recording-key.ts';
import type { Running } from '../running.ts';

type Library = Pick<Running, 'store' | 'state' | 'settings'>;

/** A playlist for others, without the songs that the show doesn't allow. Null: there is no such playlist. */
export function playlistForOthers(
  { store, state, settings }: Library,
  playlistId: string,
): { readonly file: PlaylistFile; readonly omitted: number } | null {
  const playlist = store.collections.playlistForTransfer(playlistId);
  if (playlist === null) return null;
  const allowed = playlist.versionIds.filter((id) => isVersionAllowed(state, id, settings));
  // One song too many is enough for a refusal.
  const songs = allowed.slice(0, MAX_PLAYLIST_ENTRIES + 1).flatMap((id) => {
    const version = byId.find(state.versions, id);
    if (version === undefined) return [];
    const { title, artist, source } = version;
    return { title, artist, recording: recordingKeyFor(source, store.media(id)?.fingerprint) };
  });
  return {
    file: { format: 'qmr-playlist', version: 1, name: playlist.name, songs },
    omitted: playlist.versionIds.length - allowed.length,
  };
}

/** The songs of the show that are one of these recordings. Looking for the few is quick, also in a large library. */
export function songsWithRecording(
  { store, state, settings }: Library,
  recordings: ReadonlySet<RecordingKey>,
): readonly MatchCandidate[] {
  const contents = [...recordings].flatMap((key) => (key.startsWith('sha256:') ? key.slice('sha256:'.length) : []));
  const fingerprints = store.mediaWithContent(contents);
  return state.versions.flatMap(({ id, source }) => {
    const recording = recordingKeyFor(source, fingerprints.get(id));
    if (recording === null || !recordings.has(recording)) return [];
    return { versionId: id, recording, allowed: isVersionAllowed(state, id, settings) };
  });
}
