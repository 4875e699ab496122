/*
 * Shows the key or tempo of the current song and lets the host step, type, reset or save it. The
 * confirmed value comes in through `adjustments`; a change is sent over the bridge and is not
 * written into local state, so the field follows the next snapshot. Local state holds the text
 * being typed, whether it was refused, and what is being done. Buttons, arrow keys and Enter all
 * end in `apply`, which checks the range.
 */
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import type { TrackAdjustmentSnapshot } from '../../../../src/bridges/track-adjustments.ts';
import { type AdjustmentKind, TRACK_ADJUSTMENT_LIMITS } from '../../../../src/shared/track-adjustments.ts';
import { classNames } from '../../components/class-names.ts';
import { InfoTip } from '../../components/info-tip.tsx';
import type { PopoverLayers } from '../../components/popover-layers.ts';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import {
  ADJUSTMENT_TEXTS,
  describeAdjustment,
  directionOf,
  rangeHint,
  semitoneWord,
  signedSemitones,
  typedAdjustment,
  valueText,
} from './adjustment-text.ts';
import styles from './key-tempo.module.css';
import { SaveMenu } from './save-adjustment-menu.tsx';

const CHANGING = 'Submitting change…';

export interface AdjustmentRowProps {
  readonly kind: AdjustmentKind;
  readonly adjustments: TrackAdjustmentSnapshot;
  readonly layers: PopoverLayers;
}

