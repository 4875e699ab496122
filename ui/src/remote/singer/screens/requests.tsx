/*
 * Draws the guest's own requests from the current snapshot, each with a word for how it stands
 * and, while it is upcoming, a button to withdraw it. That word comes from wordFor, which the song
 * library uses too, so both places agree. No state is held here: a withdrawal goes to the client,
 * and the list changes once another snapshot is passed in.
 */
import { isActive, isQueued, isUpcoming } from '../../../../../src/domain/show/request-status.ts';
import type { GuestCatalogItem, GuestRequestRow, GuestSnapshot } from '../../../../../src/remote/guest-records.ts';
import type { SingerClient } from '../room/singer-client.ts';
import { PressButton } from './press-button.tsx';

interface RequestsProps {
  readonly client: SingerClient;
  readonly snapshot: GuestSnapshot;
  /** Name a song where the host sent no title. */
  readonly songs: readonly GuestCatalogItem[];
  readonly isBlocked: boolean;
}

export function Requests({ client, snapshot, songs, isBlocked }: RequestsProps) {
  const { requests, requestsTruncated } = snapshot;
  return (
    <section className="region requests">
      <h2>Your requests</h2>
      {requests.length === 0 && <p className="none">You have no current requests.</p>}
      <ul>
        {requests.map((request) => {
          // A request without a title borrows title and artist from the loaded song of the same
          // version. If that is not among the songs, the next line falls back to "Song" without an
          // artist.
          const song = request.title === undefined ? songs.find(({ id }) => id === request.versionId) : request;
          const { title = 'Song', artist = '' } = song ?? {};
          const { id, status } = request;
          return (
            <li key={id} className={classOf(status)}>
              <span>
                {artist && (
                  <>
                    <bdi>{artist}</bdi> —{' '}
                  </>
                )}
                <bdi>{title}</bdi>
              </span>
              <strong className={status === 'rejected' ? 'bad' : undefined}>{wordFor(request, snapshot)}</strong>
              {isUpcoming(status) && (
                <PressButton aria-label={`Withdraw ${title}`} blocked={isBlocked} onClick={() => client.withdraw(id)}>
                  Withdraw
                </PressButton>
              )}
            </li>
          );
        })}
      </ul>
      {requestsTruncated && <p>Showing up to 50 requests, prioritizing active requests.</p>}
    </section>
  );
}

/** How a request stands, as guests read it. */
export function wordFor({ id, status }: GuestRequestRow, { stage }: GuestSnapshot): string {
  if (!isQueued(status)) return status;
  // The stage only refines a queued request: without a stage, or without a turn that bears this
  // ID, it stays "Queued".
  const turn = stage?.queue.find(({ ownRequestId }) => ownRequestId === id);
  return turn?.status === 'preparing' ? 'Preparing' : 'Queued';
}

function classOf(status: GuestRequestRow['status']): string | undefined {
  // Asked first, so that a playing request keeps its own class whatever isActive says of it.
  if (status === 'playing') return 'playing';
  return isActive(status) ? undefined : 'over';
}
