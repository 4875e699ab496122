/*
 * Turns the stored record of a singer and one requested change into a new profile, or throws a
 * Refusal whose sentence the guest can read. The record is normalized first, then the type of the
 * change picks the edit. Edits of an existing playlist go through one helper that finds it by id
 * and replaces or drops it. Nothing is mutated or saved here: the steps return copies, so a throw
 * leaves the caller's record as it was.
 */
import { Refusal } from '../../../../../src/shared/refusal.ts';
import {
  findStarredPlaylist,
  isDisplayName,
  isEmail,
  isProfileId,
  isProfileName,
  MOST_PLAYLISTS,
  MOST_RECORDINGS,
  normalizePlaylistRecording,
  normalizeSingerProfile,
  type PlaylistRecording,
  recordingIdentity,
  type SingerPlaylist,
  type SingerProfile,
  starredPlaylistName,
} from './singer-profile.ts';

export type SingerProfileChange =
  | { readonly type: 'identity'; readonly displayName: string; readonly email: string }
  | {
      readonly type: 'set-starred';
      readonly recording: PlaylistRecording;
      /**
       * False takes the recording out, and never creates a playlist for it.
       */
      readonly selected: boolean;
      /** For the starred playlist, should there be none yet. */
      readonly newPlaylistId: string;
      /**
       * Used only while the stored profile has no name, and only if it is a valid one.
       */
      readonly displayName: string;
    }
  | {
      readonly type: 'create-playlist';
      readonly playlistId: string;
      readonly name: string;
      readonly recording?: PlaylistRecording;
    }
  | { readonly type: 'rename-playlist'; readonly playlistId: string; readonly name: string }
  | { readonly type: 'remove-playlist'; readonly playlistId: string }
  | { readonly type: 'add-recording'; readonly playlistId: string; readonly recording: PlaylistRecording }
  | { readonly type: 'remove-recording'; readonly playlistId: string; readonly key: string };

type ChangeOf<Type extends SingerProfileChange['type']> = Extract<SingerProfileChange, { readonly type: Type }>;

/** Of what is stored. Refused with a sentence for the guest. */
export function applySingerProfileChange(stored: unknown, change: SingerProfileChange): SingerProfile {
  // Nothing stored yet gives an empty profile, while an unreadable record throws here, before an
  // edit could replace it.
  const profile = normalizeSingerProfile(stored);
  switch (change.type) {
    case 'identity':
      return setIdentity(profile, change);
    case 'set-starred':
      return setStarred(profile, change);
    case 'create-playlist':
      return createPlaylist(profile, change);
    case 'rename-playlist':
      return withPlaylist(profile, change.playlistId, (playlist) => {
        // Only a playlist marked as starred is refused; one that merely bears the starred name can
        // still be renamed.
        if (playlist.kind) throw new Refusal('Your starred playlist follows your singer profile name.');
        return { ...playlist, name: checkedName(change.name) };
      });
    case 'remove-playlist':
      return withPlaylist(profile, change.playlistId, () => null);
    case 'add-recording':
      return withPlaylist(profile, change.playlistId, (playlist) => withRecording(playlist, change.recording));
    case 'remove-recording':
      return withPlaylist(profile, change.playlistId, (playlist) => withoutRecording(playlist, change.key));
  }
}

function setIdentity(profile: SingerProfile, change: ChangeOf<'identity'>): SingerProfile {
  // Trimmed before the check, so a field of nothing but spaces counts as no email.
  const email = change.email.trim();
  if (!isDisplayName(change.displayName) || !isEmail(email)) {
    throw new Refusal('Enter a display name of up to 100 characters and a valid optional email.');
  }
  return { ...withDisplayName(profile, change.displayName.trim()), email };
}

/**
 * Renames the marked playlist along with its singer: from Ann to Bo, "Ann's Starred Songs" becomes
 * "Bo's Starred Songs". Unmarked playlists keep their names.
 */
function withDisplayName(profile: SingerProfile, displayName: string): SingerProfile {
  const playlists = profile.playlists.map((playlist) =>
    playlist.kind ? { ...playlist, name: starredPlaylistName(displayName) } : playlist,
  );
  return { ...profile, displayName, playlists };
}

