/*
 * Gives a component the stored profile of one singer name, with functions that change it. An
 * effect reads the record whenever the name changes. A change is applied to the stored record in
 * its own transaction, not to the copy in state, and the profile that comes back then replaces
 * that copy.
 */
import { useEffect, useMemo, useState } from 'react';
import { Refusal } from '../../../../../src/shared/refusal.ts';
import type { SingerProfileChange } from './change-profile.ts';
import { updateSingerProfile } from './profile-store.ts';
import {
  findStarredPlaylist,
  NEW_PROFILE,
  type PlaylistRecording,
  recordingIdentity,
  type SingerPlaylist,
  type SingerProfile,
} from './singer-profile.ts';

export interface SingerProfileStore {
  readonly profile: SingerProfile;
  readonly ready: boolean;
  /**
   * Empty unless reading failed; ready then stays false and changes are refused with this
   * sentence.
   */
  readonly storageError: string;
  /** Undefined before the first star. */
  readonly starred: SingerPlaylist | undefined;
  isStarred(recording: PlaylistRecording): boolean;
  saveIdentity(displayName: string, email: string): Promise<void>;
  createPlaylist(name: string, recording?: PlaylistRecording): Promise<void>;
  renamePlaylist(playlistId: string, name: string): Promise<void>;
  removePlaylist(playlistId: string): Promise<void>;
  addRecording(playlistId: string, recording: PlaylistRecording): Promise<void>;
  removeRecording(playlistId: string, key: string): Promise<void>;
  /** `fallbackName` names the profile when the singer has no name yet. */
  setStarred(recording: PlaylistRecording, selected: boolean, fallbackName: string): Promise<void>;
}

const UNREAD = { profile: NEW_PROFILE, ready: false, storageError: '' };

/** The profile that this phone keeps for a singer name. Changes fail with a sentence for the guest. */
export function useSingerProfile(singerName: string): SingerProfileStore {
  // The state remembers whose profile it holds. In the first render after a change of name it
  // still holds the former singer's, which the next line hides until the new one is read.
  const [read, setRead] = useState({ ...UNREAD, singerName });
  const { profile, ready, storageError } = read.singerName === singerName ? read : UNREAD;

  useEffect(() => {
    // Keeps a slow read for a former name from replacing the result of a later one.
    let isWanted = true;
    const take = (part: Partial<typeof UNREAD>) => isWanted && setRead({ ...UNREAD, singerName, ...part });
    updateSingerProfile(null, singerName).then(
      (stored) => take({ profile: stored, ready: true }),
      (error) => take({ storageError: changeFailure(error) }),
    );
    return () => {
      isWanted = false;
    };
  }, [singerName]);

  return useMemo(() => {
    const change = async (wanted: SingerProfileChange) => {
      // Rejects the promise before storage is touched. With no storage error the guest is told to
      // wait.
      if (!ready) throw new Refusal(storageError || 'Wait for your singer profile to load.');
      const changed = await updateSingerProfile(wanted, singerName);
      // The name may have changed during the write. The record is saved under the old name all the
      // same, but must not show under the new one.
      setRead((latest) => (latest.singerName === singerName ? { ...latest, profile: changed } : latest));
    };
    const starred = ready ? findStarredPlaylist(profile) : undefined;
    // With no starred playlist this is an empty set, so nothing counts as starred.
    const starredKeys = new Set(starred?.recordings.map(recordingIdentity));
    return {
      profile,
      ready,
      storageError,
      starred,
      isStarred: (recording) => starredKeys.has(recordingIdentity(recording)),
      saveIdentity: (displayName, email) => change({ type: 'identity', displayName, email }),
      createPlaylist: (name, recording) =>
        change({ type: 'create-playlist', playlistId: crypto.randomUUID(), name, ...(recording && { recording }) }),
      renamePlaylist: (playlistId, name) => change({ type: 'rename-playlist', playlistId, name }),
      removePlaylist: (playlistId) => change({ type: 'remove-playlist', playlistId }),
      addRecording: (playlistId, recording) => change({ type: 'add-recording', playlistId, recording }),
      removeRecording: (playlistId, key) => change({ type: 'remove-recording', playlistId, key }),
      setStarred: (recording, selected, fallbackName) =>
        change({
          type: 'set-starred',
          recording,
          selected,
          newPlaylistId: randomPlaylistId(),
          displayName: singerName || fallbackName,
        }),
    };
  }, [profile, ready, storageError, singerName]);
}

/** What the guest reads of a change that failed. */
export function changeFailure(error: unknown): string {
  // Only a Refusal carries words meant for the guest; other errors get a general sentence.
  return error instanceof Refusal ? error.message : 'That change could not be saved.';
}

/**
 * Sixteen random bytes become 32 hex digits, which fits the pattern for ids. The padding keeps the
 * length fixed: 5 gives "05".
 */
function randomPlaylistId(): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join('');
}
