/*
 * Stages a show in a worker thread and posts the result.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { stageShow } from './stage-show.ts';

parentPort?.postMessage(await stageShow(workerData));
