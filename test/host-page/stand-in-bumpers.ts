/*
 * Answers the page's calls about interval music from one `info` object in memory. Each change goes
 * through `become`, which replaces that object, pushes it to the listeners and returns it as the
 * reply, so both ways of learning the state agree.
 */
import { type BumperInfo, bumpers } from '../../src/bridges/bumpers.ts';
import type { AnsweredBridge } from './answered-bridge.ts';

/** Music that plays at once and is heard by nobody. */
export function answerBumpers({ answer, push }: AnsweredBridge): void {
  let info: BumperInfo = {
    tracks: [{ id: 'builtin-zen', name: 'Zen', builtIn: true }],
    status: { status: 'stopped', trackId: null, generation: null },
    outputReady: true,
    karaokeActive: false,
    error: '',
  };
  const become = (change: Partial<BumperInfo>) => {
    info = { ...info, ...change };
    push(bumpers.onBumperState, info);
    return info;
  };
  answer(bumpers.getBumpers, () => info);
  // The track id serves as generation too, so starting the same track twice gives the same
  // generation.
  answer(bumpers.startBumper, (trackId) => become({ status: { status: 'playing', trackId, generation: trackId } }));
  answer(bumpers.stopBumper, () => become({ status: { status: 'stopped', trackId: null, generation: null } }));
  answer(bumpers.addBumpers, () => {
    const tracks = [...info.tracks, { id: crypto.randomUUID(), name: 'Interval Waltz.mp3', builtIn: false }];
    return become({ tracks });
  });
  answer(bumpers.removeBumper, (id) => become({ tracks: info.tracks.filter((track) => track.id !== id) }));
}
