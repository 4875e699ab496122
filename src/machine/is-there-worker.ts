/*
 * Stores whether a path exists in the cell `askThread` waits on, marking first that the look has
 * begun.
 */
import { existsSync } from 'node:fs';
import { parentPort, workerData } from 'node:worker_threads';
import { LOOK } from './is-there.ts';

const look: Int32Array<SharedArrayBuffer> = workerData;

parentPort?.on('message', (path: string) => {
  Atomics.store(look, 0, LOOK.underWay);
  Atomics.store(look, 0, existsSync(path) ? LOOK.there : LOOK.gone);
  Atomics.notify(look, 0);
});
