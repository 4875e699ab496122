/*
 * Shows a button with a popup that sets the loudness of each part of the song on stage. The status
 * comes from the host by subscription and counts only if its generation is the one playing. A
 * moved fader shows its new value at once, while the command is under way; the newest answer then
 * replaces it, through take if it succeeded. When the song ends, the popup closes first and keeps
 * its last content until then.
 */
import { useId, useLayoutEffect, useRef, useState } from 'react';
import type { MixedStem, VocalMixCommand, VocalMixStatus } from '../../../../src/bridges/vocal-mix.ts';
import type { StemRole } from '../../../../src/domain/songs/stems.ts';
import { Button, IconButton } from '../../components/button.tsx';
import { keepPopoverPlaced } from '../../components/place-popover.ts';
import { Slider } from '../../components/slider.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { failureText } from '../host/action-runner.ts';
import { useHost, useHostState } from '../host/host.ts';
import { useTold } from '../host/told.ts';
import styles from './vocal-mix.module.css';

/**
 * Sets the order of the groups in the popup, whatever order the stems arrive in.
 */
const ROLES: readonly (readonly [StemRole, string])[] = [
  ['instrumental', 'Instrumental'],
  ['backing', 'Backing Vocals'],
  ['lead', 'Lead Vocals'],
  ['other', 'Other Audio'],
];

/** How loud the parts of the song on stage are, and the popup that changes it. */
export function VocalMixButton() {
  const { vocalMix } = useHost().bridge;
  const { value: status, take } = useTold(vocalMix.status, vocalMix.subscribe);
  const generation = useHostState(({ show }) => show?.playback?.generationId ?? null);
  const id = useId();
  const trigger = useRef<HTMLButtonElement>(null);
  const popup = useRef<HTMLDivElement>(null);
  const [isOpen, setOpen] = useState(false);
  // A status left over from another song counts as none, so its faders can't be opened for this
  // one.
  const current = status?.generation === generation ? status : null;
  const isThere = current !== null;
  /** Also of a song that is over, until the popup has closed: the focus could not go back from what is gone. */
  const [shown, setShown] = useState(current);
  // Set during rendering, so React renders again at once with the new status. The comparison ends
  // this after one round, and null is passed over so that the last status stays.
  if (current !== null && current !== shown) setShown(current);

  useLayoutEffect(() => {
    // Runs before the browser paints, while the faders are still in the page, so that closing can
    // return the focus to the button.
    if (!isThere) popup.current?.hidePopover();
  }, [isThere]);
  useLayoutEffect(() => {
    // isOpen follows the popup's own toggle event, so the placing also ends when the browser
    // closes it, for instance by Escape or a click outside.
    if (!isOpen || !trigger.current || !popup.current) return;
    return keepPopoverPlaced(trigger.current, popup.current, { width: 340, align: 'start', preferAbove: true });
  }, [isOpen]);

  const close = () => {
    popup.current?.hidePopover();
    // The close button is about to be hidden, so the focus is moved to the trigger explicitly.
    trigger.current?.focus();
  };
  return (
    <>
      <SteadyButton
        ref={trigger}
        className={styles.trigger}
        reason={isThere ? null : 'Vocal Mix is available during KaraFun playback'}
        tip="Adjust vocal and instrumental levels for this song"
        popoverTarget={isThere ? id : undefined}
      >
        Vocal Mix
      </SteadyButton>
      <div
        ref={popup}
        id={id}
        role="dialog"
        aria-label="Vocal Mix"
        popover="auto"
        className={styles.popup}
        onToggle={({ newState }) => setOpen(newState === 'open')}
      >
        <header>
          <h2>Vocal Mix</h2>
          <IconButton icon="close" label="Close Vocal Mix" tip="" onClick={close} />
        </header>
        {shown && <VocalMix key={shown.generation} status={shown} take={take} />}
      </div>
    </>
  );
}

interface VocalMixProps {
  readonly status: VocalMixStatus;
  readonly take: (status: VocalMixStatus) => void;
}

function VocalMix({ status, take }: VocalMixProps) {
  const { vocalMix } = useHost().bridge;
  const { generation } = status;
  /** As the host has moved it, until that is answered. */
  const [wanted, setWanted] = useState<VocalMixStatus | null>(null);
  const [problem, setProblem] = useState('');
  // The number of the last command sent. It is a ref because send must read the present value
  // after waiting, not the one from its own rendering.
  const newest = useRef(0);
  // The faders show the wanted values as long as there are any, and otherwise what the host has
  // confirmed.
  const { stems } = wanted ?? status;

  const send = async (command: VocalMixCommand, shown: VocalMixStatus) => {
    newest.current += 1;
    const own = newest.current;
    setWanted(shown);
    setProblem('');
    // A rejected call is turned into its text, so the answer is either a string, which means
    // failure, or the new status.
    const answer = await vocalMix.set(command).catch((error: unknown) => failureText(error));
    // Dragging sends a command for each step. If commands 1, 2 and 3 are under way, the answers to
    // 1 and 2 are ignored; otherwise the fader would jump back during the drag.
    if (own !== newest.current) return;
    // Dropped after a failure too, so the faders return to the last confirmed values beside the
    // message.
    setWanted(null);
    if (typeof answer === 'string') setProblem(answer || 'Could not adjust this channel. Reopen Vocal Mix.');
    else take(answer);
  };
  // Starts from the stems as shown, so moving a second fader before the first is answered keeps
  // the first one's new place.
  const setVolume = (stemId: number, volume: number) =>
    send(
      { generation, stemId, volume },
      { generation, stems: stems.map((stem) => (stem.id === stemId ? { ...stem, volume } : stem)) },
    );

  return (
    <>
      <div className={styles.stems}>
        {ROLES.map(([role, label]) => {
          // A role without stems gets no group. With several stems the group shows a caption,
          // since the faders bear the stems' own labels.
          const own = stems.filter((stem) => stem.role === role);
          return (
            own.length > 0 && (
              // biome-ignore lint/a11y/useSemanticElements: a fieldset has a frame and a legend that can't be placed.
              <div key={role} role="group" aria-label={label}>
                {own.length > 1 && <p className={styles.caption}>{label}</p>}
                {own.map((stem) => (
                  <Fader key={stem.id} stem={stem} onMove={(volume) => void setVolume(stem.id, volume)} />
                ))}
              </div>
            )
          );
        })}
      </div>
      <footer>
        <p role="alert">{problem}</p>
        <Button onClick={() => void send({ generation, reset: true }, { generation, stems })}>Reset This Song</Button>
      </footer>
    </>
  );
}

interface FaderProps {
  readonly stem: MixedStem;
  readonly onMove: (volume: number) => void;
}

function Fader({ stem: { label, volume }, onMove }: FaderProps) {
  // The host's 0 to 1 becomes whole percent for the slider, its spoken value and the text beside
  // it; onMove divides by 100 again, so 45 goes back as 0.45.
  const percent = Math.round(volume * 100);
  return (
    <div className={styles.fader}>
      <span>{label}</span>
      <Slider
        aria-label={`${label} Volume`}
        aria-valuetext={`${percent}%`}
        min={0}
        max={100}
        value={percent}
        onChange={(event) => onMove(event.target.valueAsNumber / 100)}
      />
      <output>{percent}%</output>
    </div>
  );
}
