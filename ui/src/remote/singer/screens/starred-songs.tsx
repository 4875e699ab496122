/*
 * Lists the starred recordings in a fold-out under the list's name and count, and draws nothing
 * while the store has no such list. Each row has the library's StarButton, which takes the song
 * out here. Being memoized, it is drawn anew only for another store object.
 */
import { memo } from 'react';
import { recordingIdentity } from '../profile/singer-profile.ts';
import type { SingerProfileStore } from '../profile/use-singer-profile.ts';
import { StarButton } from './star-button.tsx';

export const StarredSongs = memo(({ profile: store }: { readonly profile: SingerProfileStore }) => {
  if (!store.starred) return null;
  const { name, recordings } = store.starred;
  return (
    <details className="region">
      <summary>
        <span>
          <bdi>{name}</bdi> ({recordings.length})
        </span>
      </summary>
      <ul className="songs">
        {recordings.map((recording) => (
          <li key={recordingIdentity(recording)}>
            <strong dir="auto">{recording.title}</strong>
            <span dir="auto">{recording.artist}</span>
            <StarButton store={store} recording={recording} displayName="" />
          </li>
        ))}
      </ul>
    </details>
  );
});
