/*
 * Shows the singer of the current song in large type, with the title and whether it plays or is
 * paused. The show, the playing request and the state of the drive are read from the host's record
 * separately, and the component only picks between three looks: an empty stage, a song, or a song
 * whose drive hangs.
 */
import { DRIVE_HANGS } from '../../../../src/bridges/playback.ts';
import { classNames } from '../../components/class-names.ts';
import { Dot } from '../../components/signs.tsx';
import { useHostState } from '../host/host.ts';
import { isHanging, playingRequest } from '../playback/can-play.ts';
import { describeRequest, singersOf } from './describe-request.ts';
import styles from './on-stage.module.css';
import { SingerNames } from './singer-names.tsx';

/** Names with more letters take smaller ones, so that two lines hold them. */
const LONG_NAMES = 32;

/** Who sings, to be read from across the room. */
export function OnStage() {
  const show = useHostState((state) => state.show);
  const request = useHostState(playingRequest);
  const hangs = useHostState(isHanging);
  // No show and no playing request look the same here. Past this point both are certain to exist.
  if (!show || !request) {
    return (
      <div className={styles.stage}>
        <p className={styles.caption}>On stage</p>
        <p>No singer on stage</p>
      </div>
    );
  }
  // The joined text serves as tooltip and as the measure of length: 32 characters keep the normal
  // size, 33 take the smaller one. The visible names are drawn from singersOf instead.
  const { singer, title } = describeRequest(show, request);
  // A hanging drive outranks this: its message takes the place of the caption, and the line with
  // the title is left out.
  const isPaused = show.playback?.status === 'paused';
  return (
    <div className={classNames(styles.stage, styles.taken, isPaused && styles.paused)}>
      {hangs ? (
        <p className={styles.trouble}>{DRIVE_HANGS}</p>
      ) : (
        <p className={styles.caption}>
          <Dot state={isPaused ? 'paused' : 'live'} />
          {isPaused ? 'Paused' : 'Playing now'}
        </p>
      )}
      <strong className={classNames(singer.length > LONG_NAMES && styles.long)} title={singer}>
        <SingerNames {...singersOf(show, request)} />
      </strong>
      {!hangs && (
        <p className={styles.song} title={title}>
          <bdi>{title}</bdi> · {isPaused ? 'Paused' : 'Playing'}
        </p>
      )}
    </div>
  );
}
