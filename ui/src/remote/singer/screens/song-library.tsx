/*
 * Draws the host's songs with a search field above and a button for more below. What is typed goes
 * straight to the client, and the songs come back through the view. Each song is matched with the
 * guest's waiting requests, so its row can say how that request stands. useSteadySongs keeps in
 * place what the guest is looking at while the list changes.
 */
import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import type { GuestSnapshot } from '../../../../../src/remote/guest-records.ts';
import { classNames } from '../../../components/class-names.ts';
import { Icon } from '../../../components/icon.tsx';
import type { SingerProfileStore } from '../profile/use-singer-profile.ts';
import type { SingerClient } from '../room/singer-client.ts';
import type { SingerView } from '../room/singer-view.ts';
import { songKey } from '../room/song-list.ts';
import { requestOf, waitingRequests } from '../room/waiting-requests.ts';
import { PressButton } from './press-button.tsx';
import { wordFor } from './requests.tsx';
import { SongRow } from './song-row.tsx';
import { useLasting } from './use-lasting.ts';
import { useSteadySongs } from './use-steady-songs.ts';

interface SongLibraryProps {
  readonly client: SingerClient;
  readonly view: SingerView;
  readonly snapshot: GuestSnapshot;
  readonly page: RefObject<HTMLElement | null>;
  readonly profile: SingerProfileStore;
  readonly isBlocked: boolean;
}

export function SongLibrary({ client, view, snapshot, page, profile, isBlocked }: SongLibraryProps) {
  // An empty list alone doesn't mean that nothing matches: the text for that also needs listed to
  // be true and searching to be over.
  const { songs, listed, nextOffset, searching, growing } = view;
  const { showId, singerName } = snapshot;
  const waiting = waitingRequests(view);
  const isReadingOn = useLasting(view.readingOn);
  const library = useRef<HTMLElement>(null);
  useSteadySongs(page, library);
  // The guest came for the songs.
  useLayoutEffect(() => {
    // A layout effect runs before the browser paints, so the guest doesn't see the page jump. The
    // empty dependencies keep later renders from scrolling him back.
    library.current?.scrollIntoView();
  }, []);

  return (
    <section className={classNames('library', growing && 'growing')} ref={library}>
      <h2>Song library</h2>
      <SearchField client={client} />
      <p role="status">
        {searching && (
          <>
            <span className="spinner" />
            Searching…
          </>
        )}
        {!searching && listed && songs.length === 0 && 'No songs match your search.'}
      </p>
      {profile.storageError && <p>Starred songs are unavailable in this browser.</p>}
      <ul className="songs" aria-busy={searching}>
        {songs.map((song) => {
          // The row gets the finished word, not the request or the snapshot: an equal string
          // doesn't make the memoized row draw anew.
          const request = requestOf(song, waiting);
          return (
            <SongRow
              key={songKey(song)}
              {...{ client, song, showId, singerName, profile, isBlocked }}
              waiting={request && wordFor(request, snapshot)}
            />
          );
        })}
      </ul>
      {nextOffset !== null && (
        <PressButton className="more" blocked={isReadingOn} onClick={() => client.more()}>
          Load more songs
        </PressButton>
      )}
    </section>
  );
}

function SearchField({ client }: { readonly client: SingerClient }) {
  const [text, setText] = useState('');
  // An empty element before the field. The field itself stays in sight while songs scroll by, so
  // scrolling to it would not lead back to the first songs.
  const place = useRef<HTMLDivElement>(null);
  // Under the head: the phone's keyboard takes the lower half.
  const moveUp = () => place.current?.scrollIntoView();
  return (
    <>
      <div ref={place} />
      <label className="search">
        <Icon name="search" />
        <input
          type="search"
          enterKeyHint="search"
          aria-label="Search host library"
          placeholder="Search host library"
          maxLength={200}
          value={text}
          onFocus={moveUp}
          onChange={({ currentTarget }) => {
            // Needed besides onFocus, since the guest may have scrolled on with the field still
            // focused.
            moveUp();
            setText(currentTarget.value);
            void client.search(currentTarget.value);
          }}
          onKeyDown={({ key, currentTarget }) => {
            // The search is already under way by then, so Enter only gives up the focus, which
            // puts the phone's keyboard away.
            if (key === 'Enter') currentTarget.blur();
          }}
        />
      </label>
    </>
  );
}
