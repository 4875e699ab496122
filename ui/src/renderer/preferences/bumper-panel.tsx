/*
 * Plays, stops, adds and removes bumper tracks through the bridge. Each action answers with fresh
 * info, which goes up to the parent and comes back as props, so the panel keeps only its own
 * selection. One shared `busy` locks the controls while an action runs, and a failed action leaves
 * its message at the bottom.
 */
import { useState } from 'react';
import type { BumperBridge, BumperInfo, BumperTrack } from '../../../../src/bridges/bumpers.ts';
import { Dot, Note, Problem } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useAction } from '../host/use-action.ts';
import styles from './bumper-panel.module.css';
import { ButtonRow, Fields, SelectRow } from './rows.tsx';

/**
 * Disables the button for adding and is part of its label, as in “Add audio (2/5)”.
 */
const MAX_OWN_TRACKS = 5;
/**
 * Has no word for a stopped bumper; the status line handles that case before it looks here.
 */
const RUNNING_WORDS = { starting: 'Starting', playing: 'Playing' };

interface BumperPanelProps {
  readonly bridge: BumperBridge;
  readonly info: BumperInfo;
  /** Those on offer. */
  readonly tracks: readonly BumperTrack[];
  /** The id of the track that is selected until the host takes another. */
  readonly preferred: string;
  readonly onAnswer: (info: BumperInfo) => void;
}

/** Adds, removes and plays bumper music at once, apart from the preferences. */
export function BumperPanel({ bridge, info, tracks, preferred, onAnswer }: BumperPanelProps) {
  const { outputReady, karaokeActive } = info;
  const { status, trackId } = info.status;
  // Remembers which preferred track the selection was made under, so that a later change of it can
  // be noticed.
  const [choice, setChoice] = useState({ preferred, id: preferred });
  // Set while rendering, so the old selection isn't painted first. If the host picked B under
  // preferred A and the preference turns to C, the selection becomes C; as long as it stays A, B
  // is kept. The condition is needed, or rendering would never end.
  if (choice.preferred !== preferred) setChoice({ preferred, id: preferred });
  const { busy, message: problem, run } = useAction();
  // A track that was removed or is no longer on offer gives way to the first one. With no tracks
  // this is undefined, and the buttons that need a track are disabled.
  const selected = tracks.find(({ id }) => id === choice.id) ?? tracks[0];
  // Built-in tracks don't count towards the limit, and they can't be removed either.
  const ownTracks = tracks.filter(({ builtIn }) => !builtIn).length;

  // The new info is taken within the action, so it has arrived by the time the action counts as
  // done.
  const act = (action: () => Promise<BumperInfo>) => run(() => action().then(onAnswer), '');
  // The running track may be missing from those on offer, for instance after built-in ones were
  // excluded; then a general name is shown.
  const playing = tracks.find(({ id }) => id === trackId)?.name ?? 'bumper music';
  // Also without an output that is ready: to play is how the host takes it up again.
  const cannotPlay = karaokeActive || status === 'starting' || trackId === selected?.id;
  return (
    <Fields label="Bumper music">
      <div className={styles.reason}>
        {karaokeActive ? (
          <Note>Bumper music is unavailable while a performance is active or paused.</Note>
        ) : (
          !outputReady && <Note>Choose a working audio output to play bumper music.</Note>
        )}
      </div>
      <SelectRow
        label="Start with"
        value={selected?.id}
        disabled={busy || status === 'starting'}
        onChange={(event) => setChoice({ preferred, id: event.target.value })}
      >
        {tracks.map(({ id, name, builtIn }) => (
          <option key={id} value={id}>
            {name}
            {builtIn && ' (built in)'}
          </option>
        ))}
      </SelectRow>
      <ButtonRow>
        <SteadyButton
          disabled={busy || !selected || cannotPlay}
          onClick={() => selected && act(() => bridge.startBumper(selected.id))}
        >
          Play bumper
        </SteadyButton>
        <SteadyButton disabled={busy || status === 'stopped'} onClick={() => act(bridge.stopBumper)}>
          Stop bumper
        </SteadyButton>
        <div className={styles.ownTracks}>
          <SteadyButton disabled={busy || ownTracks >= MAX_OWN_TRACKS} onClick={() => act(bridge.addBumpers)}>
            Add audio ({ownTracks}/{MAX_OWN_TRACKS})
          </SteadyButton>
          <SteadyButton
            disabled={busy || !selected || selected.builtIn}
            onClick={() => selected && act(() => bridge.removeBumper(selected.id))}
          >
            Remove selected
          </SteadyButton>
        </div>
      </ButtonRow>
      <p className={styles.status} role="status">
        <Dot state={status === 'playing' ? 'live' : 'idle'} />
        {status === 'stopped' ? 'Bumper stopped' : `${RUNNING_WORDS[status]}: ${playing}`}
      </p>
      <Problem>{problem}</Problem>
    </Fields>
  );
}