/** One value of the song: shown as the player confirmed it, changed in steps or by typing. */
export function AdjustmentRow({ kind, adjustments, layers }: AdjustmentRowProps) {
  const { bridge } = useHost();
  const id = useId();
  const field = useRef<HTMLInputElement>(null);
  // Null means nobody is typing and the field shows the song's value. An empty string is
  // different: the host has cleared the field, and it must stay empty.
  const [typed, setTyped] = useState<string | null>(null);
  /** What was typed can't be taken. Said until the host goes on, also when the field has its value back. */
  const [isRefused, setRefused] = useState(false);
  const { busy, message, hasFailed, run, forget } = useAction();
  const [doing, setDoing] = useState('');

  const { generation, singer } = adjustments;
  const adjustment = adjustments[kind];
  const { state, value, target, reason } = adjustment;
  const { min, max, step, original } = TRACK_ADJUSTMENT_LIMITS[kind];
  const texts = ADJUSTMENT_TEXTS[kind];
  // While a change is applied or unconfirmed, the last confirmed value still stands, so the field
  // remains enabled but read-only.
  const hasValue = state === 'ready' || state === 'applying' || state === 'unconfirmed';
  // Each request carries the generation, so without one nothing can be changed. `busy` keeps a
  // second request from starting before the first has ended.
  const canChange = state === 'ready' && generation !== null && !busy;
  // A change under way shows its target at once; the header and the status go on naming the
  // confirmed value.
  const shown = target ?? value;
  const text = typed ?? (hasValue ? (kind === 'key' ? signedSemitones(shown) : String(shown)) : '');

  // Clears an earlier refusal before the work starts, as its error would otherwise hide the
  // status. `done` is the message for success; applying and checking pass an empty one.
  const start = (text: string, work: () => Promise<void>, done: string) => {
    setRefused(false);
    setDoing(text);
    return run(work, done);
  };

  const apply = (next: number) => {
    // Out of range nothing happens and the typed text stays. This also stops an arrow key at the
    // limits: at `max`, one step up is ignored.
    if (!canChange || generation === null || next < min || next > max) return;
    setTyped(null);
    setRefused(false);
    // Compared after the typed text is dropped: entering the value that already holds just resets
    // the field, without a request.
    if (next !== value) void start(CHANGING, () => bridge.applyTrackAdjustment({ generation, kind, value: next }), '');
  };
  // What is named as saved is the confirmed `value`; text that was typed but not applied has no
  // part in it.
  const save = (scope: 'track' | 'singer') => {
    if (generation === null) return;
    const whom = scope === 'track' ? 'all singers' : singer;
    const done = `Saved ${valueText(kind, value)} for ${whom} on this track.`;
    void start('Saving default…', () => bridge.saveTrackAdjustment({ generation, kind, scope }), done);
  };
  const check = async () => {
    if (generation === null) return;
    // After a successful check the button may vanish along with the unconfirmed state, so the
    // focus moves to the field and isn't lost.
    if (await start(CHANGING, () => bridge.checkTrackAdjustment({ generation, kind }), '')) field.current?.focus();
  };

  const keyDown = (event: KeyboardEvent) => {
    // Null both when nothing is typed and when the text can't be taken; the cases below tell these
    // apart by `typed`.
    const entry = typed === null ? null : typedAdjustment(kind, typed);
    switch (event.key) {
      case 'Escape':
        // Returns before preventDefault, so an Escape or Enter with nothing typed keeps its usual
        // effect outside this field.
        if (typed === null) return;
        setTyped(null);
        setRefused(false);
        break;
      case 'Enter':
        if (typed === null) return;
        if (entry === null) setRefused(true);
        else apply(entry);
        break;
      case 'ArrowUp':
        // Steps from what is typed if it can be taken, else from the confirmed value: with 2
        // confirmed and 5 typed, the arrow applies 5 plus one step.
        apply((entry ?? value) + step);
        break;
      case 'ArrowDown':
        apply((entry ?? value) - step);
        break;
      default:
        return;
    }
    // Reached by handled keys alone; it keeps the arrows from moving the caret. Other keys have
    // returned above, or typing would be blocked.
    event.preventDefault();
  };

  const isMenuOpen = layers.active?.id === `${id}-menu`;
  const { hide } = layers;
  // A menu left open when changes become impossible, for instance because a new request is
  // running, is closed here.
  useEffect(() => {
    if (isMenuOpen && !canChange) hide(true);
  }, [isMenuOpen, canChange, hide]);

  // Leaving the field drops the typed text and with it the red mark, while `isRefused` keeps the
  // hint about the range on show.
  const isInvalid = isRefused && typed !== null;
  const error = isRefused ? rangeHint(kind) : hasFailed ? message : '';
  // The player's state goes first. What this row is doing, or the message of its last action, is
  // said when the state is ready.
  const status = (() => {
    if (state === 'applying' && target !== null) {
      return `Applying ${valueText(kind, target)}… Last confirmed: ${valueText(kind, value)}.`;
    }
    if (state === 'unconfirmed') {
      return `${reason || 'Couldn’t confirm the change.'} Last confirmed: ${valueText(kind, value)}.`;
    }
    if (state !== 'ready') return reason;
    return busy ? doing : message;
  })();

  return (
    <section aria-label={texts.label} className={classNames(styles.row, styles[directionOf(kind, adjustment)])}>
      <header>
        <label htmlFor={id}>{texts.label}</label>
        <InfoTip id={`${id}-unit`} label={`About ${kind} units`} content={texts.unit} layers={layers} />
        {hasValue && <span>{describeAdjustment(kind, value)}</span>}
      </header>
      <div className={styles.stepper}>
        <SteadyButton
          aria-label={`Decrease ${kind} by ${texts.step}`}
          disabled={!canChange || value <= min}
          onClick={() => apply(value - step)}
        >
          −
        </SteadyButton>
        <span className={classNames(styles.value, isInvalid && styles.invalid)}>
          <input
            ref={field}
            id={id}
            inputMode="numeric"
            autoComplete="off"
            placeholder="—"
            value={text}
            disabled={!hasValue}
            readOnly={!canChange}
            aria-invalid={isInvalid}
            onChange={(event) => {
              // New typing takes back the refusal, so the hint goes with the first changed letter
              // and not just at the next Enter.
              setTyped(event.target.value);
              setRefused(false);
              forget();
            }}
            onKeyDown={keyDown}
            onBlur={() => setTyped(null)}
          />
          {kind === 'tempo' ? '%' : semitoneWord(shown)}
        </span>
        <SteadyButton
          aria-label={`Increase ${kind} by ${texts.step}`}
          disabled={!canChange || value >= max}
          onClick={() => apply(value + step)}
        >
          +
        </SteadyButton>
        <SteadyButton
          aria-label={`Reset the ${kind}`}
          tip={`Reset the ${kind}`}
          disabled={!canChange || value === original}
          onClick={() => apply(original)}
        >
          Reset
        </SteadyButton>
        <SaveMenu
          id={`${id}-menu`}
          kind={kind}
          canSave={canChange}
          singer={adjustments.canSaveForSinger ? singer : null}
          layers={layers}
          onSave={save}
        />
      </div>
      <div className={styles.said}>
        {hasValue && canChange && <p className={styles.hint}>Type a value, then Enter to apply.</p>}
        {error ? (
          <p role="alert" className={styles.error}>
            {error}
          </p>
        ) : (
          <p role="status">{status}</p>
        )}
        {state === 'unconfirmed' && (
          <SteadyButton aria-label={`Check current ${kind} status`} disabled={busy} onClick={check}>
            Check status
          </SteadyButton>
        )}
      </div>
    </section>
  );
}
