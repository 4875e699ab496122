import { findStarredPlaylist, recordingIdentity } from '../profile/singer-profile.ts';
import type { SingerProfileStore } from '../profile/use-singer-profile.ts';
import { StarButton } from './star-button.tsx';

export function StarredSongs({ profile: store }: { readonly profile: SingerProfileStore }) {
  const playlist = store.ready && findStarredPlaylist(store.profile);
  if (!playlist) return null;
  const { name, recordings } = playlist;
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
}
