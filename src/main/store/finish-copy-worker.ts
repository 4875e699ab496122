/*
 * Runs `finishCopy` in a worker thread and posts null once it has succeeded.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { finishCopy, type Inspection } from './finish-copy.ts';

const [copy, inspection]: readonly [string, Inspection] = workerData;
finishCopy(copy, inspection);
parentPort?.postMessage(null);
