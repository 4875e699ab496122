/*
 * Lays out the page of a guest who has joined: greeting and connection buttons, a warning while
 * the outcome of an earlier request is unknown, then the parts that need a snapshot. Actions go
 * out through the client, and the view brings back what became of them. The profile is read once
 * here, so the library and the starred songs draw from the same store.
 */
import { useRef } from 'react';
import { Icon } from '../../../components/icon.tsx';
import { useSingerProfile } from '../profile/use-singer-profile.ts';
import type { SingerClient } from '../room/singer-client.ts';
import type { SingerView } from '../room/singer-view.ts';
import { Applause } from './applause.tsx';
import { Availability } from './availability.tsx';
import { MissingSongForm } from './missing-song-form.tsx';
import { PhotoForm } from './photo-form.tsx';
import { PressButton } from './press-button.tsx';
import { Requests } from './requests.tsx';
import { SongLibrary } from './song-library.tsx';
import { StarredSongs } from './starred-songs.tsx';

interface RoomPageProps {
  readonly client: SingerClient;
  readonly view: SingerView;
  readonly isBusy: boolean;
}

/** What a guest sees once he has joined. */
export function RoomPage({ client, view, isBusy }: RoomPageProps) {
  const { snapshot, uncertain } = view;
  // Handed down to the library, which watches the height of the whole page: what comes or goes
  // above the songs would move them too.
  const page = useRef<HTMLElement>(null);
  // A hook has to run on each render, so this one is called before it is known whether there is a
  // snapshot.
  const profile = useSingerProfile(snapshot?.singerName ?? '');
  // An uncertain outcome blocks the parts below the warning, but not Refresh, Reconnect or the
  // warning's own buttons, which go by isBusy alone: they are the way out. With uncertain true and
  // isBusy false, "Request" is blocked and "Check request outcome" is not.
  const isBlocked = isBusy || uncertain;
  return (
    <main ref={page}>
      <div className="toolbar">
        {snapshot ? (
          <p>
            Hello, <bdi>{snapshot.singerName}</bdi>!
          </p>
        ) : (
          <p>Connecting to the show…</p>
        )}
        <PressButton blocked={isBusy} onClick={() => client.refresh()}>
          Refresh
        </PressButton>
        <PressButton blocked={isBusy} onClick={() => client.reconnect()}>
          Reconnect
        </PressButton>
      </div>
      {uncertain && <LostAnswer client={client} canRetry={view.retryAvailable} isBusy={isBusy} />}
      {snapshot && (
        <>
          {snapshot.photoEnabled && <PhotoForm client={client} isBlocked={isBlocked} />}
          {snapshot.applauseEnabled && <Applause client={client} snapshot={snapshot} isBlocked={isBlocked} />}
          <Availability client={client} snapshot={snapshot} isBlocked={isBlocked} />
          <Requests client={client} snapshot={snapshot} songs={view.songs} isBlocked={isBlocked} />
          <SongLibrary
            client={client}
            view={view}
            snapshot={snapshot}
            page={page}
            profile={profile}
            isBlocked={isBlocked}
          />
          <StarredSongs profile={profile} />
          <MissingSongForm client={client} isBlocked={isBlocked} />
        </>
      )}
    </main>
  );
}

interface LostAnswerProps {
  readonly client: SingerClient;
  /**
   * Adds the retry and makes it the primary button; until then the check is the primary one.
   */
  readonly canRetry: boolean;
  readonly isBusy: boolean;
}

function LostAnswer({ client, canRetry, isBusy }: LostAnswerProps) {
  return (
    <section className="warning" aria-label="Warning">
      <p>
        <Icon name="warning" />A previous request may have been received. Check its outcome before making another
        request.
      </p>
      <PressButton className={canRetry ? undefined : 'primary'} blocked={isBusy} onClick={() => client.checkOutcome()}>
        Check request outcome
      </PressButton>
      {canRetry && (
        <>
          <p>No outcome was found. You can retry the original action with its existing request ID.</p>
          <PressButton className="primary" blocked={isBusy} onClick={() => client.retryPending()}>
            Retry original action
          </PressButton>
        </>
      )}
    </section>
  );
}
