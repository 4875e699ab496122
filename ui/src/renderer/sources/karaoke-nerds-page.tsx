/*
 * Searches the Karaoke Nerds catalog and lists what it finds, to be added to the library or
 * previewed. The typed text and the submitted query are kept apart: only the query drives
 * `useCatalogSearch`, whose page feeds the status lines, the tracks and the pager. All tracks
 * share the page's one `action`, so there is one place for its message, and one running action
 * blocks adding in every row.
 */
import { type SubmitEvent, useState } from 'react';
import { requestTrackOf } from '../../../../src/domain/library/library-results.ts';
import type { CatalogPage, CatalogTrack } from '../../../../src/domain/library/online-songs.ts';
import { dateText, dateTimeText } from '../../components/date-time-text.ts';
import { Problem } from '../../components/signs.tsx';
import { Entry, EntryButton, EntryList } from '../collections/entry-list.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { type Action, useAction } from '../host/use-action.ts';
import { CatalogPager } from '../library/online/catalog-pager.tsx';
import { catalogScope } from '../library/online/search-scopes.ts';
import { useCatalogSearch } from '../library/online/use-catalog-search.ts';
import { videoOf } from '../library/song-actions.ts';
import { addVideo } from './add-video.ts';
import { CatalogQuestion } from './catalog-question.tsx';
import styles from './sources-view.module.css';

export function KaraokeNerdsPage() {
  const scope = useHostState(catalogScope);
  const [text, setText] = useState('');
  /** What was looked for; empty while something else is typed. */
  const [query, setQuery] = useState('');
  // An empty query switches the search off, so nothing is asked before the first submit.
  const search = useCatalogSearch({ query, enabled: query !== '', scope });
  const { page, phase } = search;
  const action = useAction();
  const isSearching = phase === 'waiting' || phase === 'searching';

  // Each keystroke drops the query, so a changed text isn't searched until it is submitted.
  const type = (typed: string) => {
    setText(typed);
    setQuery('');
  };
  const submit = (event: SubmitEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    action.forget();
    // Setting the same query again would change no state and so start nothing, hence the restart.
    // If "moon" was searched and is submitted again untouched, it restarts. If it was retyped, the
    // query is empty by now and is set afresh.
    if (text.trim() === query) search.restart();
    else setQuery(text.trim());
  };
  return (
    <section aria-label="Karaoke Nerds catalog">
      <h3>Karaoke Nerds</h3>
      <div className={styles.notes}>
        <p>
          Search directly in Song Library to choose a singer and queue a Karaoke Nerds recording. Requesting it
          schedules a permanent yt-dlp download; saved videos play through your selected output, including offline. This
          page also lets you save a manual YouTube link to the library. Choose the download folder in Preferences.
        </p>
        <p>
          Search the configured shared catalog or saved local snapshot. Add to Library saves a recording for later;
          queue it from Song Library when ready to download. Preview opens the separate, manually controlled player.
        </p>
      </div>
      <CatalogQuestion
        label="Artist or song title"
        text={text}
        onType={type}
        locked={isSearching || search.loading}
        onSubmit={submit}
      >
        {isSearching ? 'Searching…' : 'Search catalog'}
      </CatalogQuestion>
      <div className={styles.said}>
        {page && <CatalogSays page={page} />}
        <Problem>{action.message}</Problem>
      </div>
      {page && page.tracks.length > 0 && (
        <div className={styles.found}>
          <EntryList items={page.tracks} idOf={({ id }) => String(id)} askedFor={page}>
            {(track) => <Track track={track} action={action} />}
          </EntryList>
        </div>
      )}
      <CatalogPager pages={search} onRestart={search.restart} />
    </section>
  );
}

