/*
 * Shows the view in which the host adds singers and looks after those in the show. NewSinger sends
 * a typed name to the host. SingerList joins the singers with their accounts and open requests and
 * draws a SingerRow for each place that DrawnRows asks for. Another part of the app can leave a
 * singer's id in soughtSingerId; the list then focuses that row and clears the id.
 */
import { useEffect, useRef, useState } from 'react';
import { bySingerId } from '../../../../src/domain/show/keyed-lists.ts';
import { isActive, performersOf } from '../../../../src/domain/show/request-status.ts';
import { isVisibleName } from '../../../../src/domain/show/singer-name.ts';
import type { Singer } from '../../../../src/domain/show/state.ts';
import { DrawnRows, type RowFocus } from '../../components/drawn-rows.tsx';
import { derived } from '../../components/live-record.ts';
import { EmptyNote } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { evenRows } from '../../components/visible-rows.ts';
import { useHost, useHostState } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';
import { Explanation, ScrollingView } from '../host/scrolling-view.tsx';
import { addSinger } from './singer-actions.ts';
import { presentSingers } from './singer-fields.tsx';
import { SINGER_ROW_HEIGHT, SingerRow } from './singer-row.tsx';
import styles from './singers-view.module.css';

/** Who is in the show, and whether they can sing now. */
export function SingersView() {
  return (
    <ScrollingView title="Singers">
      <NewSinger />
      <h3>In This Show</h3>
      <Explanation>
        Timed absences expire automatically. A hold lasts until you choose Return now. Both keep existing requests and
        limit new arrivals to one upcoming request.
      </Explanation>
      <SingerList />
    </ScrollingView>
  );
}

function NewSinger() {
  const host = useHost();
  const [name, setName] = useState('');
  const field = useRef<HTMLInputElement>(null);
  const isBlank = !isVisibleName(name);
  const submit = async () => {
    // A form can also be submitted with Enter, so the check doesn't rest on the button alone.
    if (isBlank) return;
    // The next name may be typed at once. One that was refused comes back.
    setName('');
    field.current?.focus();
    // Restores the refused name if the field is still empty. If "Ana" is refused while "Bo" is
    // being typed, "Bo" stays. The name used here is the one from the moment of submitting, not
    // what the field holds by now.
    if (!(await addSinger(host, name))) setName((next) => next || name);
  };
  return (
    <form
      className={styles.newSinger}
      onSubmit={(event) => {
        event.preventDefault();
        void submit();
      }}
    >
      <label>
        Singer name
        <input
          ref={field}
          placeholder="Enter a name"
          maxLength={100}
          autoComplete="off"
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
      </label>
      <SteadyButton type="submit" tone="primary" disabled={isBlank}>
        Add singer
      </SteadyButton>
    </form>
  );
}

/** Singers who still have a song to sing can't leave the show. */
const singersWithSongs = derived(
  ({ show }: HostState) => [show?.requests],
  (requests = []): ReadonlySet<string> =>
    new Set(requests.filter(({ status }) => isActive(status)).flatMap(performersOf)),
);

/** Of a singer who has no account yet. */
const NEW_ACCOUNT = { points: 0, credits: 3 };

function SingerList() {
  const singers = useHostState(presentSingers);
  // Flattened from the performers of active requests, so one request can block the removal of more
  // than one singer.
  const withSongs = useHostState(singersWithSongs);
  const accounts = useHostState(({ show }) => show?.points?.accounts);
  const { pointsEnabled, applauseEnabled } = useHostState((state) => state.settings);
  const rows = useRef<RowFocus>(null);
  // Has to stand above the early return, because React needs the same hooks in the same order on
  // each render, with singers or without.
  useSoughtSinger(singers, (place) => rows.current?.focusRow(place));
  if (singers.length === 0) return <EmptyNote>No singers yet.</EmptyNote>;
  return (
    <DrawnRows
      ref={rows}
      aria-label="Singers in this show"
      places={evenRows(singers.length, SINGER_ROW_HEIGHT)}
      rowId={(index) => singers[index]?.id}
      kept={null}
      row={(index, top) => {
        // The index comes from DrawnRows and is checked before use; a place without a singer draws
        // nothing.
        const singer = singers[index];
        if (!singer) return null;
        const account = (accounts && bySingerId.find(accounts, singer.id)) ?? NEW_ACCOUNT;
        return (
          <SingerRow
            key={singer.id}
            singer={singer}
            points={pointsEnabled ? account.points : null}
            credits={applauseEnabled ? account.credits : null}
            removeBlocked={withSongs.has(singer.id)}
            index={index}
            count={singers.length}
            top={top}
          />
        );
      }}
    />
  );
}

function useSoughtSinger(singers: readonly Singer[], leadTo: (place: number) => void): void {
  const { state } = useHost();
  const soughtId = useHostState((current) => current.soughtSingerId);
  // Without a dependency list this runs after each render. The cleanup cancels the frame of the
  // render before, so the callback that gets to run has the latest singers and leadTo.
  useEffect(() => {
    if (soughtId === '') return;
    // Once the rows are drawn.
    const frame = requestAnimationFrame(() => {
      // Cleared before the focus moves, so later renders return early and don't pull the focus
      // back to this row.
      state.change({ soughtSingerId: '' });
      leadTo(singers.findIndex(({ id }) => id === soughtId));
    });
    return () => cancelAnimationFrame(frame);
  });
}
