/*
 * Lays out the playback controls: the song on stage or next, the countdown, the buttons, the
 * position, the volume and one line for messages. Each part reads the host state with its own
 * selectors, and presses go to the playback actions or to the host. The followed track is the one
 * thing the parts share: Transport creates it for the current performance, PositionBar gets it,
 * and Message shows its error.
 */
import { useEffect, useMemo } from 'react';
import { classNames } from '../../components/class-names.ts';
import { calmHastyHands } from '../../components/hasty-hands.ts';
import { useLiveRecord } from '../../components/live-record.ts';
import { useHost, useHostState } from '../host/host.ts';
import { type HostState, isBusy } from '../host/host-state.ts';
import { describeRequest, singersOf } from '../show/describe-request.ts';
import { SingerNames } from '../show/singer-names.tsx';
import { turnStatus } from '../show/turn-status.ts';
import { announcedTurn } from '../show/waiting-turns.ts';
import { canPlay, isStagedBlocked, pauseSecondsLeft, playingRequest } from './can-play.ts';
import { KeyTempoButton } from './key-tempo-button.tsx';
import {
  applaud,
  restartTrack,
  STAGED_BLOCKED,
  skipCurrent,
  stopPlayback,
  togglePlayback,
} from './playback-actions.ts';
import { PositionBar } from './position-bar.tsx';
import { SteadySlider } from './steady-slider.tsx';
import { createFollowedTrack, type FollowedTrack } from './track-position.ts';
import styles from './transport.module.css';
import { TransportButton } from './transport-button.tsx';
import { VocalMixButton } from './vocal-mix-button.tsx';
import { shownVolume } from './volume.ts';
import { whyNobodySings } from './why-nobody-sings.ts';

/** What is on stage or next, and everything that moves it. */
export function Transport() {
  const { bridge } = useHost();
  const generation = useHostState(({ show }) => show?.playback?.generationId ?? null);
  // A new performance gets a new track, so a held slider, a running seek or an error of the last
  // song can't show up on this one.
  const track = useMemo(() => createFollowedTrack(bridge, generation), [bridge, generation]);
  // follow returns the function that ends it, which the effect hands on as its cleanup when the
  // track changes or the controls go away.
  useEffect(() => track.follow(), [track]);
  const hasMix = useHostState(({ searchableSources }) => searchableSources.includes('karafun'));
  return (
    <div className={styles.player}>
      <Song />
      <Countdown />
      <div className={styles.adjust}>
        {hasMix && <VocalMixButton />}
        <KeyTempoButton />
      </div>
      <Buttons />
      <PositionBar track={track} />
      <Volume />
      <Message track={track} />
    </div>
  );
}

function Song() {
  const show = useHostState((state) => state.show);
  const playing = useHostState(playingRequest);
  const announced = useHostState(announcedTurn);
  const caption = useHostState(songCaption);
  // The song that plays goes before the announced one; with neither, the fixed texts below stand
  // in.
  const request = playing ?? announced?.request;
  const { title, singer } =
    show && request ? describeRequest(show, request) : { title: 'No song selected', singer: 'Add a song to begin' };
  return (
    <>
      <div className={styles.song}>
        <p className={styles.caption}>{caption}</p>
        <strong dir="auto" title={title}>
          {title}
        </strong>
      </div>
      <p className={styles.singer} title={singer}>
        {show && request ? <SingerNames {...singersOf(show, request)} /> : singer}
      </p>
    </>
  );
}

function songCaption(state: HostState): string {
  const { show, settings, now } = state;
  const turn = announcedTurn(state);
  if (playingRequest(state)) return 'Now playing';
  if (!show || !turn) return 'Player ready';
  // The state of preparation is named only for the turn that is next; any other turn gets its
  // usual status text.
  return turn.isNext && turn.preparation ? `Next · ${turn.preparation.label}` : turnStatus(show, settings, now, turn);
}

/** Read from where the host stands, as who comes next is. */
function Countdown() {
  const isStuck = useHostState((state) => whyNobodySings(state) !== null);
  // Zero while a song plays, which hides the countdown.
  const seconds = useHostState((state) => (playingRequest(state) ? 0 : pauseSecondsLeft(state)));
  const advances = useHostState((state) => state.advances);
  // When nobody can sing, Message gives the reason, and a countdown to a next song would
  // contradict it.
  if (isStuck || seconds === 0) return null;
  return (
    <p className={styles.countdown} role="timer">
      {advances ? 'Next song in' : 'Play possible in'} {seconds}s
    </p>
  );
}

/**
 * The buttons differ in what turns them off. Previous and Skip need a performance and a host that
 * isn't busy, and Play/Pause asks canPlay. Stop needs only a loaded show, so it also works between
 * songs, when there may still be music to end.
 */
function Buttons() {
  const host = useHost();
  const busy = useHostState(isBusy);
  const loaded = useHostState((state) => state.show !== null);
  const status = useHostState(({ show }) => show?.playback?.status);
  const playable = useHostState(canPlay);
  const blocked = useHostState(isNextBlocked);
  const canApplaud = useHostState(({ settings }) => settings.applauseEnabled);
  // No playback means no status, which is not the same as a paused song: that one can still be
  // restarted or skipped.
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
        // The second half of a double-click would take the first one back.
        onPress={({ detail }) => detail < 2 && togglePlayback(host)}
      />
      <TransportButton
        // The second half of a double-click would end the music, too.
        ref={calmHastyHands}
        icon="stop"
        label="Stop"
        action="stop"
        isOff={!loaded}
        onPress={() => stopPlayback(host)}
      />
      <TransportButton
        icon="skip"
        label="Skip"
        action="skip"
        isOff={busy || isIdle}
        onPress={() => skipCurrent(host)}
      />
      <TransportButton
        icon="applause"
        label="Applause"
        action={null}
        tip={canApplaud ? 'Play applause' : 'Enable applause in Preferences'}
        isOff={!canApplaud}
        onPress={() => applaud(host)}
      />
    </div>
  );
}

function Volume() {
  const { setVolume } = useHost();
  // The host counts from 0 to 1 and the slider from 0 to 100. Rounding matters, since 0.29 * 100
  // gives 28.999999999999996 and not 29.
  const volume = useHostState(shownVolume);
  // The slider is locked while accentCycling is set, but keeps the focus.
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

/** One place for all: why nobody sings, and what went wrong with the position of a song. */
function Message({ track }: { readonly track: FollowedTrack }) {
  const error = useLiveRecord(track.position, (position) => position.error);
  const reason = useHostState(whyNobodySings);
  // An empty error means none, hence || and not ??. An error hides the reason until it is cleared,
  // which the next seek does.
  const text = error || (reason ?? '');
  return (
    <p className={classNames(styles.message, error ? styles.error : styles.warning)} role="status" title={text}>
      {text}
    </p>
  );
}

/**
 * While a song plays, the button pauses or resumes it, so a blocked next song must not take over
 * its tip.
 */
const isNextBlocked = (state: HostState) => !playingRequest(state) && isStagedBlocked(state);
