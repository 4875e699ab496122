/*
 * Picks one service's songs out of the host state and lists how far each is prepared. The selector
 * joins the queue with the songs under way, and the component reads its result, names the phase,
 * draws a bar for a download and offers a retry after a failure. What differs between services,
 * such as names and phase texts, comes in through the props.
 */
import type { SongProgress } from '../../../../src/bridges/preparation.ts';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import type { LibraryVersion, StreamingSource } from '../../../../src/domain/songs/library-version.ts';
import { classNames } from '../../components/class-names.ts';
import { derived } from '../../components/live-record.ts';
import { Problem } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost, useHostState } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';
import type { Action } from '../host/use-action.ts';
import { orderedQueue } from '../show/queue.ts';
import styles from './account-panel.module.css';

export interface PreparedSong {
  readonly version: LibraryVersion;
  /** Null: it is here. */
  readonly progress: SongProgress | null;
}

/** The songs of a service that are queued or prepared, without those whose turn to be brought hasn't come. */
export const preparedSongsOf = (provider: StreamingSource['provider']) =>
  derived(
    (state: HostState) => [orderedQueue(state), state.show?.versions, state.comingSongs],
    (queue, versions, coming): readonly PreparedSong[] =>
      [...new Set([...queue.map(({ versionId }) => versionId), ...Object.keys(coming)])].flatMap((id) => {
        // Queued ids come first and the Set drops repeats: a queue of a, b, a with b and c coming
        // gives a, b, c. Without a show there are no versions, so the version is undefined and the
        // song is left out below.
        const version = versions && byId.find(versions, id);
        // A queued song with no entry among the coming ones gets null, which is later told as
        // ready.
        const progress = coming[id] ?? null;
        // flatMap drops a song through the empty array, so one test covers an unknown version,
        // another service and a song still waiting.
        return version?.source?.provider === provider && progress?.phase !== 'waiting' ? { version, progress } : [];
      }),
  );

export interface SongPreparationListProps {
  readonly select: (state: HostState) => readonly PreparedSong[];
  readonly nameOf: (song: LibraryVersion) => string;
  /**
   * Ready and failed are worded alike for each service, in phaseText.
   */
  readonly phases: Readonly<Record<'authorizing' | 'downloading' | 'checking', string>>;
  /** What the bar of a download is called. */
  readonly barLabel: string;
  readonly retryFailed: string;
  readonly action: Action;
}

/** How far the songs of an account are. It takes the room that is left, and begins at its end, where the news are. */
export function SongPreparationList(props: SongPreparationListProps) {
  const { select, nameOf, phases, barLabel, retryFailed, action } = props;
  const { bridge } = useHost();
  const songs = useHostState(select);
  // This return must stay below the hooks, which React needs in the same order on each render.
  if (songs.length === 0) return null;
  // A refusal arrives as an answer with ok false, not as a rejection. Throwing turns it into one,
  // so that the action can tell it from a success.
  const retry = async (versionId: string) => {
    const answer = await bridge.prepareSong(versionId);
    if (!answer.ok) throw new Error(answer.error);
  };
  // While the total is unknown or 0 the bar gets neither value nor max and shows as indeterminate.
  // With 50 received of 200 it stands at a quarter.
  return (
    <>
      <h4>Song Preparation</h4>
      <div className={styles.preparation}>
        <ul>
          {songs.map(({ version, progress }) => (
            <li key={version.id}>
              <p>
                <bdi>{nameOf(version)}</bdi>
                <span className={classNames(progress?.phase === 'failed' && styles.failed)}>
                  {` · ${phaseText(progress, phases)}`}
                </span>
              </p>
              {progress?.phase === 'downloading' && (
                <progress
                  aria-label={barLabel}
                  {...(progress.total && { value: progress.received, max: progress.total })}
                />
              )}
              {progress?.phase === 'failed' && (
                <SteadyButton
                  tone="quiet"
                  disabled={action.busy}
                  onClick={() => void action.run(() => retry(version.id), '', retryFailed)}
                >
                  Retry
                </SteadyButton>
              )}
              <Problem>{progress?.failure ?? ''}</Problem>
            </li>
          ))}
        </ul>
      </div>
    </>
  );
}

function phaseText(progress: SongProgress | null, phases: SongPreparationListProps['phases']): string {
  if (progress === null || progress.phase === 'ready') return 'Ready to Play';
  if (progress.phase === 'failed') return 'Preparation Failed';
  // The phases have no text for waiting, so it borrows that of authorizing. Songs from
  // preparedSongsOf don't come here waiting, but the type allows it.
  return phases[progress.phase === 'waiting' ? 'authorizing' : progress.phase];
}
