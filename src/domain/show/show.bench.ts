/*
 * Measures how long commands and the ordering of the queue take on a large show. Each of 100 songs
 * goes from request to completion, and every command works on the state that the one before it
 * left. The medians are reported beside that of a deep copy of the same state, which gives a
 * yardstick that depends on the machine.
 */
import { largeShow } from '../../../test/fixtures/large-show.ts';
import { median } from '../../../test/fixtures/median.ts';
import type { Report } from '../../../tools/bench.ts';
import { applyCommand } from './apply-command.ts';
import type { ShowCommand } from './commands.ts';
import { orderedFuture } from './ordered-future.ts';

const SONGS_SUNG = 100;
const SIZE = '500 singers, 5,000 requests, 50,000 songs';

export default function (report: Report): void {
  let state = largeShow();
  const commands: number[] = [];
  const orders: number[] = [];
  const copies: number[] = [];

  const send = (command: ShowCommand): void => {
    const { showId, hostEpoch, revision } = state;
    const actor =
      command.type === 'complete'
        ? ({ role: 'engine', id: 'engine' } as const)
        : ({ role: 'host', id: 'host' } as const);
    const envelope = { commandId: `bench-${revision}`, showId, hostEpoch, expectedRevision: revision, actor, command };
    const { outcome } = timed(commands, () => {
      const result = applyCommand(state, envelope);
      state = result.state;
      return result;
    });
    // A refusal ends the benchmark, since a refused command would be timed without having done its
    // work.
    if (!outcome.ok) throw new Error(`${command.type}: ${outcome.message}`);
  };

  for (let song = 0; song < SONGS_SUNG; song += 1) {
    const generationId = `generation-${song}`;
    // Spreads the picks over the library: song 0 takes index 1, song 1 index 17 and song 99 index
    // 1585.
    const version = state.versions[song * 16 + 1];
    send({ type: 'request', requestId: `request-${song}`, singerId: null, versionId: version?.id ?? '' });
    send({ type: 'moveRequest', requestId: `request-${song}`, beforeRequestId: null });
    send({ type: 'stage' });
    send({ type: 'start', generationId });
    send({ type: 'applause' });
    send({ type: 'complete', generationId });
    timed(orders, () => orderedFuture(state, 'singer', 0));
    // Copies are timed for every tenth song only, which gives ten samples.
    if (song % 10 === 0) timed(copies, () => structuredClone(state));
  }

  const beside = `a deep copy: ${median(copies).toFixed(0)} ms`;
  report(`a command, ${SIZE}`, median(commands), 'ms', beside);
  report(`the order of the queue, ${SIZE}`, median(orders), 'ms', beside);
}

function timed<Result>(times: number[], work: () => Result): Result {
  const start = performance.now();
  const result = work();
  times.push(performance.now() - start);
  return result;
}