function setStarred(before: SingerProfile, change: ChangeOf<'set-starred'>): SingerProfile {
  const { selected, newPlaylistId, displayName } = change;
  const recording = checkedRecording(change.recording);
  // This lookup has to come before the name is set. For a nameless singer an unmarked playlist
  // called "Starred Songs" matches; once she is Ann, only "Ann's Starred Songs" would. The id
  // found here carries the match over to the renamed profile.
  const found = findStarredPlaylist(before);
  const isFirstName = before.displayName === '' && isProfileName(displayName);
  const profile = isFirstName ? withDisplayName(before, displayName.trim()) : before;
  const starred = profile.playlists.find(({ id }) => id === found?.id) ?? findStarredPlaylist(profile);
  // Taking away a star that has no playlist changes nothing, not even the singer's missing name.
  if (!starred && !selected) return before;
  const withStarred = starred ? profile : withNewStarred(profile, newPlaylistId);
  return withPlaylist(withStarred, starred?.id ?? newPlaylistId, (playlist) => {
    // Marks a playlist that was found by its name or has just been made, so later lookups no
    // longer depend on the name.
    const adopted = { ...playlist, kind: 'starred' } as const;
    return selected ? withRecording(adopted, recording) : withoutRecording(adopted, recordingIdentity(recording));
  });
}

function withNewStarred(profile: SingerProfile, id: string): SingerProfile {
  if (!isNewId(profile, id)) throw new Refusal('Could not create your starred playlist.');
  if (profile.playlists.length >= MOST_PLAYLISTS) {
    throw new Refusal('Delete a playlist before creating your starred playlist.');
  }
  const starred = { id, name: starredPlaylistName(profile.displayName), recordings: [] };
  // Still unmarked: the caller's edit adds the kind.
  return { ...profile, playlists: [...profile.playlists, starred] };
}

function createPlaylist(profile: SingerProfile, change: ChangeOf<'create-playlist'>): SingerProfile {
  const { playlistId: id, recording } = change;
  if (!isNewId(profile, id)) throw new Refusal('That playlist could not be created. Try again.');
  if (profile.playlists.length >= MOST_PLAYLISTS) throw new Refusal('You can save up to 50 playlists on this device.');
  const name = checkedName(change.name);
  const recordings = recording ? [checkedRecording(recording)] : [];
  return { ...profile, playlists: [...profile.playlists, { id, name, recordings }] };
}

/**
 * An edit that returns null removes the playlist. An unknown id is refused, not ignored, as the
 * playlist may have been deleted since the page showed it.
 */
function withPlaylist(
  profile: SingerProfile,
  playlistId: string,
  edit: (playlist: SingerPlaylist) => SingerPlaylist | null,
): SingerProfile {
  if (!profile.playlists.some(({ id }) => id === playlistId)) {
    throw new Refusal('This playlist is no longer available.');
  }
  const playlists = profile.playlists.map((playlist) => (playlist.id === playlistId ? edit(playlist) : playlist));
  return { ...profile, playlists: playlists.filter((playlist) => playlist !== null) };
}

function withRecording(playlist: SingerPlaylist, recording: PlaylistRecording): SingerPlaylist {
  const added = checkedRecording(recording);
  const key = recordingIdentity(added);
  // Stands before the limit, so adding a known song to a full playlist of 300 is no error and
  // changes nothing.
  if (playlist.recordings.some((known) => recordingIdentity(known) === key)) return playlist;
  if (playlist.recordings.length >= MOST_RECORDINGS) {
    throw new Refusal('This playlist has reached its 300-song limit.');
  }
  return { ...playlist, recordings: [...playlist.recordings, added] };
}

function withoutRecording(playlist: SingerPlaylist, key: string | null): SingerPlaylist {
  return { ...playlist, recordings: playlist.recordings.filter((known) => recordingIdentity(known) !== key) };
}

function isNewId({ playlists }: SingerProfile, id: string): boolean {
  return isProfileId(id) && !playlists.some((playlist) => playlist.id === id);
}

function checkedName(name: string): string {
  if (!isProfileName(name)) throw new Refusal('Enter a playlist name of up to 100 characters.');
  return name.trim();
}

/**
 * Returns a trimmed copy with known fields only. A valid recording key wins over the room and id,
 * so what is saved has exactly one identity.
 */
function checkedRecording(recording: PlaylistRecording): PlaylistRecording {
  const checked = normalizePlaylistRecording(recording);
  if (!checked) throw new Refusal('This recording has no playlist identity.');
  return checked;
}
