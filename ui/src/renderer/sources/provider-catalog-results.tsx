/*
 * Draws the answer of a search that its parent runs: one section for each service, with its
 * message and songs. A song's button asks the bridge to open the service's page. Every `Match` has
 * its own action, so a slow or failed opening marks that row alone.
 */
import type { ProviderCatalogResult, ProviderCatalogSong } from '../../../../src/domain/library/online-songs.ts';
import { Badge, Problem } from '../../components/signs.tsx';
import { Entry, EntryButton } from '../collections/entry-list.tsx';
import { useHost } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import type { Search } from '../library/online/use-search.ts';
import styles from './sources-view.module.css';

/**
 * The sentence under the list spells out this number, so the two must change together. It appears
 * from exactly 50 songs on, when none need have been cut; 49 don't bring it up.
 */
const MOST_SHOWN = 50;

/**
 * Has no entry for "idle", which returns before this is read.
 */
const PROGRESS = {
  waiting: 'Waiting for your search…',
  searching: 'Searching service catalogs…',
  complete: '',
};

/** Songs that can be looked at on their service's own pages, not queued. */
export function ProviderCatalogResults({ search }: { readonly search: Search<readonly ProviderCatalogResult[]> }) {
  // An answer is drawn in any phase but idle, so results can stand beside the progress line. A
  // complete search with an empty list shows no problem; only a missing answer does.
  const { phase, answer } = search;
  if (phase === 'idle') return null;
  return (
    <section className={styles.matches} aria-label="Service catalog matches" aria-busy={phase !== 'complete'}>
      <h3>
        Service Catalogs
        <Badge>Search Only</Badge>
      </h3>
      <p className={styles.note}>
        These matches cannot be queued or played in this app yet. Local songs and Karaoke Nerds keep their usual
        playback controls.
      </p>
      {phase !== 'complete' && <p role="status">{PROGRESS[phase]}</p>}
      <Problem>
        {phase === 'complete' && !answer
          ? 'Service catalog search is unavailable. Your local and Karaoke Nerds searches are unaffected.'
          : ''}
      </Problem>
      {answer?.map((result) => (
        <Matches key={result.provider} {...result} />
      ))}
    </section>
  );
}

function Matches({ label, status, songs, message }: ProviderCatalogResult) {
  // Songs are listed only for "ok", even if others came along. The service's own message goes
  // before the fixed sentence.
  const isThere = status === 'ok';
  return (
    <section aria-label={`${label} catalog results`}>
      <h4>{label}</h4>
      <p>{message || (isThere ? '' : 'Catalog access is unavailable. Check this service in Sources.')}</p>
      {isThere && songs.length === 0 && <p>No matching songs returned.</p>}
      {isThere && songs.length > 0 && (
        <ul>
          {songs.slice(0, MOST_SHOWN).map((song) => (
            <li key={song.id}>
              <Match song={song} label={label} />
            </li>
          ))}
        </ul>
      )}
      {isThere && songs.length >= MOST_SHOWN && <p>Showing the first 50 matches. Refine your search for more.</p>}
    </section>
  );
}

function Match({ song, label }: { readonly song: ProviderCatalogSong; readonly label: string }) {
  const { openProviderCatalogSong } = useHost().bridge;
  const { busy, message, run } = useAction();
  // `webUrl` only decides whether there is a button; the bridge gets the provider and the id. A
  // missing language is filtered out, so no separator is left dangling.
  const { provider, id, title, artist, language, webUrl } = song;
  const open = () =>
    run(
      () => openProviderCatalogSong({ provider, id }),
      '',
      'The provider page could not be opened. Your show is unchanged.',
    );
  return (
    <>
      <Entry
        title={title}
        names={[artist ?? 'Unknown artist']}
        facts={[label]}
        more={['Search only', 'Playback pending', language].filter(Boolean).join(' · ')}
      >
        {webUrl && (
          <EntryButton aria-label={`View ${title} on ${label}`} disabled={busy} onClick={() => void open()}>
            {busy ? 'Opening…' : `View on ${label}`}
          </EntryButton>
        )}
      </Entry>
      <Problem>{message}</Problem>
    </>
  );
}
