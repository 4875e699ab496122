import { parentPort, workerData } from 'node:worker_threads';
import { reasonOf } from '../../shared/failure.ts';
import { finishCopy, type Inspection } from './finish-copy.ts';

const [copy, inspection]: readonly [string, Inspection] = workerData;
try {
  finishCopy(copy, inspection);
  parentPort?.postMessage(null);
} catch (failure) {
  // Whatever it is, the copy is no backup, and the reason is what the other side needs.
  parentPort?.postMessage(reasonOf(failure));
}
