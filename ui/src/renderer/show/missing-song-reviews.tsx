/*
 * Shows the requests for songs that the library lacks and lets the host set the status of each.
 * The component creates one reviews object, starts it when mounted, and draws from its live
 * record: an error, the items and the id being updated. A choice in a row goes back to that object
 * through setStatus, and the row shows the new status once the record holds it.
 */
import { useEffect, useState } from 'react';
import {
  isMissingSongStatus,
  MISSING_SONG_STATUSES,
  type MissingSongStatus,
} from '../../../../src/domain/songs/missing-song.ts';
import type { MissingSongReview } from '../../../../src/domain/songs/missing-song-review.ts';
import { DrawnRows } from '../../components/drawn-rows.tsx';
import { Pick } from '../../components/field.tsx';
import { useLiveRecord } from '../../components/live-record.ts';
import { EmptyNote } from '../../components/signs.tsx';
import { evenRows } from '../../components/visible-rows.ts';
import { useHost } from '../host/host.ts';
import styles from './requests-view.module.css';
import { reviewMissingSongs } from './review-missing-songs.ts';

/** Songs that guests asked for and the library doesn't have. */
export function MissingSongReviews() {
  const { bridge } = useHost();
  // The initializer runs once, so the same reviews object and its record last as long as the
  // component. Created in the render itself, it would lose its items each time.
  const [reviews] = useState(() => reviewMissingSongs(bridge));
  // React takes what `follow` returns as the cleanup for unmounting. The empty list keeps it from
  // starting again on later renders.
  useEffect(reviews.follow, []);
  const { items, error, updatingId } = useLiveRecord(reviews.state, (state) => state);
  return (
    <section aria-label="Unavailable song requests">
      <h3>Unavailable Song Requests</h3>
      {error && <EmptyNote tone="failed">{error}</EmptyNote>}
      <MissingSongRequestList items={items} updatingId={updatingId} onUpdate={reviews.setStatus} />
    </section>
  );
}

/**
 * Rows are placed by this number and not by their measured height, so the height that the
 * stylesheet gives a request has to agree with it.
 */
const ROW_HEIGHT = 52;

/**
 * The record type demands a label for each status, so a status added to the domain doesn't compile
 * until it is named here.
 */
const MISSING_SONG_STATUS_LABELS: Readonly<Record<MissingSongStatus, string>> = {
  pending: 'Pending',
  reviewing: 'Reviewing',
  fulfilled: 'Fulfilled',
  declined: 'Declined',
};

interface MissingSongRequestListProps {
  /** Null until they have come. */
  readonly items: readonly MissingSongReview[] | null;
  /**
   * The id of the item whose change is under way, or null. Any id marks the pickers of all rows as
   * disabled, not just that of the item itself.
   */
  readonly updatingId: string | null;
  /**
   * Gets the item as it was drawn and a status that has passed isMissingSongStatus, because the
   * value of a select is just a string to the type checker.
   */
  readonly onUpdate: (item: MissingSongReview, next: MissingSongStatus) => void;
}

function MissingSongRequestList({ items, updatingId, onUpdate }: MissingSongRequestListProps) {
  if (!items) return <EmptyNote tone="loading">Loading requests…</EmptyNote>;
  if (items.length === 0) return <EmptyNote>No unavailable song requests yet.</EmptyNote>;
  // The place in the list and its full length are written on each row for screen readers, so that
  // these stay right even if just some of the rows are in the document.
  return (
    <DrawnRows
      places={evenRows(items.length, ROW_HEIGHT)}
      rowId={(index) => items[index]?.id}
      kept={null}
      row={(index, top) => {
        // An index without an item draws nothing, which also covers a list that has become
        // shorter.
        const item = items[index];
        if (!item) return null;
        const { id, title, artist, singer, status } = item;
        return (
          <li
            key={id}
            data-row={index}
            aria-posinset={index + 1}
            aria-setsize={items.length}
            className={styles.request}
            style={{ top }}
          >
            <div className={styles.text}>
              <strong title={title}>
                <bdi>{title}</bdi>
                {artist && (
                  <span>
                    {' — '}
                    <bdi>{artist}</bdi>
                  </span>
                )}
              </strong>
              <p>
                requested by <bdi>{singer}</bdi>
              </p>
            </div>
            <Pick
              label="Status"
              aria-label={`Status for ${title}, requested by ${singer}`}
              value={status}
              aria-disabled={updatingId !== null}
              onChange={({ target }) => isMissingSongStatus(target.value) && onUpdate(item, target.value)}
            >
              {MISSING_SONG_STATUSES.map((choice) => (
                <option key={choice} value={choice}>
                  {MISSING_SONG_STATUS_LABELS[choice]}
                </option>
              ))}
            </Pick>
          </li>
        );
      }}
    />
  );
}