function Track({ track, action }: { readonly track: CatalogTrack; readonly action: Action }) {
  const host = useHost();
  // The brand's name comes before the bare brand, and the fixed text appears only when both are
  // null or undefined. Both buttons need a `youtubeId`. It is put back into the track for
  // `requestTrackOf`, so that the type knows it is there.
  const { title, artist, brandName, brand, youtubeId } = track;
  // The bridge tells of a refusal in its answer. Throwing turns it into a failure for
  // `action.run`, as `addVideo` does.
  const preview = async (id: string) => {
    const answer = await host.bridge.openCommunityVideo(id);
    if (!answer.ok) throw new Error(answer.error);
  };
  return (
    <Entry
      title={title}
      names={[artist]}
      facts={[
        brandName ?? brand ?? 'Brand not identified',
        youtubeId ? `YouTube ID: ${youtubeId}` : 'No supported YouTube link',
      ]}
    >
      {youtubeId && (
        <>
          <EntryButton
            aria-label={`Add ${title} to Library`}
            disabled={action.busy}
            onClick={() => void action.run(() => addVideo(host, videoOf(requestTrackOf({ ...track, youtubeId }))), '')}
          >
            Add to Library
          </EntryButton>
          <EntryButton
            aria-label={`Preview ${title} on YouTube`}
            onClick={() => void action.run(() => preview(youtubeId), '')}
          >
            Preview YouTube
          </EntryButton>
        </>
      )}
    </Entry>
  );
}

const REJECTED = 'Shared catalog access was rejected. Check the client configuration in Preferences.';
/**
 * Also the fallback for a status that neither table below knows.
 */
const FAILED = 'The shared catalog request could not be completed. Check the connection and try again.';

/**
 * Statuses that are told as a problem.
 */
const PROBLEMS: Partial<Record<CatalogPage['status'], string>> = {
  unauthorized: REJECTED,
  forbidden: REJECTED,
  'configuration-error': 'Choose a valid private shared catalog configuration in Preferences.',
  'timed-out': FAILED,
  'invalid-request': FAILED,
  'invalid-response': FAILED,
  'rate-limited': FAILED,
};

/**
 * Statuses told calmly in a status region. Being listed here is what keeps a status from being
 * shown as a problem.
 */
const ABSENCES: Partial<Record<CatalogPage['status'], string>> = {
  missing: 'No local catalog snapshot was found on this computer.',
  uninitialized: 'The local catalog snapshot has not been initialized.',
  unavailable:
    'The catalog could not be reached or read, and no matching offline search was available. Check the connection or local snapshot.',
};

function CatalogSays({ page }: { readonly page: CatalogPage }) {
  const { status, cachePersisted } = page;
  // "missing" has an entry in `ABSENCES` and goes on to the status region. "rate-limited" has
  // none, so it ends here with `FAILED`.
  if (status !== 'ready' && !ABSENCES[status]) return <Problem>{PROBLEMS[status] ?? FAILED}</Problem>;
  return (
    <div role="status">
      <p>
        {status === 'ready' ? (
          <>
            <span>{sourceText(page)}</span>
            <span>{countText(page)}</span>
          </>
        ) : (
          ABSENCES[status]
        )}
      </p>
      {cachePersisted === false && (
        <p>This search could not be saved for offline use. Check available disk space and app data permissions.</p>
      )}
    </div>
  );
}

/**
 * Names where the page came from. The time of fetching is told only for the offline cache: for the
 * shared catalog it is worked out but not used. Without a source nothing is said, not even that
 * the page is stale.
 */
function sourceText({ source, fetchedAt, stale }: CatalogPage): string {
  if (!source) return '';
  const from = fetchedAt === undefined ? '' : ` from ${dateTimeText(fetchedAt)}`;
  const name = source === 'offline-cache' ? `Offline saved search${from}` : 'Shared catalog';
  return stale ? `${name} · Catalog may be stale or its upstream refresh time is unknown.` : name;
}

function countText({ tracks, nextCursor, lastSuccess }: CatalogPage): string {
  // Counts the tracks of this page. One track gives "1 result shown." An empty page with a cursor
  // isn't the end, so it asks to load on. Only an empty page without a cursor says that nothing
  // matches.
  const count =
    tracks.length > 0
      ? `${tracks.length} ${tracks.length === 1 ? 'result' : 'results'} shown.`
      : nextCursor
        ? 'Load the next page to continue searching.'
        : 'No songs match this search.';
  // Only null leaves out the sentence about the snapshot.
  return lastSuccess === null ? count : `${count} Snapshot updated ${dateText(lastSuccess)}.`;
}
