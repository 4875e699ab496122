import { useEffect, useMemo } from 'react';
import { classNames } from '../../components/class-names.ts';
import { useLiveRecord } from '../../components/live-record.ts';
import { useHost, useHostState } from '../host.ts';
import { type HostState, isBusy } from '../shell/host-state.ts';
import { describeRequest } from '../show/describe-request.ts';
import { stagedRequest } from '../show/queue.ts';
import { canPlay, isStagedBlocked, pauseSecondsLeft, playingRequest } from './can-play.ts';
import { restartTrack, STAGED_BLOCKED, skipCurrent, togglePlayback } from './playback-actions.ts';
import { PositionBar } from './position-bar.tsx';
import { SteadySlider } from './steady-slider.tsx';
import { createFollowedTrack, type FollowedTrack } from './track-position.ts';
import styles from './transport.module.css';
import { TransportButton } from './transport-button.tsx';
import { shownVolume } from './volume.ts';

/** What is on stage or next, and everything that moves it. */
export function Transport() {
  const { bridge } = useHost();
  const generation = useHostState(({ show }) => show?.playback?.generationId ?? null);
  const track = useMemo(() => createFollowedTrack(bridge, generation), [bridge, generation]);
  useEffect(() => track.follow(), [track]);
  return (
    <div className={styles.player}>
      <Song />
      <div className={styles.controls}>
        <Buttons />
        <PositionBar track={track} />
      </div>
      <div className={styles.side}>
        <Volume />
        <Message track={track} />
      </div>
    </div>
  );
}

function Song() {
  const show = useHostState((state) => state.show);
  const playing = useHostState(playingRequest);
  const staged = useHostState(stagedRequest);
  const request = playing ?? staged;
  const { title, singer } =
    show && request ? describeRequest(show, request) : { title: 'No song selected', singer: 'Add a song to begin' };
  return (
    <div className={styles.song}>
      <p>{playing ? 'Now playing' : staged ? 'Next in queue' : 'Player ready'}</p>
      <strong dir="auto" title={title}>
        {title}
      </strong>
      <p dir="auto" title={singer}>
        {singer}
      </p>
    </div>
  );
}

function Buttons() {
  const host = useHost();
  const busy = useHostState(isBusy);
  const loaded = useHostState((state) => state.show !== null);
  const status = useHostState(({ show }) => show?.playback?.status);
  const playable = useHostState(canPlay);
  const blocked = useHostState(isNextBlocked);
  const isIdle = status === undefined;
  return (
    <div className={styles.buttons}>
      <TransportButton
        icon="previous"
        label="Previous — Restart Current Song"
        action="previous"
        isOff={busy || isIdle}
        onPress={() => restartTrack(host)}
      />
      <TransportButton
        isMain
        icon={status === 'playing' ? 'pause' : 'play'}
        label="Play/Pause"
        action="playPause"
        tip={blocked ? STAGED_BLOCKED : null}
        isOff={!playable}
        onPress={() => togglePlayback(host)}
      />
      <TransportButton
        icon="stop"
        label="Stop"
        action="stop"
        isOff={!loaded}
        onPress={() => host.sendCommand({ type: 'stop' }, null)}
      />
      <TransportButton
        icon="skip"
        label="Skip"
        action="skip"
        isOff={busy || isIdle}
        onPress={() => skipCurrent(host)}
      />
    </div>
  );
}

function Volume() {
  const { setVolume } = useHost();
  const volume = useHostState(shownVolume);
  const isOff = useHostState((state) => state.accentCycling);
  return (
    <div className={styles.volume}>
      <span aria-hidden="true">Volume</span>
      <SteadySlider
        aria-label="Global Volume"
        isOff={isOff}
        min={0}
        max={100}
        value={Math.round(volume * 100)}
        onChange={(event) => setVolume(event.target.valueAsNumber / 100)}
      />
    </div>
  );
}

/** One place for all: why nothing starts while nothing plays, and what went wrong with the position of a song. */
function Message({ track }: { readonly track: FollowedTrack }) {
  const error = useLiveRecord(track.position, (position) => position.error);
  const blocked = useHostState(isNextBlocked);
  const seconds = useHostState((state) => (playingRequest(state) ? 0 : pauseSecondsLeft(state)));
  const text = error || (blocked ? STAGED_BLOCKED : '');
  if (text === '' && seconds > 0) {
    return (
      <p className={styles.message} role="timer">
        Next song in {seconds}s
      </p>
    );
  }
  return (
    <p className={classNames(styles.message, error ? styles.error : styles.warning)} role="status" title={text}>
      {text}
    </p>
  );
}

const isNextBlocked = (state: HostState) => !playingRequest(state) && isStagedBlocked(state);
