/*
 * Draws the star that adds a recording to the starred songs or takes it out, both in the library
 * and in the starred list. Whether it is on comes from the store; the button itself only remembers
 * that a change is under way and why the last one failed.
 */
import { useState } from 'react';
import { type PlaylistRecording, recordingIdentity, starredPlaylistName } from '../profile/singer-profile.ts';
import { changeFailure, type SingerProfileStore } from '../profile/use-singer-profile.ts';

interface StarButtonProps {
  readonly store: SingerProfileStore;
  readonly recording: PlaylistRecording;
  /** Names the profile, should it have no name yet. */
  readonly displayName: string;
}

export function StarButton({ store, recording, displayName }: StarButtonProps) {
  const { profile, ready, starred } = store;
  const [isSaving, setSaving] = useState(false);
  const [failure, setFailure] = useState('');
  // Stands after the hooks, which must run on each render. A recording without an identity gets no
  // star.
  if (recordingIdentity(recording) === null) return null;

  const isStarred = store.isStarred(recording);
  const label = isStarred ? `Remove ${recording.title} from starred songs` : `Star ${recording.title}`;
  const playlistName = starred?.name ?? starredPlaylistName(profile.displayName || displayName);

  const press = async () => {
    // While saving, the button is only aria-disabled and still takes clicks, so a second press has
    // to end here.
    if (isSaving) return;
    setFailure('');
    setSaving(true);
    try {
      await store.setStarred(recording, !isStarred, displayName);
    } catch (error) {
      setFailure(changeFailure(error));
    }
    // Reached after a failure too, so the guest can try again.
    setSaving(false);
  };

  return (
    <>
      <button
        type="button"
        className="star"
        aria-label={label}
        aria-description={recording.artist || undefined}
        aria-pressed={isStarred}
        title={isStarred ? label : `Save to ${playlistName}`}
        disabled={!ready}
        aria-disabled={isSaving || undefined}
        onClick={press}
      >
        {isStarred ? '★' : '☆'}
      </button>
      {failure && (
        <em className="bad" role="alert">
          {failure}
        </em>
      )}
    </>
  );
}
