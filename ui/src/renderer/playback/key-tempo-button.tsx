/*
 * Draws the button that sums up key and tempo, and the popover in which they are changed. The
 * browser opens and closes the popover; its toggle events set isOpen, which decides whether the
 * content is rendered and whether the popup is kept in place. Code that wants it closed therefore
 * hides the element and leaves isOpen to the event. Much of the rest looks after the focus, which
 * goes different ways for keyboard and mouse.
 */
import { type KeyboardEvent, type MouseEvent, useId, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { AdjustmentState, TrackAdjustmentSnapshot } from '../../../../src/bridges/track-adjustments.ts';
import type { AdjustmentKind } from '../../../../src/shared/track-adjustments.ts';
import { Button, IconButton } from '../../components/button.tsx';
import { InfoTip } from '../../components/info-tip.tsx';
import { keepPopoverPlaced } from '../../components/place-popover.ts';
import { usePopoverLayers } from '../../components/popover-layers.ts';
import { useHostState } from '../host/host.ts';
import { AdjustmentRow } from './adjustment-row.tsx';
import { ADJUSTMENT_TEXTS, directionOf, semitoneWord, signedSemitones, spokenAdjustment } from './adjustment-text.ts';
import styles from './key-tempo.module.css';
import { shownAdjustments } from './track-adjustments.ts';

/** What is done to the song on stage, and the popup that changes it. */
export function KeyTempoButton() {
  const adjustments = useHostState(shownAdjustments);
  // Null means that no song is loaded. The button then says so, whatever the adjustments hold.
  const generation = useHostState(({ show }) => show?.playback?.generationId ?? null);
  const id = useId();
  const trigger = useRef<HTMLButtonElement>(null);
  const popup = useRef<HTMLDivElement>(null);
  const closeButton = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  // The tips and rows inside share these layers, so that Escape can close what lies on top before
  // the popup itself.
  const layers = usePopoverLayers(isOpen);
  const { key, tempo } = adjustments;

  /** The focus goes back to where it was. */
  const close = () => popup.current?.hidePopover();
  // It belongs to the song for which it was opened. Closed before the next picture, it still knows what has the focus.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it runs because nothing more is told of that song.
  useLayoutEffect(() => {
    // Read before closing: once the popover is hidden, the focus may have left it and the question
    // below could no longer be answered.
    const focused = document.activeElement;
    // The close button has the focus also when only the mouse is used.
    const isUsedByKeys = focused !== closeButton.current && popup.current?.contains(focused);
    close();
    // A keyboard user would otherwise be left without a place on the page when the song changes.
    if (isUsedByKeys) trigger.current?.focus();
  }, [adjustments.generation]);
  useLayoutEffect(() => {
    // While it is closed there is nothing to place. The effect runs again when isOpen changes,
    // after the content has been rendered.
    if (!isOpen || !trigger.current || !popup.current) return;
    return keepPopoverPlaced(trigger.current, popup.current, { width: 360, align: 'end', preferAbove: true });
  }, [isOpen]);

  const keyDown = (event: KeyboardEvent) => {
    // An Escape that something inside has already used must not close the popup as well.
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    // The browser would otherwise close the whole popover on Escape, even when only a layer within
    // it should go.
    event.preventDefault();
    // One press closes one thing: first the active layer, and the popup only when no layer is
    // left.
    if (layers.active) layers.hide(layers.active.kind === 'menu');
    else close();
  };
  const press = ({ detail, currentTarget }: MouseEvent<HTMLElement>) => {
    close();
    // A click made with the keyboard has a detail of 0. The focus may then stay on the trigger, so
    // that the user can go on from there.
    if (detail === 0) return;
    // With the mouse: the next key is meant for the show.
    currentTarget.blur();
    // Hiding the popover can hand the focus back to the trigger, where the space bar would open it
    // again.
    trigger.current?.blur();
  };
  // The label replaces the button's visible text for a screen reader, so it has to carry both
  // values or states itself.
  const spoken =
    generation === null ? 'no song loaded' : `${spokenAdjustment('key', key)}, ${spokenAdjustment('tempo', tempo)}`;
  return (
    <>
      <Button ref={trigger} className={styles.trigger} popoverTarget={id} aria-label={`Key and Tempo, ${spoken}`}>
        Key &amp; Tempo
        <span>
          <Summary adjustments={adjustments} isLoaded={generation !== null} />
        </span>
      </Button>
      <div
        ref={popup}
        id={id}
        role="dialog"
        aria-label="Key &amp; Tempo"
        popover="auto"
        className={styles.popup}
        onKeyDown={keyDown}
        onBeforeToggle={({ target, currentTarget, newState }) => {
          // It has to stand in its place, with all that it holds, when it is seen.
          if (target === currentTarget && newState === 'open') flushSync(() => setOpen(true));
        }}
        onToggle={({ target, currentTarget, newState }) => {
          // Toggle events of elements inside must not change the state of the popup around them.
          if (target !== currentTarget) return;
          if (newState === 'closed') {
            // This also runs when the browser closed the popup, for instance after a click
            // outside, so cleaning up here covers each way of closing.
            layers.hide();
            setOpen(false);
          } else if (!currentTarget.contains(document.activeElement)) {
            // The focus moves in only if nothing inside has it yet; a field that took it keeps it.
            closeButton.current?.focus();
          }
        }}
      >
        {isOpen && (
          <>
            <header>
              <h2>Key &amp; Tempo</h2>
              <InfoTip
                id={`${id}-scope`}
                symbol="?"
                label="About performance scope"
                content="This performance only. Next song uses its own settings."
                layers={layers}
              />
              <InfoTip
                id={`${id}-song`}
                label="Current track and singer"
                content={songText(adjustments) || 'No current performance.'}
                layers={layers}
              />
              <IconButton ref={closeButton} icon="close" label="Close Key and Tempo" tip="" onClick={press} />
            </header>
            {(['key', 'tempo'] as const).map((kind) => (
              <AdjustmentRow key={kind} kind={kind} adjustments={adjustments} layers={layers} />
            ))}
          </>
        )}
      </div>
    </>
  );
}

function songText({ trackTitle, artist, singer }: TrackAdjustmentSnapshot): string {
  // Empty parts leave no stray dot: without an artist it reads "title · singer". If all three are
  // empty the result is empty too, and the caller puts its own sentence there.
  return [trackTitle, artist, singer].filter((text) => text !== '').join(' · ');
}

interface SummaryProps {
  readonly adjustments: TrackAdjustmentSnapshot;
  readonly isLoaded: boolean;
}

function Summary({ adjustments: { key, tempo }, isLoaded }: SummaryProps) {
  if (!isLoaded) return 'No song loaded';
  // One word stands for both only while both are being checked. If just one is, each half tells
  // its own state.
  if (key.state === 'checking' && tempo.state === 'checking') return 'Checking…';
  return (
    <>
      <AdjustmentValue kind="key" adjustment={key} /> · <AdjustmentValue kind="tempo" adjustment={tempo} />
    </>
  );
}

/**
 * The short form of one adjustment for the button. States without a usable value are dealt with
 * first, so the markup at the end can rely on the value.
 */
function AdjustmentValue({
  kind,
  adjustment,
}: {
  readonly kind: AdjustmentKind;
  readonly adjustment: AdjustmentState;
}) {
  const { state, value } = adjustment;
  const { label } = ADJUSTMENT_TEXTS[kind];
  if (state === 'unconfirmed') return `${label} ?`;
  if (state === 'checking') return `${label} …`;
  // Whatever state is left here has no value to show, and gets a dash.
  if (state !== 'ready' && state !== 'applying') return `${label} —`;
  // The direction doubles as the class name, so the names in the style sheet must match those that
  // directionOf returns.
  return (
    <b className={styles[directionOf(kind, adjustment)]}>
      {kind === 'tempo' ? (
        `${value}%`
      ) : (
        <>
          {signedSemitones(value)} <span className={styles.wide}>{semitoneWord(value)}</span>
          <span className={styles.narrow}>s/t</span>
        </>
      )}
    </b>
  );
}
