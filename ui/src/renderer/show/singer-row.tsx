/*
 * Draws one singer as a positioned list row with status, earnings and an actions button, or with
 * the rename form in their place. The button and a right click both set the menu's position, which
 * opens SingerMenu. The menu can start renaming, and endRenaming brings the row back and looks
 * after the focus.
 */
import { type MouseEvent, memo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { timedSingerReturnAt } from '../../../../src/domain/show/singer-availability.ts';
import { SINGER_ON_HOLD, type Singer } from '../../../../src/domain/show/state.ts';
import { classNames } from '../../components/class-names.ts';
import { useHostState } from '../host/host.ts';
import { RenameSinger } from './rename-singer.tsx';
import { SingerMenu } from './singer-menu.tsx';
import styles from './singer-row.module.css';
import { minutesAway } from './turn-status.ts';

export interface SingerRowProps {
  readonly singer: Singer;
  /** Null while points are off. */
  readonly points: number | null;
  /** Null while applause is off. */
  readonly credits: number | null;
  readonly removeBlocked: boolean;
  readonly index: number;
  readonly count: number;
  readonly top: number;
}

/**
 * SingerList spaces its rows by this same number, so the height set here and the given tops fit
 * together without gaps.
 */
export const SINGER_ROW_HEIGHT = 52;

export const SingerRow = memo(function SingerRow(props: SingerRowProps) {
  const { singer, points, credits, removeBlocked, index, count, top } = props;
  // A hold is a special value in the field that otherwise holds the end of an absence. The status
  // text asks for it before it looks at the minutes.
  const isOnHold = singer.unavailableUntilMs === SINGER_ON_HOLD;
  const minutes = useHostState(({ now }) => minutesAway(timedSingerReturnAt(singer.unavailableUntilMs), now));
  const [menu, setMenu] = useState<{ readonly x: number; readonly y: number } | null>(null);
  const [renaming, setRenaming] = useState(false);
  // Stays as it was for the next time.
  const [absence, setAbsence] = useState('5');

  // Null drops a part, zero doesn't: 0 points and 3 credits read "0 points · 3 applause credits".
  // With points null the first entry is false, and the filter removes it before the separator is
  // set.
  const earned = [points !== null && `${points} points`, credits !== null && `${credits} applause credits`];
  const actions = useRef<HTMLButtonElement>(null);
  const endRenaming = () => {
    // The actions button isn't in the document while the form is shown. Without flushSync it would
    // not be back yet when the next lines want to focus it.
    flushSync(() => setRenaming(false));
    // While the name was saved, the host may have gone on elsewhere.
    if (document.activeElement === document.body) actions.current?.focus();
  };
  const openBelow = ({ currentTarget }: MouseEvent) => {
    const { left, bottom } = currentTarget.getBoundingClientRect();
    setMenu({ x: left, y: bottom });
  };
  return (
    <li
      data-row={index}
      aria-posinset={index + 1}
      aria-setsize={count}
      className={styles.singer}
      style={{ top, height: SINGER_ROW_HEIGHT }}
      onContextMenu={(event) => {
        // Leaves the browser's own menu to the text field while a name is being edited.
        if (renaming) return;
        event.preventDefault();
        setMenu({ x: event.clientX, y: event.clientY });
      }}
    >
      {renaming ? (
        <RenameSinger singer={singer} onClose={endRenaming} />
      ) : (
        <>
          <strong dir="auto" title={singer.name}>
            {singer.name}
          </strong>
          <span className={classNames(styles.status, (isOnHold || minutes > 0) && styles.away)}>
            {isOnHold ? 'On hold' : minutes > 0 ? `Unavailable · back in ${minutes} min` : 'Available'}
          </span>
          <span className={styles.earned}>{earned.filter(Boolean).join(' · ')}</span>
          <button
            ref={actions}
            type="button"
            aria-label={`Actions for ${singer.name}`}
            aria-haspopup="menu"
            onClick={openBelow}
          >
            ⋯
          </button>
        </>
      )}
      {menu && (
        <SingerMenu
          {...menu}
          singer={singer}
          isOnHold={isOnHold}
          isAway={minutes > 0}
          removeBlocked={removeBlocked}
          absence={absence}
          onAbsence={setAbsence}
          onRename={() => setRenaming(true)}
          onClose={() => setMenu(null)}
        />
      )}
    </li>
  );
});
