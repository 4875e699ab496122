/*
 * Shows how far the song has come and lets the host move within it, by slider or in jumps of ten
 * seconds. Dragging only holds a position in the followed track; the seek is sent when the slider
 * is let go. The times and the slider are all drawn from the same shown position, so they agree
 * during a drag as well.
 */
import { useLiveRecord } from '../../components/live-record.ts';
import { SLIDER_KEYS } from '../../components/slider.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHostState } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import { shortcutHint } from '../host/shortcuts.ts';
import { formatClock } from './clock-text.ts';
import styles from './position-bar.module.css';
import { SteadySlider } from './steady-slider.tsx';
import { canMove, type FollowedTrack } from './track-position.ts';

export function PositionBar({ track }: { readonly track: FollowedTrack }) {
  const current = useLiveRecord(track.position, (position) => position);
  const busy = useHostState(isBusy);
  // Either reason is enough: an action that keeps the host busy, or a track that can't be moved
  // now.
  const isOff = busy || !canMove(current);
  const { timeline, held, seekingTo } = current;
  const duration = timeline?.duration ?? 0;
  const playedSeconds = timeline?.position ?? 0;
  // The hand comes first, then the place asked for, then what is played: 120 held wins over 90
  // sought and 60 played. A held 0 counts too, as only null is passed over.
  const shown = held ?? seekingTo ?? playedSeconds;
  const elapsed = formatClock(shown);

  // If moving became impossible during a drag, the held position is given up, or the slider would
  // stay where the hand left it.
  const seek = (seconds: number) => (isOff ? track.release() : void track.seek(seconds));
  const letGo = () => {
    // Read from the record and not from the last render, which may be older than the final move.
    // Pointer, keys and blur all end here, and with nothing held no seek is sent.
    const { held } = track.position.current;
    if (held !== null) seek(held);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: no form, so no fieldset.
    <div className={styles.position} role="group" aria-label="Track position">
      <Jump label="Rewind 10 seconds" action="seekBackward" isOff={isOff} onJump={() => seek(playedSeconds - 10)}>
        ↶ 10s
      </Jump>
      <output aria-label="Elapsed time" aria-live="off">
        {elapsed}
      </output>
      <SteadySlider
        aria-label="Playback position"
        aria-valuetext={`${elapsed} of ${formatClock(duration)}`}
        isOff={isOff}
        min={0}
        max={duration || 1}
        step={0.1}
        value={duration > 0 ? shown : 0}
        onChange={(event) => track.hold(event.target.valueAsNumber)}
        onPointerDown={(event) => event.currentTarget.setPointerCapture(event.pointerId)}
        onPointerUp={letGo}
        onPointerCancel={track.release}
        onKeyUp={(event) => SLIDER_KEYS.includes(event.key) && letGo()}
        onBlur={letGo}
      />
      <output aria-label="Remaining time" aria-live="off">
        −{formatClock(duration - shown)}
      </output>
      <Jump label="Forward 10 seconds" action="seekForward" isOff={isOff} onJump={() => seek(playedSeconds + 10)}>
        10s ↷
      </Jump>
    </div>
  );
}

interface JumpProps {
  readonly label: string;
  readonly action: 'seekBackward' | 'seekForward';
  readonly isOff: boolean;
  readonly onJump: () => void;
  readonly children: string;
}

/**
 * A jump starts from the played position, not from the one being dragged. The action ties the
 * button to its keyboard shortcut.
 */
function Jump({ label, action, isOff, onJump, children }: JumpProps) {
  // The hint is taken from the state, so it changes when the shortcuts do.
  const tip = useHostState((state) => shortcutHint(state.shortcuts, label, action));
  return (
    <SteadyButton aria-label={label} tip={tip} disabled={isOff} onClick={onJump}>
      {children}
    </SteadyButton>
  );
}
