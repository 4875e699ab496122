import { parentPort, workerData } from 'node:worker_threads';
import { Refusal } from '../../shared/refusal.ts';
import { finishCopy, type Inspection } from './finish-copy.ts';

const [copy, inspection]: readonly [string, Inspection] = workerData;
try {
  finishCopy(copy, inspection);
  parentPort?.postMessage(null);
} catch (failure) {
  // A refusal would arrive on the other side as any other error.
  if (!(failure instanceof Refusal)) throw failure;
  parentPort?.postMessage(failure.message);
}
