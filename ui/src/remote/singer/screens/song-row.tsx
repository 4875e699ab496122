import { memo } from 'react';
import type { GuestCatalogItem } from '../../../../../src/remote/guest-records.ts';
import type { SingerProfileStore } from '../profile/use-singer-profile.ts';
import type { SingerClient } from '../room/singer-client.ts';
import { PressButton } from './press-button.tsx';
import { StarButton } from './star-button.tsx';

interface SongRowProps {
  readonly client: SingerClient;
  readonly song: GuestCatalogItem;
  readonly showId: string;
  readonly singerName: string;
  readonly profile: SingerProfileStore;
  readonly isBlocked: boolean;
  /** How the guest's own request for the song stands, as long as that waits. */
  readonly waiting: string | undefined;
}

/** There may be a thousand of them on an old phone: each is drawn anew only when something of its own has changed. */
export const SongRow = memo(({ client, song, showId, singerName, profile, isBlocked, waiting }: SongRowProps) => {
  const { id, title, artist, source, recordingId } = song;
  return (
    <li>
      <strong dir="auto">{title}</strong>
      <span dir="auto">{artist}</span>
      <StarButton
        store={profile}
        recording={{ title, artist, source, recordingKey: recordingId, roomId: showId, id }}
        displayName={singerName}
      />
      <PressButton
        aria-label={artist ? `Request ${title} by ${artist}` : `Request ${title}`}
        aria-description={waiting}
        blocked={isBlocked || waiting !== undefined}
        onClick={() => client.request(id)}
      >
        Request
        {waiting && <small>{waiting}</small>}
      </PressButton>
    </li>
  );
});
